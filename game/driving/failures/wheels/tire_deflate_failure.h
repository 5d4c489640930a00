#pragma once

#include <optional>

#include "game/driving/failures/failure_module.h"
#include "game/driving/failures/wheels/flat_tyre.h"
#include "game/driving/failures/wheels/tyre_model.h"

namespace game {

// Hits, wear, and being squashed for too long let the air out of a tyre. Stage 0: it leaks; 1: it bursts and is flat.
// Points: the corners.
class TireDeflateFailure final : public FailureModule {
public:
    TireDeflateFailure() : FailureModule(TruckFailureId::TireDeflate) {}

    static float Difference(int stage) { return stage < 1 ? 0.05f : 0.25f; }  // the share of air that is lost

    void OnImpact(const TruckImpact&) override;
    void ApplyFailure(int param) override;
    void ClearWheel(int corner) override;
    void Prewarm() override;

private:
    struct Strain {
        float overDwell = 0, lastDamage = 0;  // seconds that the tyre was squashed; the wheel's damage at the last sample
        Jitter jitter;
    };
    struct Deflated {
        float radius, rollFriction;  // the wheel's values before it went flat
        std::optional<TyreDress> dress = {};
        Owned<engine::SceneObject> carcass = {};
        Owned<TireDeflateWobble> wobble = {};
        Owned<FlatTyreBounce> bounce = {};
    };

    struct Carcass {  // the rubber of a tyre without its rim
        engine::Ref<engine::Mesh> tyre;
        Owned<engine::Mesh> tread;
        MagicaTyreCarcass::Pattern pattern;
    };

    engine::Subscription Watch() override;
    void Mend() override;
    void OnWheelSample(const Wheel&);
    void RaiseStage(int corner, int stage);
    bool SwapToClothCarcass(Deflated&, Wheel&);
    const Carcass& CarcassOf(const TyreModel&);
    void ShowWithoutCloth(Deflated&, Wheel&, int stage, float floor) const;

    std::array<Strain, kCorners> strain_;
    std::array<std::optional<Deflated>, kCorners> deflated_;
    // A carcass for each kind of tyre that the truck has had, since front and rear tyres are often the same.
    std::vector<Carcass> carcasses_;
};

}  // namespace game
