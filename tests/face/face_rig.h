// The face of the real instrument without a window: it draws into images and takes simulated mouse events.
#pragma once

#include "engine/chain/engine_fx_chain.h"
#include "engine/chain/reports.h"
#include "gui/face/performance_view.h"
#include "resources/embedded.h"
#include "resources/instrument.h"
#include "tests/support/message_loop.h"
#include "tests/support/prepared_prompts.h"
#include "tests/support/temporary_home.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace tovex::test {

/// The host's side: notes every gesture and value of a control.
class HostEars : private juce::AudioProcessorParameter::Listener {
public:
    // Moves the parameters out of the controls, so a set of controls can be given to one HostEars
    // only.
    explicit HostEars(const HostParamList& controls) {
        for (const auto& control : controls) {
            // The processor owns the parameter from here on and numbers it in the order of adding;
            // parameterGestureChanged finds the name by that number.
            processor.addParameter(control->unclaimed.release());
            control->parameter()->addListener(this);
        }
    }

    /// Such as "Talk( 0.50 )": begin, values, end.
    std::string heard;

private:
    // Does nothing but own the parameters, which get their index from the processor they are added
    // to.
    struct Processor : juce::AudioProcessor {
        const juce::String getName() const override { return {}; }
        void prepareToPlay(double, int) override {}
        void releaseResources() override {}
        void processBlock(juce::AudioBuffer<float>&, juce::MidiBuffer&) override {}
        double getTailLengthSeconds() const override { return 0.0; }
        bool acceptsMidi() const override { return false; }
        bool producesMidi() const override { return false; }
        juce::AudioProcessorEditor* createEditor() override { return nullptr; }
        bool hasEditor() const override { return false; }
        int getNumPrograms() override { return 1; }
        int getCurrentProgram() override { return 0; }
        void setCurrentProgram(int) override {}
        const juce::String getProgramName(int) override { return {}; }
        void changeProgramName(int, const juce::String&) override {}
        void getStateInformation(juce::MemoryBlock&) override {}
        void setStateInformation(const void*, int) override {}
    };
    // A value comes without a name, so one that is set outside a gesture shows up as a bare
    // number. Nothing here empties `heard`; it grows until a test clears it.
    void parameterValueChanged(int, float value) override { heard += juce::String(value, 2).toStdString() + ' '; }
    void parameterGestureChanged(int index, bool isStarting) override {
        heard += isStarting ? processor.getParameters()[index]->getName(20).toStdString() + "( " : ") ";
    }

    Processor processor;
};

/// Where and how a control is pressed: x and y are fractions of its size.
struct Press {
    float x = 0.5f, y = 0.5f;
    // A press with Shift or another modifier must include the button as well, since this replaces
    // the whole set of flags.
    int keys = juce::ModifierKeys::leftButtonModifier;
    int clicks = 1;
};

struct FaceRig {
    explicit FaceRig(int width = 1056) {
        chain.prepareToPlay(48000.0, 512);
        chain.load_XML_KELO_FX(embedded::structure()->getFirstChildElement());
        chain.Rebuild_FX_and_send_to_GUI(false);
        chain.HOST_PARAM_create_vector();
        // HostEars goes through HOST_PARAMS once, here, so a parameter added later would have no
        // listener.
        host = std::make_unique<HostEars>(chain.host.HOST_PARAMS);
        context.preferences[Preference::fastAnimation] = context.preferences[Preference::glowingPoint] = true;
        context.preferences[Preference::mouseWheel] = true;
        open(width);
    }

    /// Opens a new view. The old one closes first, even in the middle of a drag.
    void open(int width = 1056) {
        // Without this line, the new view would be built while the old one still exists, because
        // an assignment destroys the old object last.
        view = nullptr;
        view = std::make_unique<KELO_OPENGL_FINAL_FX>(context);
        view->setBounds(0, 0, width, heightOf(width));
        view->set_FFX_List_And_Rebuilt_OPENGL(elements());
    }

    static int heightOf(int width) { return static_cast<int>(static_cast<float>(width) / instrument::widthToHeight); }

