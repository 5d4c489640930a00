#include <algorithm>
#include <deque>

#include "game/framework/util/budgets.h"
#include "game/replay/file/body.h"

using namespace engine;

namespace game::ReplayFile {
namespace {

void Require(bool sound, const char* what) {
    if (!sound) throw InvalidData(std::string("The replay is damaged: ") + what + ".");
}

bool Names(int number, const auto& list) { return number >= 0 && number < int(list.size()); }
bool NamesOrNone(int number, const auto& list) { return number == -1 || Names(number, list); }
bool IsFinite(Vec3 v) { return std::isfinite(Dot(v, v)); }

bool AreTicks(const std::vector<int>& ticks, const ReplayRecording& recording) {
    return ticks.empty() || (std::ranges::is_sorted(ticks) && Names(ticks.front(), recording.tickTimes) &&
                             Names(ticks.back(), recording.tickTimes));
}

void CheckTruck(const ReplayTruck& truck, const ReplayRecording& recording) {
    Require(truck.firstTick >= 0 && int64_t(truck.firstTick) + truck.SampleCount() <= int64_t(recording.tickTimes.size()),
            "a truck's samples");
    Require(NamesOrNone(truck.rootTrack, recording.tracks) && std::isfinite(truck.finishTime), "a truck");
    for (auto channel : ReplayTruck::kChannels) Require(AreTicks((truck.*channel).ticks, recording), "a truck's channel");
}

void CheckEvent(const ReplayEvent& event, const ReplayRecording& recording) {
    Require(Names(event.tick, recording.tickTimes), "the time of an event");
    Require(IsDamageEvent(event.type) ? Names(event.target, recording.damageRefs)
            : IsPropEvent(event.type) ? Names(event.target, recording.props)
                                      : recording.HasTruck(event.target),
            "the target of an event");
    const Vec3 vectors[] = {event.point,      event.hit.position, event.hit.direction,
                            event.hit.normal, event.hit.velocity, {event.hit.power, 0, 0}};
    Require(std::ranges::all_of(vectors, IsFinite), "a hit");
    if (event.keyframe)
        for (int ref : event.keyframe->refs) Require(Names(ref, recording.damageRefs), "a keyframe");
}

}  // namespace

// Limits the work of a seek: it repeats all damage since the last keyframe of the same truck, or of the same thing in the
// level.
void CheckCost(const ReplayRecording& recording) {
    using enum ReplayEventType;
    std::vector<std::size_t> sinceKeyframe(recording.trucks.size() + recording.damageRefs.size());
    std::deque<float> lastSecond;
    std::size_t failures = 0, toRepeat = 0;
    for (const ReplayEvent& event : recording.events) {
        Budgets::kFailures.Check(failures += IsMachineryEvent(event.type));
        if (!IsDamageEvent(event.type) || event.type == Scrape) continue;
        const int truck = recording.damageRefs[event.target].truck;
        std::size_t& own = sinceKeyframe[truck >= 0 ? truck : recording.trucks.size() + event.target];
        if (event.type == Keyframe) {
            toRepeat -= std::exchange(own, 0);
            continue;
        }
        own++;
        const float now = recording.tickTimes[event.tick];
        lastSecond.push_back(now);
        while (lastSecond.front() < now - 1) lastSecond.pop_front();
        Budgets::kHits.Check(++toRepeat), Budgets::kHits.Check(lastSecond.size());
    }
}

void Check(const ReplayRecording& recording) {
    const std::vector<float>& times = recording.tickTimes;
    Require(
        times.empty() || (std::ranges::is_sorted(times) && times.front() >= 0 && times.back() <= Budgets::kReplaySeconds),
        "its ticks");
    for (const ReplayTruck& truck : recording.trucks) CheckTruck(truck, recording);
    for (const ReplayDamageRef& ref : recording.damageRefs)
        Require(NamesOrNone(ref.truck, recording.trucks), "a damaged mesh");
    for (const ReplayTrack& track : recording.tracks)
        Require(NamesOrNone(track.truck, recording.trucks) && NamesOrNone(track.reference, recording.tracks) &&
                    NamesOrNone(track.pieceRef, recording.damageRefs) && AreTicks(track.ticks, recording),
                "a track");
    Require(std::ranges::is_sorted(recording.events, {}, &ReplayEvent::tick), "the order of its events");
    for (const ReplayEvent& event : recording.events) CheckEvent(event, recording);
    CheckCost(recording);
    Require(AreTicks(recording.clockTicks, recording), "its clock");
}

}  // namespace game::ReplayFile
