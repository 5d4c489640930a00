#include "game/replay/recorder/clock_keys.h"

namespace game {

void ClockKeys::Record(ReplayRecording& recording, float reading) {
    const float before = std::exchange(lastReading, reading);
    const int tick = int(recording.tickTimes.size()) - 1;
    if (std::isnan(reading)) return;
    if (std::isnan(before) || recording.clockTicks.empty()) return recording.AddClockKey(tick, reading, 0, countdown);

    const float now = recording.tickTimes[tick];
    const float measured = (reading - before) / std::max(now - recording.tickTimes[tick - 1], 0.0001f);
    int rate = ReplayRecording::ClockRate(recording.clockModes.back());
    if (const int whole = engine::RoundToInt(measured);
        whole != rate && whole >= -1 && whole <= 1 && std::abs(measured - whole) < 0.5f)
        recording.AddClockKey(tick - 1, before, rate = whole, countdown);  // the clock changed its rate one tick ago

    const float predicted =
        recording.clockMillis.back() / 1000.f + (now - recording.tickTimes[recording.clockTicks.back()]) * rate;
    if (std::abs(reading - predicted) > ClockTolerance) recording.AddClockKey(tick, reading, rate, countdown);
}

}  // namespace game
