// Change flags for groups of parameters. A parameter notifies the flag of its group, the group flag rises and notifies
// a root flag; their owner reads the root once per block, and then only the groups whose flags are up. A flag stays up
// until its owner lowers it, so many changes count as one.
//
// Observers are linked, not owned. All of them live and die with the module that holds them.
#pragma once

#include "engine/dsp/toolbox/slice_memory.h"

#include <algorithm>

namespace kqv::toolbox::util {

class ObservableInterface;

class ObserverInterface {
public:
    ObserverInterface() = default;
    ObserverInterface(const ObserverInterface&) = delete;
    ObserverInterface& operator=(const ObserverInterface&) = delete;
    virtual ~ObserverInterface() = default;

    void update(ObservableInterface& subject) noexcept { do_update(subject); }

protected:
    virtual void do_update(ObservableInterface& subject) noexcept = 0;
};

class ObservableInterface {
public:
    ObservableInterface() = default;
    ObservableInterface(const ObservableInterface&) = delete;
    ObservableInterface& operator=(const ObservableInterface&) = delete;
    virtual ~ObservableInterface() = default;

    void add_observer(ObserverInterface& observer) { do_add_observer(observer); }
    void remove_observer(ObserverInterface& observer) { do_remove_observer(observer); }
    void notify_observers() noexcept { do_notify_observers(); }

protected:
    virtual void do_add_observer(ObserverInterface& observer) = 0;
    virtual void do_remove_observer(ObserverInterface& observer) = 0;
    virtual void do_notify_observers() noexcept = 0;
};

/// Notifies any number of observers, in the order in which they were added. Each is added once.
class ObservableMultiMixin : public ObservableInterface {
protected:
    void do_add_observer(ObserverInterface& observer) override {
        if (std::find(observers.begin(), observers.end(), &observer) == observers.end()) observers.push_back(&observer);
    }
    void do_remove_observer(ObserverInterface& observer) override { std::erase(observers, &observer); }
    void do_notify_observers() noexcept override {
        for (ObserverInterface* observer : observers) observer->update(*this);
    }

private:
    tovex::SliceVector<ObserverInterface*> observers;
};

/// Notifies one observer; a new one replaces the old.
class ObservableSingleMixin : public ObservableInterface {
protected:
    void do_add_observer(ObserverInterface& newObserver) override { observer = &newObserver; }
    void do_remove_observer(ObserverInterface& oldObserver) override {
        if (observer == &oldObserver) observer = nullptr;
    }
    void do_notify_observers() noexcept override {
        if (observer != nullptr) observer->update(*this);
    }

private:
    ObserverInterface* observer = nullptr;
};

class NotificationFlagInterface : public ObserverInterface {
public:
    bool get_state() const noexcept { return do_get_state(); }
    void reset() noexcept { do_reset(); }
    void set() noexcept { do_set(); }

protected:
    void do_update(ObservableInterface&) noexcept override { do_set(); }
    virtual bool do_get_state() const noexcept = 0;
    virtual void do_reset() noexcept = 0;
    virtual void do_set() noexcept = 0;
};

/// The end of a chain.
class NotificationFlag final : public NotificationFlagInterface {
protected:
    bool do_get_state() const noexcept override { return isRaised; }
    void do_reset() noexcept override { isRaised = false; }
    void do_set() noexcept override { isRaised = true; }

private:
    bool isRaised = false;
};

/// A flag that passes on each notification it receives, even while it is up. Lowering it notifies no observer.
template <class Observable>
class NotificationFlagCascade final : public NotificationFlagInterface, public Observable {
protected:
    bool do_get_state() const noexcept override { return isRaised; }
    void do_reset() noexcept override { isRaised = false; }
    void do_set() noexcept override {
        isRaised = true;
        this->notify_observers();
    }

private:
    bool isRaised = false;
};

using NotificationFlagCascadeSingle = NotificationFlagCascade<ObservableSingleMixin>;
using NotificationFlagCascadeMulti = NotificationFlagCascade<ObservableMultiMixin>;

}  // namespace kqv::toolbox::util
