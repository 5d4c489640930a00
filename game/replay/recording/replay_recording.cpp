#include "game/replay/recording/replay_recording.h"

#include <algorithm>

using namespace engine;

namespace game {

int ReplayRecording::TickAt(float time, float& fraction) const {
    fraction = 0;
    if (TickTimes.empty() || !(time > TickTimes.front())) return 0;
    if (time >= TickTimes.back()) return int(TickTimes.size()) - 1;
    const auto later = std::ranges::upper_bound(TickTimes, time);
    fraction = (time - later[-1]) / (*later - later[-1]);
    return int(later - TickTimes.begin()) - 1;
}

int ReplayRecording::TickAt(float time) const {
    float fraction;
    return TickAt(time, fraction);
}

int ReplayRecording::KeyAt(std::span<const int> keyTicks, float time, int& cursor) const {
    const int count = int(keyTicks.size());
    if (count == 0) return -1;
    const auto timeOf = [&](int tick) { return TickTimes[tick]; };
    const auto inForce = [&](int key) {
        return key < count && time >= timeOf(keyTicks[key]) && (key + 1 == count || time < timeOf(keyTicks[key + 1]));
    };
    int key = std::clamp(cursor, 0, count - 1);
    if (!inForce(key) && !inForce(++key))
        key = int(std::ranges::upper_bound(keyTicks, time, {}, timeOf) - keyTicks.begin()) - 1;
    cursor = std::max(0, key);
    return key;
}

int ReplayRecording::FirstEventAtOrAfter(int tick) const {
    return int(std::ranges::lower_bound(Events, tick, {}, &ReplayEvent::Tick) - Events.begin());
}

const ReplayRound* ReplayRecording::RoundAt(float time) const {
    const ReplayRound* found = nullptr;
    for (const ReplayRound& round : Rounds)
        if (!found || round.Offset <= time) found = &round;
    return found;
}

float ReplayRecording::ClockAt(float time, bool& countdown) const {
    countdown = false;
    if (ClockTicks.empty()) return NAN;
    const int key = std::max(0, KeyAt(ClockTicks, time, _clockCursor));
    countdown = ClockModes[key] & ClockCountdownFlag;
    const float seconds =
        ClockMillis[key] / 1000.f + std::max(0.f, time - TickTimes[ClockTicks[key]]) * ClockRate(ClockModes[key]);
    return countdown ? std::max(0.f, seconds) : seconds;
}

void ReplayRecording::AddClockKey(int tick, float seconds, int rate, bool countdown) {
    if (!ClockTicks.empty() && ClockTicks.back() >= tick)
        ClockTicks.pop_back(), ClockMillis.pop_back(), ClockModes.pop_back();
    ClockTicks.push_back(tick);
    ClockMillis.push_back(RoundToInt(seconds * 1000));
    ClockModes.push_back(ClockMode(rate, countdown));
}

uint8_t ReplayRecording::ClockMode(int rate, bool countdown) {
    return uint8_t((countdown ? ClockCountdownFlag : 0) | (std::clamp(rate, -1, 1) + 1));
}

int ReplayRecording::PlayerTruck() const {
    const auto found = std::ranges::find_if(Trucks, &ReplayTruck::IsPlayer);
    return found == Trucks.end() ? -1 : int(found - Trucks.begin());
}

bool ReplayRecording::InRound(int truck, float time) const {
    const ReplayRound* round = RoundAt(time);
    return !round || std::ranges::count(round->Trucks, truck) > 0;
}

int ReplayRecording::ChannelAt(ReplayChannel ReplayTruck::* channel, int truck, float time) const {
    return HasTruck(truck) ? (Trucks[truck].*channel).At(*this, time) : 0;
}

float ReplayRecording::DamageAt(int truck, float time) const {
    return float(ChannelAt(&ReplayTruck::Damage, truck, time)) / ReplayTruck::DamageScale;
}

float ReplayRecording::SpeedAt(int truck, float time) const {
    int sample;
    float fraction;
    if (!HasTruck(truck) || !Trucks[truck].Index(*this, time, sample, fraction)) return 0;
    const std::vector<float>& speeds = Trucks[truck].Speed;
    return Lerp(speeds[sample], speeds[std::min(sample + 1, int(speeds.size()) - 1)], fraction);
}

}  // namespace game
