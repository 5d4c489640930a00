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
    for (auto channel : ReplayTruck::kChannels) CutKeys((truck.*channel).Ticks, cut, (truck.*channel).Values);
    const int dropped = std::clamp(cut - truck.FirstTick, 0, std::max(0, truck.SampleCount() - 1));
    ReplayTruck::ForEachList([&](auto& list) { list.erase(list.begin(), list.begin() + dropped); }, truck);
    truck.FirstTick = std::max(0, truck.FirstTick + dropped - cut);
}

// Of the events before the cut those stay from which the state there follows.
void TrimEvents(ReplayRecording& recording, int cut) {
    using enum ReplayEventType;
    std::vector<ReplayEvent>& events = recording.Events;
    const auto groupOf = [&](const ReplayEvent& event) {
        const int truck = recording.DamageRefs[event.Target].Truck;
        return truck >= 0 ? truck : -1 - event.Target;
    };
    const int first = recording.FirstEventAtOrAfter(cut);
    std::map<int, int> lastKeyframe, lastReset;
    for (int i = 0; i < first; i++) {
        if (events[i].Type == Keyframe) lastKeyframe[groupOf(events[i])] = i;
        if (events[i].Type == FailuresReset) lastReset[events[i].Target] = i;
    }
    const auto stays = [&](int i) {
        const ReplayEvent& event = events[i];
        if (i >= first || event.Type == PropClock || event.Type == GlassBreak) return true;
        if (IsDamageEvent(event.Type)) return i >= lastKeyframe[groupOf(event)];
        return IsMachineryEvent(event.Type) && i >= lastReset[event.Target];
    };
    std::vector<ReplayEvent> kept;
    for (int i = 0; i < int(events.size()); i++)
        if (stays(i)) kept.push_back(std::move(events[i]));
    for (ReplayEvent& event : kept) event.Tick = std::max(0, event.Tick - cut);
    events = std::move(kept);
}

}  // namespace

int TrimTo(ReplayRecording& recording, float time) {
    std::vector<float>& times = recording.TickTimes;
    const int cut = std::min(int(std::ranges::lower_bound(times, time) - times.begin()), int(times.size()) - 1);
    if (cut < 1) return 0;

    for (ReplayTrack& track : recording.Tracks) {
        Vec3 position;
        Quat rotation;
        track.Sample(recording, times[cut], position, rotation);
        if (CutKeys(track.Ticks, cut, track.Positions, track.Rotations))
            track.Positions[0] = position, track.Rotations[0] = rotation;
    }
    for (ReplayTruck& truck : recording.Trucks) CutTruck(truck, cut);
    bool countdown;
    const float clock = recording.ClockAt(times[cut], countdown);
    if (CutKeys(recording.ClockTicks, cut, recording.ClockMillis, recording.ClockModes))
        recording.ClockMillis[0] = RoundToInt(clock * 1000);
    TrimEvents(recording, cut);
    times.erase(times.begin(), times.begin() + cut);
    return cut;
}

}  // namespace game
