#pragma once

#include <optional>

#include "game/driving/failures/chassis/damaged_rod.h"
#include "game/driving/failures/failure_module.h"

namespace game {

// The twelve rods that hold the axles, three at each corner. Stage 0: one is bent, and binds; 1: it snaps, and the axle
// sags; 2: its pieces fall; 3: the corner's wheel flaps until it tears off. Points: the rods.
class LinkRodFailure final : public FailureModule {
public:
    static constexpr int kRods = 12;
    static constexpr std::array<int, 3> RodsOf(int corner) {
        return {corner, 4 + 2 * corner, 5 + 2 * corner};
    }  // the corner's main rod, then its two arms
    static constexpr int CornerOfRod(int rod) { return rod < 4 ? rod : (rod - 4) / 2; }

    LinkRodFailure() : FailureModule(TruckFailureId::LinkRod) {}

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;

private:
    struct Strength {
        float bend, snap;
    };
    struct Corner {
        float wear = 0;
        int wornRod = -1;  // the one that the suspension's work wears out
        Owned<LinkRodBindJudder> judder;
        Owned<LinkRodWheelFlail> flail;
        Undo tornOff;
    };

    engine::Subscription Watch() override;
    void Mend() override;

    void OnSuspensionLoad(const TruckSuspensionLoad&);
    void StressCorner(int corner, float stress);
    void RaiseRod(int rod, float stress, Strength);
    void TryBlowout(float power);
    Strength MainRodStrength() const { return Tuned<Strength>({1.2f, 2}, {0.7f, 1.3f}); }

    void RecomputeSag();
    void RecomputeJudder(int corner);
    void FlapWheelOff(int corner);

    std::array<std::optional<DamagedRod>, kRods> rods_;  // none: the rod is undamaged, or this truck has no such rod
    std::array<Jitter, kRods> rodJitter_;                // outlasts a repair
    std::array<Corner, kCorners> corners_;
};

}  // namespace game
