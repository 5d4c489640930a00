#include <benchmark/benchmark.h>

#include "engine/core/time.h"
#include "tests/game/driving/truck_fixture.h"

namespace game {

class TruckBench : public TruckTest {
public:
    void TestBody() override {}
    explicit TruckBench(int count) {
        for (int i = 0; i < count; i++) {
            TruckRoot& truck = NewTruck({float(12 * i), 0, 0});
            truck.inputController->throttle = 0.4f;
            truck.inputController->steering = 0.3f;
        }
        Run(2);
    }
    static void Step() { engine::Loop::Step(engine::Time::FixedStep()); }
};

// One frame with one physics step and all of the game's code.
static void BM_Trucks(benchmark::State& state) {
    TruckBench trucks(int(state.range(0)));
    for (auto _ : state) trucks.Step();
}
BENCHMARK(BM_Trucks)->Arg(0)->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond);

}  // namespace game
