#pragma once

#include "engine/scene/behaviour.h"
#include "game/run/scripts/match_host.h"

namespace engine {
class Body;
}
namespace game {
class TruckRoot;

// Functions for scripts are only declared in the registry. The Local functions are for hosts, on the machine that simulates
// the truck. They ignore numbers that aren't finite.
struct Trucks {
    static constexpr float WreckedDamage = 0.35f;

    static TruckRoot* Car(const engine::SceneObject*);  // the truck of this object or of one above it; nullptr: none
    static Truck Player();
    static bool IsPlayer(Truck);
    static engine::Vec3 Position(Truck);

    static float LocalHealth(Truck);  // from 1 for an undamaged truck to 0
    static bool LocalIsWrecked(Truck);
    static void LocalRepair(Truck);
    static void LocalBoost(Truck, float metresPerSecond);
    static void LocalTeleport(Truck, engine::Vec3);
    static void LocalSetGravityScale(Truck, float);

    static void Describe(engine::Type<Trucks>&);
};

struct Tricks {
    static void Describe(engine::Type<Tricks>&);
};

// Pedals, wheel and taps on the game's controls in the hands of a script.
struct TruckInput {
    static void LateTick();  // call it each frame: scripts get this frame's taps in the next one
    static void LocalSet(Truck, DriveAxis, std::optional<float>);
    static void ResetAll();
    static DriveControl LocalTaps();  // the buttons that were pressed on this screen in the last frame

    static void Describe(engine::Type<TruckInput>&);
};

class ScriptGravityScale final : public engine::Behaviour {
public:
    float scale = 1;

    void OnEnable() override;
    void OnPhysics() override;

    static void Describe(engine::Type<ScriptGravityScale>&);

private:
    std::vector<engine::Ref<engine::Body>> bodies_;
};

}  // namespace game
