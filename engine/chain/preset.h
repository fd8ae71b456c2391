// A preset on its way into or out of the engine. In both directions the work is done outside the engine, which is
// entered only to copy plain values or to swap finished shapes.
#pragma once

#include "engine/chain/engine_fx_chain.h"
#include "engine/shapes/sg_preset.h"

#include <memory>
#include <optional>
#include <vector>

namespace tovex {

/// Name and marks of the preset that the controls come from. Project states carry them, preset files don't.
struct PresetHeader {
    char name[512] = "";
    bool isEdited = false, isFavourite = false;
    int gridCodes = 0;
    std::vector<MIDIMAP_Structure> otherBindings;  // of controls that presets leave alone
};

/// What a preset stores, copied in one short visit.
class PresetSnapshot {
public:
    explicit PresetSnapshot(const Engine_FX_Chain& chain);  // [gate]

    /// Appends the element "Preset_Data", or nothing when there are no controls. `guiHeight` 0 = not known. [outside]
    void writeTo(juce::XmlElement& parent, int guiHeight, bool withHeader) const;

private:
    struct Control {
        int presetSlot;
        bool hasShape;
        std::unique_ptr<SG> live;
    };
    /// While the grid editor is open, a file stores what closing the shape editor now would leave.
    struct GridEditor {
        std::size_t curve;                  // which control it works on
        int morphSlot = -1, rateSlot = -1;  // preset slots of the controls that it moves
        std::optional<float> morph;         // where the first one stays, whichever shape is last
    };
    void leaveGridEditor(const GridEditor& open) const;

    std::vector<Control> controls;
    std::optional<GridEditor> gridEditor;
    PresetHeader header;
    bool hasMasters;
};

/// What must be known of a control to read its values from a preset.
struct PresetControl {
    int presetSlot;
    bool takesShapes;
};
std::vector<PresetControl> presetControls(const Engine_FX_Chain& chain);  // [gate]

/// A "Preset_Data" element, read and ready. Once applied, it owns the shapes that the engine had before, and frees
/// them.
class PreparedPreset {
public:
    PreparedPreset(const juce::XmlElement& presetData, const std::vector<PresetControl>& controls,
                   bool fromHostState);  // [outside]

    /// `locks` are the user's own; null applies no lock at all, as a project state does.
    void applyTo(Engine_FX_Chain& chain, const UserLocks* locks) noexcept;  // [audio]

private:
    struct Value {
        int presetSlot;
        SG_PresetValues values;
    };
    std::vector<Value> values;
    PresetHeader header;
    bool isHostState, hasHeader;
    int guiHeight;
};

/// The user's own locks, from "userlock.txt": one digit a control. Without the file everything is locked, and the file
/// is created.
UserLocks _ZARN_get_all_lock_user();  // [outside]
/// False when the file could not be written; the old one then stays.
[[nodiscard]] bool _ZARN_set_all_lock_user(const UserLocks& locks);  // [outside]

}  // namespace tovex
