#pragma once

#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "tests/game/driving/truck_fixture.h"

namespace game {

using namespace engine;

// A truck with a body, standing at the origin.
class DamageTest : public TruckTest {
protected:
    TruckRoot& truck_ = NewTruckWithBody();
    DamageController& damage_ = *truck_.damageController;
    DamageTarget& shell_ = *damage_.Targets()[0];

    static TruckRoot& NewTruckWithBody() {
        TruckRoot& truck = Instantiate(*Assets::Load<TruckRoot>("Chassis/chassis_Gravelmaw"));
        Instantiate(*Assets::Load<SceneObject>("Body/truck_Gravelmaw"), &truck.GetTransform());
        truck.AddController(std::make_shared<Driver>());
        truck.Initialise(true);
        truck.MoveToGround({0, 1, 0}, {});
        truck.SettleOnSprings();
        return truck;
    }

    void DriveIntoWall(float speed) {
        SceneObject& wall = SceneObject::Create("Wall");
        wall.SetLayer(engine::Layers::Index("Wall"));
        wall.GetTransform().SetPosition({0, 2, 6});
        wall.Add<BoxCollider>().SetSize({12, 6, 1});
        Run(0.5);
        for (Body* body : {truck_.chassis.Get(), truck_.front.Get(), truck_.back.Get()})
            body->AddForce({0, 0, speed}, Push::Velocity);
        for (const Ref<Wheel>& wheel : truck_.allWheels) wheel->angularVelocity = speed / wheel->radius;
        Run(1.5);
        Destroy(&wall);
    }

    static DamageTarget::Hit Blow(Vec3 at, Vec3 towards, float power = 1.2f) {
        return {.position = at, .direction = towards, .normal = towards, .velocity = {}, .power = power};
    }
    std::vector<DamageTarget*> Parts() const {
        std::vector<DamageTarget*> parts;
        for (const auto& part : damage_.Targets()) parts.push_back(part.Get());
        return parts;
    }
    const std::vector<Vec3>& Shown(const DamageTarget& part) { return part.Get<MeshFilter>()->SharedMesh()->Data().points; }
};

}  // namespace game
