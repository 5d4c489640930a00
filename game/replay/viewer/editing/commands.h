#pragma once

#include <functional>
#include <vector>

#include "game/replay/viewer/editing/edit_item.h"

// The viewer's commands on an edit. They know neither the screen nor the history. If a command returns an item, that should
// be selected afterwards.
namespace game::ReplayEditing {

// Seconds.
inline constexpr float MinTrim = 0.5f, MinRegion = 0.1f, KeyGap = 0.05f, KeyTolerance = 0.25f, CutSnap = 0.05f;

void Reset(ReplayEdit&);  // resets everything but teaser, aspect, booth and what is exported

// ---- These take the place of what they overlap
EditItem Put(ReplayEdit&, ReplaySpeedRegion);
EditItem Put(ReplayEdit&, ReplayCameraRegion);
EditItem Put(ReplayEdit&, ReplayAudio);  // on the first free lane, else on the last

int NextLayer(const ReplayEdit&);  // a layer above all overlays

// ---- Camera keys, which stay in the order of their times
ReplayCameraKey* KeyNear(ReplayEdit&, float time, float tolerance);
EditItem SetKey(ReplayEdit&, const ReplayCameraKey&, Range playback);  // the very first holds for the whole playback

// ---- Cuts: where shots begin and end, or transitions lie
std::vector<float> Cuts(const ReplayEdit&);
ReplayTransition* TransitionNear(ReplayEdit&, float cut);

// ---- Any item
EditItem Duplicate(ReplayEdit&, EditItem, float playhead, float duration);  // an empty item if there is no room for a copy
void RemoveAt(ReplayEdit&, float time);  // removes a key, or if there is none, the shots, or else the speeds

enum class Grip { Whole, Start, End };
// Drags an item, or one of its ends, to a time, as far as its neighbours let it. Gives where that edge is now.
float DragItem(ReplayEdit&, EditItem, Grip, float time, float duration, const std::function<float(float)>& snap);

// ---- Instant replays
inline constexpr ReplayShot RepeatShots[] = {ReplayShot::None,  ReplayShot::Orbit,   ReplayShot::Drone,   ReplayShot::Cable,
                                             ReplayShot::Chase, ReplayShot::Onboard, ReplayShot::TwoShot, ReplayShot::Rival};
ReplayRepeat AnotherAngle(ReplayRepeat);

}  // namespace game::ReplayEditing
