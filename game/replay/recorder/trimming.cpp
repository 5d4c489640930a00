#include "game/replay/recorder/trimming.h"

#include <algorithm>
#include <map>

using namespace engine;

namespace game {
namespace {

// Cuts keys whose values lie in lists side by side. The last key before the cut moves onto it, unless one is there.
// True: that has happened.
template <class... Lists> bool CutKeys(std::vector<int>& ticks, int cut, Lists&... values) {
    const auto kept = std::ranges::lower_bound(ticks, cut);
    const bool moves = kept != ticks.begin() && (kept == ticks.end() || *kept > cut);
    const auto dropped = kept - ticks.begin() - moves;
    ticks.erase(ticks.begin(), ticks.begin() + dropped);
    (values.erase(values.begin(), values.begin() + dropped), ...);
    for (int& tick : ticks) tick = std::max(0, tick - cut);
    return moves;
}

void CutTruck(ReplayTruck& truck, int cut) {
    for (auto channel : ReplayTruck::kChannels) CutKeys((truck.*channel).ticks, cut, (truck.*channel).values);
    const int dropped = std::clamp(cut - truck.firstTick, 0, std::max(0, truck.SampleCount() - 1));
    ReplayTruck::ForEachList([&](auto& list) { list.erase(list.begin(), list.begin() + dropped); }, truck);
    truck.firstTick = std::max(0, truck.firstTick + dropped - cut);
}

// A shorter replay must still begin in the right state. So it keeps the last of the earlier events that set that state.
void TrimEvents(ReplayRecording& recording, int cut) {
    using enum ReplayEventType;
    std::vector<ReplayEvent>& events = recording.events;
    const auto groupOf = [&](const ReplayEvent& event) {
        const int truck = recording.damageRefs[event.target].truck;
        return truck >= 0 ? truck : -1 - event.target;
    };
    const int first = recording.FirstEventAtOrAfter(cut);
    std::map<int, int> lastKeyframe, lastReset;
    for (int i = 0; i < first; i++) {
        if (events[i].type == Keyframe) lastKeyframe[groupOf(events[i])] = i;
        if (events[i].type == FailuresReset) lastReset[events[i].target] = i;
    }
    const auto stays = [&](int i) {
        const ReplayEvent& event = events[i];
        if (i >= first || event.type == PropClock || event.type == GlassBreak) return true;
        if (IsDamageEvent(event.type)) return i >= lastKeyframe[groupOf(event)];
        return IsMachineryEvent(event.type) && i >= lastReset[event.target];
    };
    std::vector<ReplayEvent> kept;
    for (int i = 0; i < int(events.size()); i++)
        if (stays(i)) kept.push_back(std::move(events[i]));
    for (ReplayEvent& event : kept) event.tick = std::max(0, event.tick - cut);
    events = std::move(kept);
}

}  // namespace

int TrimTo(ReplayRecording& recording, float time) {
    std::vector<float>& times = recording.tickTimes;
    const int cut = std::min(int(std::ranges::lower_bound(times, time) - times.begin()), int(times.size()) - 1);
    if (cut < 1) return 0;

    for (ReplayTrack& track : recording.tracks) {
        Vec3 position;
        Quat rotation;
        track.Sample(recording, times[cut], position, rotation);
        if (CutKeys(track.ticks, cut, track.positions, track.rotations))
            track.positions[0] = position, track.rotations[0] = rotation;
    }
    for (ReplayTruck& truck : recording.trucks) CutTruck(truck, cut);
    bool countdown;
    const float clock = recording.ClockAt(times[cut], countdown);
    if (CutKeys(recording.clockTicks, cut, recording.clockMillis, recording.clockModes))
        recording.clockMillis[0] = RoundToInt(clock * 1000);
    TrimEvents(recording, cut);
    times.erase(times.begin(), times.begin() + cut);
    return cut;
}

}  // namespace game
