#pragma once

#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/undo.h"

namespace game {

// The limiter, running on its side or without oil, and hard hits wear the engine's health down; at ease it comes back, but
// what has failed stays so. Stage 0: it steams and smokes; 1: it smoulders, and blows its scoop off; 2: it burns, and has
// no power. One point.
class EngineFailure final : public FailureModule {
public:
    EngineFailure() : FailureModule(TruckFailureId::Engine) {}

    static float Load(float rpmNorm, float torque) { return engine::Clamp01(std::max(std::abs(torque) / 180, rpmNorm)); }
    int StageForHeat(float health) const;  // -1: none

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;
    void Prewarm() override;

private:
    struct Shown {
        Owned<engine::SceneObject> radiatorSteam, fire, scoopClone;
        Undo scoopHidden;
        bool blazes = false, blowerBlown = false;
    };

    engine::Subscription Watch() override;
    void Mend() override;

    void OnDriveSampled(float rpmNorm, float torque);
    float HeatLoad(float rpmNorm, float torque) const;  // health that the engine loses in a second
    void ChangeHealth(float by);

    void SetExhaustSmoke(float severity) const;
    void EnsureRadiatorSteam(int stage);
    void FireBlowerBoom(engine::Transform& mount);
    engine::Transform* FindMount() const;
    engine::Transform* FindScoop(const engine::Transform& mount) const;

    float maxHeat_ = 800, redlineSeconds_ = 0;
    Shown shown_;
};

}  // namespace game
