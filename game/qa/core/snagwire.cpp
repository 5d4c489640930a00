#include "game/qa/core/snagwire.h"

#include "engine/core/log.h"

using namespace engine;

namespace VYRGames::SnagwireSdk {

void GoalBuilder::IsTrue(bool actual, std::string_view whenMissed) const {
    if (!actual) Log::Warning("[Snagwire] " + Key + ": " + std::string(whenMissed));
}

void Snagwire::MemoryMark(std::string_view label) { Log::Info("[Snagwire] memory mark: " + std::string(label)); }

}  // namespace VYRGames::SnagwireSdk
