#include "engine/physics/body.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {

TEST_F(TruckTest, SendsAStackOfTyresFlyingAndDrivesOn) {
    TruckRoot& truck = NewTruck();
    Transform& stack = Instantiate(*Assets::Load<SceneObject>("Assets/Scenes/Levels/Props/tyres")).GetTransform();
    stack.SetPosition({0.5f, 0, 15});
    Run(1);
    EXPECT_GT(stack.Up().y, 0.99f);

    truck.inputController->throttle = 0.7f;
    Run(3.5);
    EXPECT_GT(stack.Position().z, 18);
    EXPECT_GT(truck.veloKmh, 40);
    EXPECT_GT(truck.GetTransform().Up().y, 0.9f);
}

}  // namespace game
