#pragma once

#include <array>

#include "engine/physics/body.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/editor/play_mode.h"
#include "tests/game/driving/truck_fixture.h"

namespace game {

// The editor's props, and trucks to drive into them.
class PropsTest : public TruckTest {
protected:
    static engine::SceneObject& Put(const std::string& prop, engine::Vec3 at = {}, float heading = 0) {
        const auto* original = engine::Assets::Load<engine::SceneObject>("Props/" + prop);
        if (!original) throw engine::ArgumentError("There is no prop " + prop);
        return engine::Instantiate(*original, at, engine::Quat::Euler({0, heading, 0}));
    }
    template <class T> static T& Put(const std::string& prop, engine::Vec3 at = {}) {
        return *Put(prop, at).Get<T>(engine::Where::Below);
    }

    static TruckRoot& NewTruck(engine::Vec3 at = {}) {  // as in a run, where the truck knows which wheels touch the ground
        TruckRoot& truck = TruckTest::NewTruck(at);
        truck.trickController->Enable();
        return truck;
    }

    static void BeginRun() {  // until a run begins, loose props don't move
        Frame(), Frame();
        DynamicPropResetter::InvokeResetAll(true);
        Run(0.1);
    }
    static void EndRun() {
        RuntimeEditorPlayMode::OnStateChanged.Raise(false);
        Frame();
    }

    // Drops the truck from a height of 5 m. Returns its acceleration in m/s².
    static float Fall(TruckRoot& truck) {
        const std::array bodies{truck.chassis, truck.front, truck.back};
        const auto sinking = [&] {
            float momentum = 0, mass = 0;
            for (const auto& body : bodies) momentum -= body->Mass() * body->Velocity().y, mass += body->Mass();
            return momentum / mass;
        };
        const engine::Vec3 at = truck.GetTransform().Position();
        truck.MoveTo({at.x, 5, at.z}, {});
        for (const auto& body : bodies) body->SetVelocity({}), body->SetSpin({});
        Run(0.1);
        const float before = sinking();
        Run(0.2);
        return (sinking() - before) / 0.2f;
    }

    // Drives straight ahead with full throttle until the truck has come so far north. False: it took too long.
    template <class F = void (*)()>
    static bool DriveTo(TruckRoot& truck, float north, double seconds = 10, F eachFrame = [] {}) {
        truck.inputController->throttle = 1;
        for (int frame = 0; frame < seconds * 60 && truck.GetTransform().Position().z < north; frame++) Frame(), eachFrame();
        return truck.GetTransform().Position().z >= north;
    }
};

}  // namespace game
