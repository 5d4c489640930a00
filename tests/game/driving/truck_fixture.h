#pragma once

#include "engine/assets/assets.h"
#include "engine/physics/collider.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "tests/engine_test.h"

namespace game {

// Trucks on endless flat ground, with the game's own chassis and its numbers for tricks.
class TruckTest : public engine::EngineTest {
protected:
    TruckTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        engine::SceneObject& ground = engine::SceneObject::Create("Ground");
        ground.SetLayer(engine::Layers::Index("Ground"));
        ground.GetTransform().SetPosition({0, -5, 0});
        ground.Add<engine::BoxCollider>().SetSize({4000, 10, 4000});
        engine::Assets::Instantiate<TrickSettings>("Configs/TrickSettings");
    }

    struct Driver : InputBase {
        Driver() { isBase = blocked = false; }
    };

    // On its wheels, at rest.
    static TruckRoot& NewTruck(engine::Vec3 at = {}) {
        TruckRoot& truck = engine::Instantiate(*engine::Assets::Load<TruckRoot>("Chassis/chassis_Gravelmaw"));
        truck.AddController(std::make_shared<Driver>());
        truck.Initialise(true);
        truck.MoveToGround(at + engine::Vec3{0, 1, 0}, {});
        truck.SettleOnSprings();
        return truck;
    }
};

}  // namespace game
