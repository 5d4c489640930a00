#pragma once

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace game {

class TruckRoot;

// Holds a truck still, to be dented, shot at and broken by hand.
class DamageTester final : public engine::Behaviour {
public:
    int truckId = 0;  // in the catalogue; below 1: the player's
    engine::Vec3 truckSpawn{0, 1.2f, 0};
    bool freezeTruck = true;
    float impactSpeed = 55, projectileMass = 40, projectileScale = 0.4f, projectileLife = 6;
    engine::Ref<engine::SceneObject> projectile;  // a ball of one metre

    void OnStart() override;
    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnGui() override;

    static void Describe(engine::Type<DamageTester>&);

private:
    enum class ClickAction { Projectile, Dent, Scrape, Smash };

    engine::Task<> LoadTruck();
    void SetupTruck(TruckRoot&);
    void ResetTruck();
    void SetFrozen(bool);
    void SetDriving(bool);
    void Repair();
    void ApplyPreset(int);
    void ApplyClick();
    void Fire(bool glancing);

    void DrawActions();
    void DrawWheelsAndFailures();
    void DrawSoftContacts();

    engine::Ref<TruckRoot> truck_;
    ClickAction action_ = ClickAction::Projectile;
    int preset_ = 1, wheelIndex_ = 0;
    float dentPower_ = 0.4f, scrapeSpeed_ = 8;
    float orbitYaw_ = 0, orbitPitch_ = 15, orbitDist_ = 7;
    bool driving_ = false;
};

}  // namespace game
