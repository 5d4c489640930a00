#pragma once

#include "engine/scene/behaviour.h"
#include "game/driving/failures/effects/plume.h"

namespace game {

class TruckRoot;
class Drivetrain;
class Wheel;

float RevShare(const Drivetrain&);  // 0 to 1

enum class MechanicalSmokeMode { Differential, Brake };

// The smoke of a hot brake, as long as it brakes; or that of a blown differential, with sparks, as long as it is driven.
class MechanicalSmokeFx final : public engine::Behaviour {
public:
    void Init(MechanicalSmokeMode, TruckRoot&, Wheel*, int severity);
    void SetSeverity(int severity) { severity_ = std::max(severity_, severity); }
    void Burst(int count) const;

    void OnUpdate() override;

    static void Describe(engine::Type<MechanicalSmokeFx>&);

private:
    float Braking() const;  // how hard the wheel brakes, 0 to 1
    float Load() const;
    void ThrowSparks(float load);

    Plume smoke_;
    MechanicalSmokeMode mode_ = MechanicalSmokeMode::Differential;
    engine::Ref<TruckRoot> car_;
    engine::Ref<Wheel> wheel_;
    int severity_ = 0;
    float sparkCooldown_ = 0;
};

// White steam from the radiator of a hot engine: the more, the faster it runs.
class RadiatorSteamFx final : public engine::Behaviour {
public:
    void Init(Drivetrain*, int severity);
    void SetSeverity(int severity) { severity_ = std::max(severity_, severity); }

    void OnUpdate() override;

    static void Describe(engine::Type<RadiatorSteamFx>&);

private:
    Plume steam_;
    engine::Ref<Drivetrain> drive_;
    int severity_ = 0;
};

}  // namespace game
