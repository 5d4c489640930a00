// Compares what a truck does with the points that it gets: it is thrown into the air, rolls over, and comes to rest by
// itself.
#include <fmt/format.h>

#include "engine/physics/body.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "tests/game/driving/handling/test_truck.h"

using namespace engine;

namespace game {

class CombosTest : public TruckTest {
protected:
    enum Below { kGround, kCars, kTruck };

    struct Outcome {
        float up = 0;    // 1: it stands on its wheels, -1: it lies on its roof
        int scored = 0;  // before any multiplier
        int lost = 0;    // lost combos, including those for things that it hit while it lay on its roof
        int total = 0, open = 0;
    };

    // Throws a truck that turns with so many degrees a second.
    static Outcome Throw(Vec3 turning, Below below) {
        TestTruck truck({40, 0, 0});
        std::optional<TestTruck> other;
        if (below == kTruck) other.emplace(Vec3());
        std::vector<SceneObject*> cars;
        for (const float z : {-2.5f, 0.f, 2.5f})
            if (below == kCars)
                cars.push_back(&Instantiate(*Assets::Load<SceneObject>("Assets/Scenes/Levels/Props/car_sedan"), {0, 0, z},
                                            Quat::Euler({0, 90, 0})));
        truck->MoveTo({0, 6, 0}, {});
        for (Body* body : {truck->chassis.Get(), truck->front.Get(), truck->back.Get()}) {
            body->SetVelocity({0, 3, below == kGround ? 10.f : 0});
            body->SetSpin(turning * kRadians);
        }
        TrickMachine& tricks = *truck->trickController;
        tricks.Enable();
        Outcome outcome;
        const Subscription watch[] = {
            tricks.onTricking.Add([&](TruckRoot&, Trick&, float points) { outcome.scored += int(points); }),
            tricks.onCancel.Add([&] { outcome.lost++; })};
        Run(20);
        outcome.up = truck->GetTransform().Up().y;
        outcome.total = tricks.total, outcome.open = tricks.score;
        for (SceneObject* car : cars) Destroy(car);
        return outcome;
    }
};

TEST_F(CombosTest, WhereATruckComesToRestDecides) {
    int stand = 0, lie = 0;
    for (const float roll : {0.f, 90.f, 180.f, 240.f, 300.f, 360.f})
        for (const Below below : {kGround, kCars, kTruck}) {
            const Outcome outcome = Throw({10, 0, roll}, below);
            SCOPED_TRACE(fmt::format("roll {} onto {}, up {:.2f}", roll, int(below), outcome.up));
            const bool stands = outcome.up > 0.5f;
            EXPECT_GT(outcome.scored, 500);
            EXPECT_EQ(outcome.lost > 0, !stands);
            EXPECT_EQ(outcome.total >= outcome.scored, stands);
            EXPECT_EQ(outcome.open, 0) << "nothing is left undecided";
            (stands ? stand : lie)++;
        }
    EXPECT_GE(stand, 3);
    EXPECT_GE(lie, 2);
}

// A wheel loses its spin at each bounce, and the engine gives it back in the air. If that turned the truck, no tumble would end.
TEST_F(CombosTest, TheThrottleTurnsATruckThatFliesAndNoneThatTumbles) {
    const auto nose = [](float footing) {
        TestTruck truck({});
        truck->cardynamics->footing = footing;
        truck->MoveTo({0, 40, 0}, Quat::Euler({-30, 0, 0}));
        truck.Launch({0, 0, 15});
        truck.keys.throttle = 1;
        Run(1.5);
        return -truck->GetTransform().DirectionToLocal(truck->chassis->Spin()).x / kRadians;
    };
    EXPECT_GT(nose(1), 60) << "degrees a second";
    EXPECT_LT(nose(0), 10);
}

}  // namespace game
