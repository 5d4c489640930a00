#include "game/replay/recording/highlights.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <ranges>

using namespace engine;

namespace game::ReplayHighlights {
namespace {

constexpr float kLeastAirTime = 0.9f, kLeastTopSpeed = 25, kLeastPower = 0.7f, kMergeGap = 1.5f;
constexpr float kFlipAllowance = 30;  // degrees that a turn may lack
constexpr uint8_t kAnyWheel = 0xF;

struct Flight {
    float start, startHeight, peak;
    Quat rotation;
    float turned = 0;
};

void Land(const Flight& flight, float time, int truck, std::vector<ReplayHighlight>& found) {
    const float airTime = time - flight.start;
    if (airTime < kLeastAirTime) return;
    found.push_back({"air", flight.start, airTime, 2 * (flight.peak - flight.startHeight) + 10 * airTime, truck});
    if (const int turns = int((flight.turned + kFlipAllowance) / 360))
        found.push_back({"flip", flight.start, airTime, 40.f * turns, truck});
}

}  // namespace

void FindAirAndFlips(const ReplayRecording& recording, int truck, std::vector<ReplayHighlight>& found) {
    const ReplayTruck& data = recording.Trucks[truck];
    if (data.RootTrack < 0) return;
    std::optional<Flight> flight;
    for (int sample = 0; sample < data.SampleCount(); sample++) {
        const float time = recording.TickTimes[data.FirstTick + sample];
        if (data.Grounded[sample] & kAnyWheel) {
            if (flight) Land(*flight, time, truck, found);
            flight.reset();
            continue;
        }
        Vec3 position;
        Quat rotation;
        recording.Tracks[data.RootTrack].Sample(recording, time, position, rotation);
        if (!flight) flight = Flight{time, position.y, position.y, rotation};
        flight->turned += Angle(std::exchange(flight->rotation, rotation), rotation);
        flight->peak = std::max(flight->peak, position.y);
    }
}

void FindTopSpeed(const ReplayRecording& recording, int truck, std::vector<ReplayHighlight>& found) {
    const ReplayTruck& data = recording.Trucks[truck];
    const auto top = std::ranges::max_element(data.Speed);
    if (top == data.Speed.end() || *top <= kLeastTopSpeed) return;
    found.push_back({"speed", recording.TickTimes[data.FirstTick + (top - data.Speed.begin())], 1, *top / 2, truck});
}

void FindEvents(const ReplayRecording& recording, std::vector<ReplayHighlight>& found) {
    for (const ReplayEvent& event : recording.Events) {
        if (event.Tick == 0) continue;  // how things were before
        const float time = recording.TickTimes[std::min(event.Tick, int(recording.TickTimes.size()) - 1)];
        if (event.Type == ReplayEventType::Failure) found.push_back({"wreck", time, 1.5f, 15, event.Target});
        if (event.Type == ReplayEventType::WheelRemoved) found.push_back({"wreck", time, 1.5f, 35, event.Target});
        if (event.Type == ReplayEventType::Hit && event.Hit.power >= kLeastPower) {
            const int truck = recording.DamageRefs[event.Target].Truck;
            found.push_back({truck < 0 ? "crush" : "hit", time, 1, event.Hit.power * 20, truck});
        }
    }
}

void Merge(std::vector<ReplayHighlight>& byTime) {
    for (int i = int(byTime.size()) - 1; i > 0; i--) {
        ReplayHighlight &earlier = byTime[i - 1], &later = byTime[i];
        if (earlier.Type != later.Type || earlier.Truck != later.Truck) continue;
        if (later.Time - (earlier.Time + earlier.Duration) > kMergeGap) continue;
        earlier.Duration = std::max(earlier.Duration, later.Time + later.Duration - earlier.Time);
        earlier.Score = std::max(earlier.Score, later.Score);
        byTime.erase(byTime.begin() + i);
    }
}

void Compute(ReplayRecording& recording) {
    std::vector<ReplayHighlight> found;
    for (int truck = 0; recording.HasTruck(truck); truck++) {
        if (!recording.Trucks[truck].IsPlayer) continue;
        FindAirAndFlips(recording, truck, found);
        FindTopSpeed(recording, truck, found);
    }
    FindEvents(recording, found);
    std::ranges::sort(found, {}, &ReplayHighlight::Time);
    Merge(found);

    recording.Meta.Highlights = found;
    std::ranges::sort(found, std::greater(), &ReplayHighlight::Score);
    recording.Meta.HighlightScore = 0;
    for (const ReplayHighlight& best : found | std::views::take(3)) recording.Meta.HighlightScore += best.Score;
}

}  // namespace game::ReplayHighlights
