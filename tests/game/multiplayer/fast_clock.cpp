#include "tests/game/multiplayer/fast_clock.h"

#include <fmt/format.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <ctime>

namespace game::FastClock {

static int64_t start = 0;  // nanoseconds since 1970
static int64_t speed = 1;
static std::atomic<int64_t> stoppedAt = 0;  // 0: it runs

static int64_t Fast(int64_t time) { return start + (time - start) * speed; }

void Begin(int faster) {
    speed = 1, stoppedAt = 0;
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    constexpr int64_t kMillisecond = 1'000'000;
    start = now.tv_sec * 1000 * kMillisecond + now.tv_nsec / kMillisecond * kMillisecond;
    speed = faster;
    setenv("FAST_CLOCK", fmt::format("{} {}", start / kMillisecond, speed).c_str(), 1);
}

void Stop() {
    constexpr int64_t kNewYear2030 = 1'893'456'000;  // the same for each run
    stoppedAt = kNewYear2030 * 1'000'000'000;
}
void Pass(double seconds) { stoppedAt += int64_t(seconds * 1e9); }

}  // namespace game::FastClock

// Stands in for the C library's own, which everything asks in the end.
extern "C" int clock_gettime(clockid_t clock, timespec* now) noexcept {
    const int result = int(syscall(SYS_clock_gettime, clock, now));
    const int64_t stopped = game::FastClock::stoppedAt;
    if (clock != CLOCK_REALTIME || (game::FastClock::speed == 1 && !stopped)) return result;
    constexpr int64_t kSecond = 1'000'000'000;
    const int64_t fast = stopped ? stopped : game::FastClock::Fast(now->tv_sec * kSecond + now->tv_nsec);
    *now = {fast / kSecond, fast % kSecond};
    return result;
}
