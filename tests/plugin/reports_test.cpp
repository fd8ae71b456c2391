// Each report of the engine reaches the window's panels, and can be seen there.

#include "engine/chain/label_tags.h"
#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/messages/midi_messages.h"
#include "engine/chain/messages/panel_messages.h"
#include "engine/chain/messages/preset_messages.h"
#include "engine/chain/messages/view_messages.h"
#include "engine/chain/preset_file.h"
#include "tests/plugin/main_panel_rig.h"

namespace tovex {
namespace {

// Opens the main window beside a running plug-in and hands it the engine's reports, to see that
// the picture changes. A report goes through show() into the window's own entry for reports, and
// the two expectSeen methods compare snapshots taken before and after it. SetUp waits until the
// window has its elements and nothing fades any more, because the comparisons take any changed
// pixel for an answer. Two tests look closer, one at what the engine reports about a new curve and
// one at a single pixel of the preset strip.
struct Reports : MainPanelTest {
    void SetUp() override {
        MainPanelTest::SetUp();
        // The plug-in plays once while no window counts as alive, so the flag rises afterwards as
        // it does when a window opens.
        plugin->editor_alive = false;
        play();
        plugin->editor_alive = true;
        main = std::make_unique<KELO_GUI_MAIN>(*context, plugin->fx_chain.editor.ZARN_Lock_WH_Proportion);
        main->setVisible(true);
        main->setSize(748, 300);
        // A new window's first reports come from another thread, which may still be starting.
        for (int tries = 0; tries < 100 && main->view.elements().size() <= 18; ++tries) {
            hear();
            show(reports);
        }
        ASSERT_GT(main->view.elements().size(), 18u);
        settle();
    }

