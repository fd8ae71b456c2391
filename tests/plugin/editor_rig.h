// Acts as the window without opening one: it sends commands, lends memory, and reads reports.
#pragma once

#include "engine/chain/messages/shape_messages.h"
#include "tests/plugin/plugin_rig.h"

namespace tovex {

class EditorTest : public PluginTest {
protected:
    void SetUp() override {
        PluginTest::SetUp();
        ASSERT_TRUE(presetFolder().createDirectory().wasOk());
        ASSERT_TRUE(presetFolder().getChildFile(".installed").create().wasOk());  // INIT is enough here
        plugin = std::make_unique<KELOAudioProcessor>();
        plugin->prepareToPlay(48000.0, samples);
        plugin->editor_alive = true;
        hear();  // the first reports of a new window
    }
    void TearDown() override {
        reports.clear();  // whose memory belongs to the plug-in
        plugin.reset();
        PluginTest::TearDown();
    }

    /// Sends commands, and plays until the engine has obeyed the last of them.
    template <typename... Commands>
    void tell(Commands&&... commands) {
        (void)(send(*plugin, std::forward<Commands>(commands)) & ... & true);
        hear();
    }
    /// Plays until a last command has been answered, and so everything before it is done.
    void hear() {
        ASSERT_TRUE(send(*plugin, command::RefuseShape{}));
        const auto isAnswered = [&] {
            return std::any_of(reports.begin(), reports.end(),
                               [](const auto& record) { return record->template as<report::FlashListFull>(); });
        };
        reports.clear();
        for (int i = 0; i < 20000 && !isAnswered(); ++i) {
            play();
            if (i > 10) juce::Thread::sleep(1);
        }
        EXPECT_TRUE(isAnswered());
        play();  // for what was sent along with the answer
    }
    void play(int blocks = 1) {
        for (int i = 0; i < blocks; ++i) {
            plugin->lendMemory();
            juce::AudioBuffer<float> sound(2, samples);
            sound.clear();
            juce::MidiBuffer midi;
            plugin->processBlock(sound, midi);
            for (CommandRecord record; plugin->ring_engine_to_gui.pop(record);) reports.push_back(std::move(record));
        }
    }

    template <typename Report>
    std::vector<Report> heard() const {
        std::vector<Report> found;
        for (const CommandRecord& record : reports)
            if (const auto* const report = record->as<Report>()) found.push_back(*report);
        return found;
    }
    /// The object that the last report of this kind carries.
    template <typename Report, typename Object>
    const Object* sentWith() const {
        const Object* object = nullptr;
        for (const CommandRecord& record : reports)
            if (record->as<Report>() != nullptr) object = record->payload.template get<Object>();
        return object;
    }

    SG& generator(const SG_ID& address) const { return *plugin->fx_chain.get_SG(address); }

    static constexpr int samples = 64;
    static constexpr SG_ID gate{ 0, 2, 0, 0 }, space{ 0, 2, 0, 2 };
    std::unique_ptr<KELOAudioProcessor> plugin;
    std::vector<CommandRecord> reports;
};

}  // namespace tovex
