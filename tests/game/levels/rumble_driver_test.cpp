#include <fmt/format.h>

#include "game/driving/input/ai_input.h"
#include "game/levels/gamemodes/rumble_data.h"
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

TEST_F(TruckTest, RumblersSpendTheirTimeRamming) {
    auto& zone = SceneObject::Create("Zone").Add<RumbleZoneData>();
    std::vector<Ref<TruckRoot>> trucks;
    for (int i = 0; i < 4; i++) {
        const Quat turn = Quat::Euler({0, 90.f * float(i), 0});
        trucks.push_back(&NewTruck(turn * Vec3{0, 0, -25}));
        trucks.back()->MoveToGround(turn * Vec3{0, 1, -25}, turn);
    }
    std::vector<std::shared_ptr<InputAIRumble>> drivers;
    for (std::size_t own = 0; own < trucks.size(); own++) {
        auto others = trucks;
        std::erase(others, trucks[own]);
        trucks[own]->AddController(drivers.emplace_back(std::make_shared<InputAIRumble>(std::move(others), &zone)));
        drivers.back()->Initialise(*trucks[own]);
    }
    constexpr int kSeconds = 45;
    int ramming = 0, away = 0;
    float furthest = 0;
    for (int tenth = 0; tenth < 10 * kSeconds; tenth++) {
        Run(0.1);
        for (std::size_t i = 0; i < trucks.size(); i++) {
            ramming += drivers[i]->currentState == InputAIRumble::AIState::RammingTarget;
            away += drivers[i]->currentState == InputAIRumble::AIState::ReturningToZone;
            furthest = std::max(furthest, Length(trucks[i]->GetTransform().Position()));
        }
    }
    const float all = 40.f * kSeconds;
    fmt::print("ramming {:.0f} %, on the way back {:.0f} %, furthest {:.0f} m\n", 100 * float(ramming) / all,
               100 * float(away) / all, furthest);
    EXPECT_GT(float(ramming) / all, 0.33f);
    EXPECT_LT(furthest, 90);
}

}  // namespace game
