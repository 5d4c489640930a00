#include "game/framework/util/chance.h"

#include "engine/render/frame.h"

namespace game {

std::mt19937 NewChance() {
    static unsigned draws = 0;
    return std::mt19937(engine::Unwatched::on ? ++draws : std::random_device()());
}

}  // namespace game
