#pragma once

// Lets days pass in seconds, here and in the backends that are started later with tests/server/backend/fast_clock.js. The
// seconds of frames stay as they are.
namespace game::FastClock {

void Begin(int speed);
void Stop();                // from here on, time only passes when the test says so
void Pass(double seconds);  // of a stopped clock

}  // namespace game::FastClock
