#include "engine/physics/body.h"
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

TEST_F(TruckTest, ARumblerUpsideDownIsPutOnItsWheelsThoughItsBodyTouchesNothing) {
    TruckRoot &truck = NewTruck(), &rival = NewTruck({10, 0, 60});
    truck.AddController(std::make_shared<InputAIRumble>(std::vector<Ref<TruckRoot>>{&rival}, nullptr));
    truck.MoveTo({0, 4, 0}, Quat::Euler({0, 0, 180}));
    for (Body* body : {truck.chassis.Get(), truck.front.Get(), truck.back.Get()}) body->SetKinematic(true);
    Run(4);
    EXPECT_LT(truck.GetTransform().Up().y, -0.9f);
    Run(2);
    EXPECT_GT(truck.GetTransform().Up().y, 0.9f);
}

}  // namespace game
