#pragma once

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace game {

class CarController;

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
    void SetupTruck(CarController&);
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

    engine::Ref<CarController> _truck;
    ClickAction _action = ClickAction::Projectile;
    int _preset = 1, _wheelIndex = 0;
    float _dentPower = 0.4f, _scrapeSpeed = 8;
    float _orbitYaw = 0, _orbitPitch = 15, _orbitDist = 7;
    bool _driving = false;
};

}  // namespace game
