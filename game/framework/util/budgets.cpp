#include "game/framework/util/budgets.h"

#include <fmt/format.h>

namespace game {

void Budget::Check(std::size_t count) const {
    if (!Allows(count)) throw TooMuch(fmt::format("It has {} {}, of {} at most.", count, of, most));
}

}  // namespace game