    void show(std::vector<CommandRecord>& records) { main->COMMAND_execute_GUI_POST(records); }
    void show(COMMAND_POST report) {
        std::vector<CommandRecord> one;
        one.push_back(makeRecord(std::move(report)));
        show(one);
    }
    // The bytes are copied out, because the bitmap's pointer is good only as long as the image
    // lives. Two pictures can then be compared as plain vectors.
    std::vector<juce::uint8> picture() {
        const auto image = main->createComponentSnapshot(main->getLocalBounds()).convertedToFormat(juce::Image::RGB);
        const juce::Image::BitmapData pixels(image, juce::Image::BitmapData::readOnly);
        return { pixels.data, pixels.data + pixels.lineStride * pixels.height };
    }
    /// Waits until nothing fades any more, as a new window does at first.
    void settle() {
        for (int unchanged = 0; unchanged < 3;) {
            const auto before = picture();
            // The thread sleeps only when no message was waiting, so timers and repaints are
            // served at once.
            for (const auto end = juce::Time::getMillisecondCounter() + 40; juce::Time::getMillisecondCounter() < end;)
                if (!juce::dispatchNextMessageOnSystemQueue(true)) juce::Thread::sleep(1);
            unchanged = picture() == before ? unchanged + 1 : 0;
        }
    }
    /// Without a message between the pictures nothing else can move.
    void expectSeen(const char* what, COMMAND_POST report) {
        const auto before = picture();
        show(std::move(report));
        EXPECT_TRUE(picture() != before) << what;
    }
    /// For what rises or unfolds, and so needs some frames.
    void expectSeenSoon(const char* what, COMMAND_POST report) {
        settle();
        const auto before = picture();
        show(std::move(report));
        EXPECT_TRUE(test::pumpUntil([&] { return picture() != before; })) << what;
    }
    // Each height gives another slope: 0.1 runs from 0.1 up to 0.9, and 0.3 from 0.3 up to 0.7. So
    // one shape can't be mistaken for the next.
    static CommandPayload shape(float height) {
        auto store = std::make_unique<KELO_SHAPE_Store>();
        store->push_segment({ 0.0f, height, 0.5f, 0.5f, 1.0f, 1.0f - height });
        return CommandPayload(std::move(store));
    }
};

// When the song goes on, the last point of light shows for a moment. It must not lie where an old curve was.
TEST_F(Reports, LeaveNoPointOfLightBesideANewCurve) {
    struct Song : juce::AudioPlayHead {
        juce::Optional<PositionInfo> getPosition() const override {
            PositionInfo position;
            position.setIsPlaying(isPlaying);
            return position;
        }
        bool isPlaying = true;
    } song;
    plugin->setPlayHead(&song);
    control(*plugin, "With Host").setValue(1.0f);
    hear();
    song.isPlaying = false;
    play(20);
    std::optional<report::ElementMoved> moved;
    // Scaling changes the curve without a new shape being sent, so the engine has to come up with
    // the new curve itself.
    tell(command::ScaleShapes{ .generator = gate, .scale = 0.5f });
    // The new curve is worked out while the engine plays on, so this plays and listens for up to
    // 1000 rounds. If several fitting reports arrive together, the last one counts.
    for (int i = 0; i < 1000 && !moved; ++i) {
        for (const auto& report : heard<report::ElementMoved>())
            if (report.hasCurve && report.generator == gate) moved = report;
        play();
        juce::Thread::sleep(1);
    }
    // The song lives only in this test, while the plug-in belongs to the fixture. It lets go of
    // the song before the first ASSERT, which could leave the test early.
    plugin->setPlayHead(nullptr);
    ASSERT_TRUE(moved);
    EXPECT_TRUE(moved->hasTrail);
    // The report does carry a trail, but one with no light at either end, so nothing shows beside
    // the new curve.
    EXPECT_EQ(std::max(moved->trail.level1, moved->trail.level2), 0.0f);
}

TEST_F(Reports, AreSeenOnTheFace) {
    // Finds where the view keeps the element for a control, skipping empty places. The control
    // must have an element on the face, as the result is used as an index without a check.
    const auto elementOf = [&](const char* name) {
        const int hostParam = control(*plugin, name).getParameterIndex();
        const auto& elements = main->view.elements();
        const auto found = std::ranges::find_if(
            elements, [&](const auto& element) { return element != nullptr && element->hostParamIndex == hostParam; });
        return static_cast<int>(found - elements.begin());
    };
    const int drive = elementOf("Drive");
    const auto& shown = *main->view.elements()[static_cast<std::size_t>(drive)];
    report::ElementMoved moved{ .element = drive, .value = 0.7f, .output = 0.7f };
    moved.generator.ID_LV = shown.level, moved.generator.ID_SG = shown.index;

    expectSeen("preset", { report::PresetPanel{ .isEdited = true, .lockMode = -1 }, CommandText("Haze") });
    expectSeen("another preset", { report::PresetLoaded{}, CommandText("Stage/Mist") });
    expectSeenSoon("levels in", report::InputLevel{ .left = 0.5f, .right = 0.2f });
    expectSeenSoon("levels out", report::OutputLevel{ .left = 0.5f, .right = 0.2f });
    expectSeen("a moved knob", moved);
    expectSeen("text", { report::ValueText{ .element = drive, .isEditing = true }, CommandText("12 dB") });
    // Comes after the moved knob and its text, since both need Drive to be still visible.
    expectSeen("a hidden knob", report::ElementVisible{ .element = drive });
    expectSeen("undo", report::KnobUndo{ .undoCount = 1 });
    expectSeen("labels", report::PreferenceChanged{ .preference = Preference::contrastLabels, .isOn = true });
    expectSeen("proportion", report::ViewProportion{ .widthToHeight = 2.0f });
    expectSeenSoon("learning", { report::MidiMap{ .isLearning = true },
                                 CommandPayload(std::make_unique<std::vector<MIDIMAP_Structure>>()) });
    expectSeen("keys", report::MidiActivity{});
    expectSeenSoon("a morph being made", report::PresetPanel{ .lockMode = 0 });
    // The snapshot row may take some frames to unfold. It is shown without a check and only makes
    // room for the shape that follows.
    settle();
    show(report::SnapshotsShown{ .last = 1 });
    expectSeen("one of its shapes", { report::SnapshotSet{ .snapshot = 1 }, shape(0.1f) });

    show(report::PresetNotLoaded{ .error = PresetError::notXml });
    // Exactly one question also means that none of the reports before it asked anything.
    EXPECT_EQ(prompts.asked.size(), 1);
}

TEST_F(Reports, LightTheSocketWhenAControlHasGotItsController) {
    const auto showMap = [&](std::vector<MIDIMAP_Structure> map) {
        show({ report::MidiMap{ .isLearning = true },
               CommandPayload(std::make_unique<std::vector<MIDIMAP_Structure>>(std::move(map))) });
        test::pumpMessages();
    };
    const KELO_GUI_PRESET& strip = main->presetPanel;
    const auto isLit = [&] {
        const auto picture = main->presetPanel.createComponentSnapshot(strip.getLocalBounds());
        // Looks at one pixel near the top of the strip, measured in strip heights from the right
        // edge. In a strip 30 pixels high it lies 3 * 30 - 2 = 88 pixels from that edge.
        return picture.getPixelAt(strip.getWidth() - 3 * strip.getHeight() + 2, 2).getBrightness() > 0.7f;
    };
    show(report::PresetPanel{ .lockMode = -1 });  // without help, which would cover it
    showMap({});
    const auto& elements = main->view.elements();
    const auto knob = std::ranges::find_if(
        elements, [](const auto& element) { return element != nullptr && element->type == ElementType::knob; });
    // The view's own bounds start at zero, so their bottom right corner is its size.
    const auto size = main->view.getLocalBounds().getBottomRight().toFloat();
    const int place = (*knob)->hostParamIndex;
    // The first round binds the controller to the neighbouring control and must leave the socket
    // dark. The second binds it to the knob that was clicked and must light it.
    for (const int bound : { place + 1, place }) {  // a preset's own map may come first
        main->view.mouseDown(test::mouseAt(main->view, face::placeOf(**knob, size).getCentre()));
        showMap({ { 1, 20, bound } });
        EXPECT_EQ(isLit(), bound == place);
    }
}

TEST_F(Reports, AreSeenInTheShapeEditor) {
    expectSeen("editor", { report::GeneratorOpened{}, CommandPayload(plugin->copyOf(gate).sg) });
    settle();
    expectSeen("a changed shape", { report::ShapeChanged{ .shape = 0 }, shape(0.1f) });
    expectSeen("a replaced shape", { report::ShapeReplaced{ .shape = 1 }, shape(0.2f) });
    expectSeen("speed", report::ShapeSpeed{ .shape = 0, .speed = 3.0f });
    expectSeen("a flashing tile", report::TileFlashed{ .tile = 1 });
    expectSeen("another shape", report::MorphPosition{ .generator = gate, .position = 1.0f });
    expectSeen("a shape between two", { report::MorphedShape{ .generator = gate }, shape(0.3f) });
    expectSeen("and its end", report::MorphDragEnded{});
    expectSeen("text", { report::SlotText{}, CommandText("Range : 25 %") });
    // Checked by the number in the context and not by the picture.
    show(report::ThemeChanged{ .theme = 3 });
    EXPECT_EQ(context->theme, 3);
    expectSeen("an edit", report::FlashEdit{});
    expectSeenSoon("a full list", report::FlashListFull{});
    expectSeen("the grid editor", report::FlashGrid{});
    // Has to be the last one, since the reports above draw in the editor that this closes.
    expectSeen("the face", report::ShapeEditorClosed{});
}

}  // namespace
}  // namespace tovex
