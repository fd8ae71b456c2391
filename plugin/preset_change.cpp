/*
 * Swaps the engine's preset at the silent point of a gain ramp. `begin` numbers a request and
 * `deliver` puts its load into `next`; `process` then lowers `gain` slice by slice to 0, applies
 * `next` there and lets the gain rise again. Loads that are replaced, rejected or applied go back
 * to the caller.
 */
#include "plugin/preset_change.h"

#include "engine/chain/messages/preset_messages.h"
#include "engine/dsp/toolbox/text.h"

#include <algorithm>
#include <utility>

namespace tovex {

void PresetLoad::applyTo(Engine_FX_Chain& chain) noexcept {
    if (preset == nullptr) return;
    chain.HOST_PARAM_init_all_values_before_preset_Load(locks);
    preset->applyTo(chain, &locks);
    chain.HOST_PARAM_update_all_values_after_preset_Load(false, defaultMidiMap ? &*defaultMidiMap : nullptr, call);

    // The name is copied before the message below moves it away.
    kqv::toolbox::txt::utf8::strncpy_0(chain.preset.PRESET_NAME, name.c_str(), sizeof chain.preset.PRESET_NAME);
    chain.preset.PRESET_FAVOURITE = isFavourite;
    chain.preset.PRESET_EDITED = Edited::no;
    chain.preset.file = file;
    chain.post({ report::PresetLoaded{ .ticket = ticket, .sound = chain.editor.LOADS, .isFavourite = isFavourite },
                 std::move(name) });
}

std::unique_ptr<PresetLoad> PresetChange::prepare(Engine_FX_Chain& chain, double sampleRate) noexcept {
    // At 46000 Hz the ramp takes 46000 / 23 = 2000 samples, a step of 0.0005.
    gainStep = static_cast<float>(1.0 / (fadeSeconds * sampleRate));
    gain = 1.0f;
    return finish(chain);
}

int PresetChange::begin() noexcept {
    isAwaited = true;
    return current = ++choices;
}

std::unique_ptr<PresetLoad> PresetChange::deliver(int request, std::unique_ptr<PresetLoad> load) noexcept {
    if (!isAwaited || request != current) return load;
    isAwaited = false;
    // A preset replaces one that is still fading in `next`, which is handed back.
    return load->preset == nullptr ? std::move(load) : std::exchange(next, std::move(load));
}

std::unique_ptr<PresetLoad> PresetChange::process(Engine_FX_Chain& chain, float* left, float* right,
                                                  int samples) noexcept {
    if (next == nullptr && gain >= 1.0f) return nullptr;
    const float step = next != nullptr ? -gainStep : gainStep;
    for (int i = 0; i < samples; ++i) {
        left[i] *= gain;
        right[i] *= gain;
        gain = std::clamp(gain + step, 0.0f, 1.0f);
    }
    return gain > 0.0f ? nullptr : finish(chain);
}

std::unique_ptr<PresetLoad> PresetChange::finish(Engine_FX_Chain& chain) noexcept {
    if (next != nullptr) next->applyTo(chain);
    // The move empties `next`, so the gain rises from wherever it stands.
    return std::move(next);
}

std::unique_ptr<PresetLoad> PresetChange::cancelFor(int choice) noexcept {
    // An earlier request no longer matches `current`, so `deliver` rejects its load.
    current = choice;
    isAwaited = false;
    return std::move(next);
}

}  // namespace tovex
