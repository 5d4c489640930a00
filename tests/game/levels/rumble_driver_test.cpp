#include "game/driving/input/ai_input.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {

TEST_F(TruckTest, ARumblerChasesThenRamsAndStopsWithoutRivals) {
    TruckRoot &truck = NewTruck(), &rival = NewTruck({10, 0, 60});
    const auto driver = std::make_shared<InputAIRumble>(std::vector<Ref<TruckRoot>>{&rival}, nullptr);
    truck.AddController(driver);
    const InputAIRumble& rumbler = *driver;
    Run(1.5);
    EXPECT_EQ(rumbler.currentState, InputAIRumble::AIState::ChasingTarget);
    while (rumbler.currentState != InputAIRumble::AIState::RammingTarget && Time::Now() < 20) Frame();
    EXPECT_LT(Distance(truck.GetTransform().Position(), rival.GetTransform().Position()), 20.5f);
    Destroy(&rival.GetObject());
    Run(0.3);
    EXPECT_EQ(rumbler.braking, 1);
}

}  // namespace game
