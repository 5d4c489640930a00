#pragma once

#include <cstdint>

#include "engine/core/task.h"

namespace game {
class LevelGroup;

// A league's prize is claimed under an id that stays in the save store until the cash is there, too. So the server knows a
// claim whose answer was lost, and pays it once.
struct PrizeClaim {
    enum class End { Paid, Refused, Waits, NoAnswer } end = End::NoAnswer;
    int rank = 0;  // the place that was paid for

    // rotationStartMs is 0 if it isn't known
    static engine::Task<PrizeClaim> Make(const LevelGroup& completed, int64_t rotationStartMs);

    // Claims of this player that wait for another day, or never had an answer, since the line broke or the game was closed.
    // The player reads of each.
    static bool AnyOpen();
    static engine::Task<> FinishOpen();
};

}  // namespace game
