#pragma once

#include <optional>

#include "game/driving/damage/tearing/damage_piece.h"
#include "game/driving/damage/tearing/panel_swing.h"
#include "game/driving/damage/tearing/placed_motion.h"

namespace game {

// A piece of bodywork that still hangs by one edge. It bends at the seam, and a long one also in its middle. It wears out
// with every blow and every full swing, and breaks away in the end.
class PanelHinge final : public HangingPiece {
public:
    using Vec3 = engine::Vec3;

    struct Seam {  // in the coordinates of the panel
        Vec3 point, axis;
        Vec3 bulk;  // from the seam into the panel. It opens towards axis × bulk
    };
    void Init(const Seam&, int hitsToBreak);
    const Seam& InitSeam() const { return seam_; }

    void Hit(float impulse) override;
    void UpdateSeam(Vec3 worldSeam);  // call it when the body was dented at the seam
    void OnRespawn(Vec3, Vec3, engine::Quat) override;

    void OnPhysics() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<PanelHinge>&);

private:
    void BuildSkin(float fold, bool chain);
    void FollowPlacedTruck();
    void Show(float share);  // 0: as before the last step; 1: as after it
    void Wear(float amount);
    float Worn() const;  // 0 to 1
    void ComeLoose() override;

    Seam seam_;
    Vec3 bendDir_;
    PanelSwing swing_;
    std::array<engine::Ref<engine::Transform>, 2> bones_;  // below the panel, one for each leaf
    std::array<float, 2> formerAngles_{};                  // of the leaves before the last step
    std::optional<Vec3> seamVelocity_;                     // in the last step
    std::optional<PlacedMotion> placed_;                   // of a truck that physics doesn't move
    float strength_ = 0, initialStrength_ = 0;
    float baseSpring_ = 0, baseDamper_ = 1, baseLimitMax_ = 70, kickScale_ = 1;
    bool flapExtended_ = false;
};

}  // namespace game
