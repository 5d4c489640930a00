#pragma once

#include <optional>

#include "game/driving/failures/chassis/suspension_collapse_visual.h"
#include "game/driving/failures/failure_module.h"

namespace game {

// Overload and heavy hits ruin the spring of a corner: it sags, then it collapses, and last its pins shear off. With those of
// both corners the axle may go. Points: the corners. For 45 s after the start or a repair, it can only sag.
class SuspensionFailure final : public FailureModule {
public:
    SuspensionFailure() : FailureModule(TruckFailureId::Suspension) {}

    bool HeavyStagesLocked() const;
    static Wheel* GetWheel(const TruckRoot&, int corner);
    static engine::Transform* GetShock(const TruckRoot&, int corner);

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;

private:
    enum Stage { Sagged, Collapsed, Sheared };
    struct SpringBackup {
        float suspensionRate, bumpRate, reboundRate, bumpStop, bounceScale;
    };
    struct Corner {
        float stress = 0;
        Jitter target;
        bool pinRaised = false;
        std::optional<SpringBackup> spring;
        Owned<engine::SceneObject> visual;
    };

    engine::Subscription Watch() override;
    void Mend() override;

    void OnSuspensionLoad(const TruckSuspensionLoad&);
    float EscalateTarget(int corner);
    bool RollImpact(int corner, float power, float threshold);
    void RaiseStage(int corner, int stage);
    void TryAxleOffCascade(int axle);
    void SoftenSpring(int corner, int stage);
    void ApplyAxleSag();
    float CornerCollapse(int corner) const;

    std::array<Corner, kCorners> corners_;
    double heavyUnlockTime_ = 0;
};

}  // namespace game
