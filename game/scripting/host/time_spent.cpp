#include "game/scripting/host/time_spent.h"

namespace game {

void TimeSpent::Add(double now, Duration spent) {
    inFrame_ = InFrame(now) + spent;
    frame_ = now;
    const auto number = int64_t(now);
    Second& second = seconds_[std::size_t(number % kSeconds)];
    if (second.number != number) second = {number};
    second.spent += spent;
}

TimeSpent::Duration TimeSpent::Lately(double now) const {
    Duration sum{};
    for (const Second& second : seconds_)
        if (second.number >= 0 && second.number > int64_t(now) - kSeconds) sum += second.spent;
    return sum;
}

}  // namespace game
