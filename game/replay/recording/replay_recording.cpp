#include "game/replay/recording/replay_recording.h"

#include <algorithm>

using namespace engine;

namespace game {

int ReplayRecording::TickAt(float time, float& fraction) const {
    fraction = 0;
    if (tickTimes.empty() || !(time > tickTimes.front())) return 0;
    if (time >= tickTimes.back()) return int(tickTimes.size()) - 1;
    const auto later = std::ranges::upper_bound(tickTimes, time);
    fraction = (time - later[-1]) / (*later - later[-1]);
    return int(later - tickTimes.begin()) - 1;
}

int ReplayRecording::TickAt(float time) const {
    float fraction;
    return TickAt(time, fraction);
}

int ReplayRecording::KeyAt(std::span<const int> keyTicks, float time, int& cursor) const {
    const int count = int(keyTicks.size());
    if (count == 0) return -1;
    const auto timeOf = [&](int tick) { return tickTimes[tick]; };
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
    return int(std::ranges::lower_bound(events, tick, {}, &ReplayEvent::tick) - events.begin());
}

const ReplayRound* ReplayRecording::RoundAt(float time) const {
    const ReplayRound* found = nullptr;
    for (const ReplayRound& round : rounds)
        if (!found || round.offset <= time) found = &round;
    return found;
}

float ReplayRecording::ClockAt(float time, bool& countdown) const {
    countdown = false;
    if (clockTicks.empty()) return NAN;
    const int key = std::max(0, KeyAt(clockTicks, time, clockCursor_));
    countdown = clockModes[key] & ClockCountdownFlag;
    const float seconds =
        clockMillis[key] / 1000.f + std::max(0.f, time - tickTimes[clockTicks[key]]) * ClockRate(clockModes[key]);
    return countdown ? std::max(0.f, seconds) : seconds;
}

void ReplayRecording::AddClockKey(int tick, float seconds, int rate, bool countdown) {
    if (!clockTicks.empty() && clockTicks.back() >= tick)
        clockTicks.pop_back(), clockMillis.pop_back(), clockModes.pop_back();
    clockTicks.push_back(tick);
    clockMillis.push_back(RoundToInt(seconds * 1000));
    clockModes.push_back(ClockMode(rate, countdown));
}

uint8_t ReplayRecording::ClockMode(int rate, bool countdown) {
    return uint8_t((countdown ? ClockCountdownFlag : 0) | (std::clamp(rate, -1, 1) + 1));
}

int ReplayRecording::PlayerTruck() const {
    const auto found = std::ranges::find_if(trucks, &ReplayTruck::isPlayer);
    return found == trucks.end() ? -1 : int(found - trucks.begin());
}

bool ReplayRecording::InRound(int truck, float time) const {
    const ReplayRound* round = RoundAt(time);
    return !round || std::ranges::count(round->trucks, truck) > 0;
}

int ReplayRecording::ChannelAt(ReplayChannel ReplayTruck::* channel, int truck, float time) const {
    return HasTruck(truck) ? (trucks[truck].*channel).At(*this, time) : 0;
}

float ReplayRecording::DamageAt(int truck, float time) const {
    return float(ChannelAt(&ReplayTruck::damage, truck, time)) / ReplayTruck::DamageScale;
}

float ReplayRecording::SpeedAt(int truck, float time) const {
    int sample;
    float fraction;
    if (!HasTruck(truck) || !trucks[truck].Index(*this, time, sample, fraction)) return 0;
    const std::vector<float>& speeds = trucks[truck].speed;
    return Lerp(speeds[sample], speeds[std::min(sample + 1, int(speeds.size()) - 1)], fraction);
}

}  // namespace game
