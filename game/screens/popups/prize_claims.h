#pragma once

#include <cstdint>

#include "engine/core/task.h"

namespace game {
class LevelGroup;

// A league's prize is claimed by an id that lies in the save store until the cash does. So the server knows a claim whose answer
// was lost, and pays it once.
struct PrizeClaim {
    enum class End { Paid, Refused, Waits, NoAnswer } end = End::NoAnswer;
    int rank = 0;  // the place that was paid for

    static engine::Task<PrizeClaim> Make(const LevelGroup& completed, int64_t rotationStartMs);  // 0: not known

    // Claims of this player that wait for another day, or never had an answer, since the line broke or the game was closed.
    // The player reads of each.
    static bool AnyOpen();
    static engine::Task<> FinishOpen();
};

}  // namespace game
