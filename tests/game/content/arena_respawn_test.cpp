#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/data/records/database_assets.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/levels/objects/level.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class ArenaRespawnTest : public EngineTest {
protected:
    ArenaRespawnTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
};

// When a truck tumbles over a hill and is put back on its wheels, none of them may be inside the hill.
TEST_F(ArenaRespawnTest, NoWheelStaysInAHill) {
    constexpr int kStockTruck = 1002;
    const LevelAsset& level = DatabaseAssets::LevelByIndex(0);
    const Task<Scene> load = Generator::Levels::Create(level.prefab, "GameModeFreestyle");
    while (!load.Done()) Frame();
    Level::In(Scenes::Find(level.prefab))->Initialise(EventInfoType::Freestyle, false, true);
    TruckRoot& truck = Generator::Trucks::Create("truck", *DatabaseAssets::TryGetTruck(kStockTruck), {0, 5, 0}, {});
    truck.Initialise(true);
    const auto surface = [&](Vec3 place) {
        const Ray down{place + 8 * Vec3::Up(), -Vec3::Up()};
        return Physics::Raycast(down, 60, {.layers = Layers::Mask({"Ground"}), .except = &truck.GetObject()})->point.y;
    };
    for (const Vec2 hill : {Vec2{-24, 45}, {-18, 21}, {-12, 45}, {6, 45}, {12, 45}, {36, -3}, {60, 33}}) {
        truck.MoveTo({hill.x, surface({hill.x, 5, hill.y}) + 3, hill.y}, Quat::Euler({40, 100, 30}));
        Run(0.1);
        truck.Respawn(true);
        Run(1);
        for (const auto& wheel : truck.allWheels) {
            const Vec3 hub = wheel->ModelTransform()->Position();
            EXPECT_LT(surface(hub), hub.y) << hill.x << " " << hill.y;
        }
    }
}

}  // namespace game
