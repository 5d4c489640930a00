#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/types/type.h"

namespace game {

enum class SimpleExploreStopCondition { Time, ActionCount, DeadEnd };
void Describe(engine::Type<SimpleExploreStopCondition>&);

// What an exploration has done, for the script that asked for it.
struct SimpleExploreResult : std::enable_shared_from_this<SimpleExploreResult> {
    static void Describe(engine::Type<SimpleExploreResult>&);

    int actionsPerformed = 0;
    float timeElapsed = 0;  // seconds
    std::vector<std::string> clickedElements;
    SimpleExploreStopCondition stopReason = SimpleExploreStopCondition::Time;
};

}  // namespace game
