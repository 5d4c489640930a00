#pragma once

#include <span>

#include "game/replay/director/filming/film_set.h"

// Camera movements that an edit adds to its shots.
namespace game::directing {

// On the curve through the keys, which are in order of time. Keys that nearly touch are a cut. Nothing without keys.
std::optional<View> Keyframed(const Footage&, std::span<const ReplayCameraKey>, float t);

// Tilts, dolly zooms and punches. All other effects are the compositor's.
void ApplyLensEffects(const Footage&, const ReplayEdit&, float t, int truck, View&);

}  // namespace game::directing
