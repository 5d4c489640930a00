#include <algorithm>

#include "game/replay/file/body.h"

using namespace engine;

namespace game::ReplayFile {
namespace {

constexpr float kLongest = 3600;  // seconds; the recorder keeps a quarter of that

void Require(bool sound, const char* what) {
    if (!sound) throw InvalidData(std::string("The replay is damaged: ") + what + ".");
}

bool Names(int number, const auto& list) { return number >= 0 && number < int(list.size()); }
bool NamesOrNone(int number, const auto& list) { return number == -1 || Names(number, list); }
bool IsFinite(Vec3 v) { return std::isfinite(Dot(v, v)); }

bool AreTicks(const std::vector<int>& ticks, const ReplayRecording& recording) {
    return ticks.empty() || (std::ranges::is_sorted(ticks) && Names(ticks.front(), recording.TickTimes) &&
                             Names(ticks.back(), recording.TickTimes));
}

void CheckTruck(const ReplayTruck& truck, const ReplayRecording& recording) {
    Require(truck.FirstTick >= 0 && int64_t(truck.FirstTick) + truck.SampleCount() <= int64_t(recording.TickTimes.size()),
            "a truck's samples");
    Require(NamesOrNone(truck.RootTrack, recording.Tracks) && std::isfinite(truck.FinishTime), "a truck");
    for (auto channel : ReplayTruck::kChannels) Require(AreTicks((truck.*channel).Ticks, recording), "a truck's channel");
}

void CheckEvent(const ReplayEvent& event, const ReplayRecording& recording) {
    Require(Names(event.Tick, recording.TickTimes), "the time of an event");
    Require(IsDamageEvent(event.Type) ? Names(event.Target, recording.DamageRefs)
            : IsPropEvent(event.Type) ? Names(event.Target, recording.Props)
                                      : recording.HasTruck(event.Target),
            "the target of an event");
    const Vec3 vectors[] = {event.Point,      event.Hit.position, event.Hit.direction,
                            event.Hit.normal, event.Hit.velocity, {event.Hit.power, 0, 0}};
    Require(std::ranges::all_of(vectors, IsFinite), "a hit");
    if (event.Keyframe)
        for (int ref : event.Keyframe->Refs) Require(Names(ref, recording.DamageRefs), "a keyframe");
}

}  // namespace

void Check(const ReplayRecording& recording) {
    const std::vector<float>& times = recording.TickTimes;
    Require(times.empty() || (std::ranges::is_sorted(times) && times.front() >= 0 && times.back() <= kLongest), "its ticks");
    for (const ReplayTruck& truck : recording.Trucks) CheckTruck(truck, recording);
    for (const ReplayDamageRef& ref : recording.DamageRefs)
        Require(NamesOrNone(ref.Truck, recording.Trucks), "a damaged mesh");
    for (const ReplayTrack& track : recording.Tracks)
        Require(NamesOrNone(track.Truck, recording.Trucks) && NamesOrNone(track.Reference, recording.Tracks) &&
                    NamesOrNone(track.PieceRef, recording.DamageRefs) && AreTicks(track.Ticks, recording),
                "a track");
    Require(std::ranges::is_sorted(recording.Events, {}, &ReplayEvent::Tick), "the order of its events");
    for (const ReplayEvent& event : recording.Events) CheckEvent(event, recording);
    Require(AreTicks(recording.ClockTicks, recording), "its clock");
}

}  // namespace game::ReplayFile
