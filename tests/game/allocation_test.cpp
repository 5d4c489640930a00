#include "engine/core/time.h"
#include "tests/allocations.h"
#include "tests/game/driving/truck_fixture.h"

#ifdef COUNTS_ALLOCATIONS
namespace game {

TEST_F(TruckTest, DrivingAllocatesNothing) {
    CarController& truck = NewTruck();
    truck.inputController->throttle = 0.7f;
    truck.inputController->steering = 0.4f;
    Run(10);  // until lists have grown
    const int before = allocations;
    for (int step = 0; step < 250; step++) engine::Loop::Step(engine::Time::FixedStep());
    EXPECT_EQ(allocations - before, 0);
}

}  // namespace game
#endif
