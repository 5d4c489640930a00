#pragma once

#include "engine/scene/behaviour.h"
#include "game/run/scripts/match_host.h"

namespace engine {
class Body;
}
namespace game {
class TruckRoot;

// What scripts call is in the registry only. The Local ones are for hosts, on the machine that simulates the truck; they
// ignore numbers that are not finite.
struct Trucks {
    static constexpr float WreckedDamage = 0.35f;

    static TruckRoot* Car(const engine::SceneObject*);  // at or above it
    static Truck Player();
    static bool IsPlayer(Truck);
    static engine::Vec3 Position(Truck);

    static float LocalHealth(Truck);  // 1 to 0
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
    static void LateTick();  // each frame: what was tapped in this one is told in the next
    static void LocalSet(Truck, DriveAxis, std::optional<float>);
    static void ResetAll();
    static DriveControl LocalTaps();  // of the last frame, on this screen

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
