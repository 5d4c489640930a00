#pragma once

#include <array>
#include <chrono>
#include <cstdint>

namespace game {

// How long something has kept the game busy: in the present frame, and in the last seconds.
class TimeSpent {
public:
    using Duration = std::chrono::steady_clock::duration;
    static constexpr int kSeconds = 5;

    // `now` is the time at which the present frame began.
    void Add(double now, Duration);
    Duration InFrame(double now) const { return now == frame_ ? inFrame_ : Duration(); }
    Duration Lately(double now) const;

private:
    struct Second {
        int64_t number = -1;
        Duration spent{};
    };
    double frame_ = -1;
    Duration inFrame_{};
    std::array<Second, kSeconds> seconds_{};
};

}  // namespace game
