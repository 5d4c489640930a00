#include "game/replay/recording/records.h"

#include <algorithm>

#include "game/replay/recording/replay_recording.h"

using namespace engine;

namespace game {

void ReplayChannel::Record(int tick, int value) {
    if (!Ticks.empty() && Ticks.back() == tick) Ticks.pop_back(), Values.pop_back();
    if (!Values.empty() && Values.back() == value) return;
    Ticks.push_back(tick);
    Values.push_back(value);
}

int ReplayChannel::At(const ReplayRecording& recording, float time) const {
    const int key = recording.KeyAt(Ticks, time, _cursor);
    return key < 0 ? 0 : Values[key];
}

void ReplayTrack::Record(int tick, Vec3 position, Quat rotation) {
    if (!Ticks.empty()) {
        const Vec3 moved = position - Positions.back();
        if (Dot(moved, moved) < PositionEpsilon * PositionEpsilon && Angle(rotation, Rotations.back()) < AngleEpsilon)
            return;
        // Or playback would let it creep all through the time it stood still.
        if (Ticks.back() < tick - 1) Append(tick - 1, Positions.back(), Rotations.back());
    }
    Append(tick, position, rotation);
}

void ReplayTrack::Append(int tick, Vec3 position, Quat rotation) {
    Ticks.push_back(tick);
    Positions.push_back(position);
    Rotations.push_back(rotation);
}

int ReplayTrack::UpperBound(const ReplayRecording& recording, float time) const {
    return int(std::ranges::upper_bound(Ticks, time, {}, [&](int tick) { return recording.TickTimes[tick]; }) -
               Ticks.begin());
}

bool ReplayTrack::Sample(const ReplayRecording& recording, float time, Vec3& position, Quat& rotation) const {
    if (Ticks.empty()) return position = {}, rotation = {}, false;
    const int later = UpperBound(recording, time);
    if (later == 0 || later == int(Ticks.size())) {
        const int held = std::max(0, later - 1);
        return position = Positions[held], rotation = Rotations[held], true;
    }
    const float from = recording.TickTimes[Ticks[later - 1]], to = recording.TickTimes[Ticks[later]];
    const float share = from < to ? Clamp01((time - from) / (to - from)) : 1;
    position = Lerp(Positions[later - 1], Positions[later], share);
    rotation = Slerp(Rotations[later - 1], Rotations[later], share);
    return true;
}

bool ReplayTruck::Index(const ReplayRecording& recording, float time, int& sample, float& fraction) const {
    sample = 0, fraction = 0;
    if (Rpm.empty()) return false;
    const int since = recording.TickAt(time, fraction) - FirstTick;
    sample = std::clamp(since, 0, SampleCount() - 1);
    if (since < 0 || since >= SampleCount() - 1) fraction = 0;
    return true;
}

float ReplayRound::End() const { return Offset + Source->Duration(); }

}  // namespace game
