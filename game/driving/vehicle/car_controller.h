#pragma once

#include <typeinfo>

#include "game/driving/vehicle/spin_states.h"
#include "game/driving/vehicle/truck_root.h"

namespace game {

// Drives a truck: from the pedals to wheels and drivetrain, step by step. Others see its base, and need this header only
// to change how a truck drives.
class CarController final : public TruckRoot {
public:
    void Initialise(bool player, const LevelAsset*, float powerMultiplier, bool onHardMode) override;
    void DeInitialise(bool saveDamage) override;
    void SaveDamage() override;

    void OnAwake() override;
    void OnPhysics() override;
    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<CarController>&);

private:
    // Setting up and ending
    void RegisterParts();
    void KeepExhaustState() const;
    void CarryExhaustOver();

    // Each physics step
    void ReadPedals();
    void ChooseDirection();
    void SmoothSteering();
    void TurnWheels();
    float Lock() const;
    void FindAxles();
    void EaseCentreOfMass();

    // Each frame, or some times a second
    void ReadSpeeds();
    void AssistWheelie();
    void FindGroundNormal();
    void UpdateAI();
    void UpdateTrickMachine();
    void FastUpdateTrickMachine();

    SpinStates spins_{*this};
    float maxSteer_ = 1;
    double nextGroundNormalUpdate_ = 0;
    const std::type_info* initializedForGameModeType_ = nullptr;
};

}  // namespace game