    /// A new list, as the engine sends it.
    std::unique_ptr<ElementList> elements() {
        for (const auto& sg : chain.SGCHAIN) sg->Update_Morph();
        std::vector<CommandRecord> reports;
        chain.OPENGL_Send_FFX_Data();
        chain.COMMAND_get_ENGINE_POST_To_GUI(reports);
        // Takes the list out of the first fitting report; the other reports are dropped with the
        // vector. Without such a report the result is null.
        for (CommandRecord& report : reports)
            if (report->code == report::ElementsBuilt::code) return report->payload.take<ElementList>();
        return nullptr;
    }

    // Gives the index of the first match, or -1. One leading '+' or '*' is skipped, and a colon
    // must follow the caption: "Mix" finds "+Mix: 40" but not "Mixer: 40". Null elements count as
    // having an empty label.
    int find(std::string_view caption) const {
        for (int i = 0; i < static_cast<int>(view->elements().size()); ++i) {
            const auto& element = view->elements()[static_cast<std::size_t>(i)];
            std::string_view label = element != nullptr ? element->label : "";
            label.remove_prefix(label.starts_with('+') || label.starts_with('*') ? 1 : 0);
            if (label.starts_with(caption) && label.substr(caption.size(), 1) == ":") return i;
        }
        return -1;
    }
    // The caption must belong to an element of the current view.
    const FFX_Element& element(std::string_view caption) const {
        return *view->elements()[static_cast<std::size_t>(find(caption))];
    }

    // --- The mouse
    juce::MouseEvent event(Press press, juce::Point<float> moved = {}) const {
        // The event happens at `at + moved`, but its press stays at `at`, so the view can work out
        // the distance dragged. Both times are the same: no holding time is simulated.
        const auto now = juce::Time::getCurrentTime();
        return { juce::Desktop::getInstance().getMainMouseSource(),
                 at + moved,
                 press.keys,
                 0.0f,
                 0.0f,
                 0.0f,
                 0.0f,
                 0.0f,
                 view.get(),
                 view.get(),
                 now,
                 at,
                 now,
                 press.clicks,
                 moved != juce::Point<float>() };
    }
    void pointAt(std::string_view caption, Press how = {}) {
        const auto place = face::placeOf(element(caption), view->getLocalBounds().getBottomRight().toFloat());
        // An element that starts at 100 and is 40 wide is pressed at 120 when x is 0.5.
        at = { place.getX() + how.x * place.getWidth(), place.getY() + how.y * place.getHeight() };
    }
    void press(std::string_view caption, Press how = {}) {
        pointAt(caption, how);
        // Kept so that dragging and releasing carry the same buttons and keys as the press.
        held = how;
        view->mouseDown(event(how));
    }
    // The distance counts from the press, not from the last drag: drag(10, 0) and then drag(20, 0)
    // end 20 to the right, not 30.
    void drag(float right, float down) { view->mouseDrag(event(held, way = { right, down })); }
    // Lets go where the last drag ended, and resets `way` so that the next plain click does not
    // count as a drag.
    void release() { view->mouseUp(event(held, std::exchange(way, {}))); }
    void click(std::string_view caption, Press how = {}) {
        press(caption, how);
        release();
    }
    void doubleClick(std::string_view caption, Press how = {}) {
        click(caption, how);
        press(caption, how);
        // Arrives while the second press is still held. The click count stays what `how` says, so
        // it is 1 unless the caller raises it.
        view->mouseDoubleClick(event(how));
        release();
    }
    void wheel(std::string_view caption, float deltaY) {
        pointAt(caption);
        view->mouseWheelMove(event({ .keys = 0 }), { 0.0f, deltaY, false, false, false });
    }
    juce::Point<float> at, way;
    Press held;

    /// In physical pixels, `density` of them for each logical one.
    juce::Image picture(float density = 1.0f) {
        return view->createComponentSnapshot(view->getLocalBounds(), true, density);
    }

    // The order of these members matters, as they are destroyed from last to first. JUCE must
    // outlive them all, the chain keeps a pointer to the curves, and the view goes first, while
    // the context and the parameters owned by `host` still exist.
    juce::ScopedJuceInitialiser_GUI juceIsAwake;
    fast_Bezier curves;
    Engine_FX_Chain chain{ &curves };
    PreparedPrompts prompts;
    FileWorker files;
    EditorContext context{ .prompts = prompts, .files = files, .controls = chain.host.HOST_PARAMS, .keys = {} };
    std::unique_ptr<HostEars> host;
    std::unique_ptr<KELO_OPENGL_FINAL_FX> view;
};

}  // namespace tovex::test
