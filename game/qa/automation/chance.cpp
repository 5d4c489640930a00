#include "game/qa/automation/chance.h"

#include <fmt/format.h>

#include <random>

#include "engine/core/log.h"

using namespace engine;

namespace game {

Random& Chance() {
    static Random dice(int(std::random_device()() % 1'000'000));
    return dice;
}

void SetRandomSeed(int seed) {
    Log::Info(fmt::format("[UIAutomation] RandomSeed set to {}", seed));
    Chance().Seed(seed);
}

}  // namespace game
