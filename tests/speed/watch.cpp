#include "game/qa/profiler/method_profiler.h"
#include "tests/speed/field.h"
#include "tests/speed/measure.h"

namespace game::speed {

// Runs the race alternately with and without the method profiler, in short pieces, since the race is never the same twice.
// The median ignores moments in which other programs were busy.
void Watch() {
    const Game game(false);
    const Field field("level_01", 8);
    constexpr double kTurn = 1;
    const double more = Median(61, [&] {
        const double before = field.Race(kTurn);
        SnagwireMethodProfiler::SetCollecting(true);
        const double watched = field.Race(kTurn);
        SnagwireMethodProfiler::SetCollecting(false);
        return watched / ((before + field.Race(kTurn)) / 2) - 1;
    });
    Say("the same race, each method watched: more work", more * 100, 3, "%");
}

}  // namespace game::speed
