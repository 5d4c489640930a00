#include "game/qa/profiler/method_profiler.h"
#include "tests/speed/field.h"
#include "tests/speed/measure.h"

namespace game::speed {

// In turns, since the race itself is never twice the same.
void Watch() {
    const Game game(false);
    const Field field("level_01", 8);
    constexpr double kTurn = 5;
    double alone = 0, watched = 0;
    for (int turn = 0; turn < 8; turn++) {
        alone += field.Race(kTurn);
        SnagwireMethodProfiler::SetCollecting(true);
        watched += field.Race(kTurn);
        SnagwireMethodProfiler::SetCollecting(false);
    }
    Say("the same race, each method watched: more work", (watched / alone - 1) * 100, 3, "%");
}

}  // namespace game::speed
