#include "engine/core/time.h"
#include "game/replay/recorder/replay_recorder.h"
#include "tests/allocations.h"
#include "tests/game/driving/truck_fixture.h"

#ifdef COUNTS_ALLOCATIONS
namespace game {

TEST_F(TruckTest, DrivingAllocatesNothing) {
    TruckRoot& truck = NewTruck();
    truck.inputController->throttle = 0.7f;
    truck.inputController->steering = 0.4f;
    Run(10);  // until all lists have reached their final size
    const auto inAStretch = [] {
        const int before = allocations;
        for (int step = 0; step < 250; step++) engine::Loop::Step(engine::Time::FixedStep());
        return allocations - before;
    };
    // Other threads are counted too, so one of the two measurements may include other work. Allocations of driving itself
    // appear in both.
    const int first = inAStretch(), second = inAStretch();
    EXPECT_TRUE(first == 0 || second == 0) << first << " and " << second;
}

TEST_F(TruckTest, RecordingARunAllocatesNothing) {
    TruckRoot* const truck = &NewTruck();
    truck->inputController->throttle = 0.7f;
    truck->inputController->steering = 0.4f;
    Run(10);
    ReplayRecorder recorder(std::span(&truck, 1), truck, {}, false);
    int inSamples = 0;
    for (int step = 0; step < 1500; step++) {
        engine::Loop::Step(engine::Time::FixedStep());
        const int before = allocations;
        recorder.Sample();
        inSamples += allocations - before;
    }
    EXPECT_NEAR(recorder.recording->tickTimes.size(), 750, 1);
    EXPECT_EQ(inSamples, 0);
}

}  // namespace game
#endif
