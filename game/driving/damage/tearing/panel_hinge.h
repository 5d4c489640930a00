#pragma once

#include "game/driving/damage/tearing/damage_piece.h"

namespace engine {
class HingeJoint;
}

namespace game {

// A piece of bodywork that still hangs by one edge. It bends at the seam, and a long one also in its middle. It wears out
// with every blow and every full swing, and breaks away in the end.
// Its bones are bodies of their own, outside the truck's hierarchy.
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
    void OnRespawn(Vec3 oldPivot, Vec3 newPivot, engine::Quat deltaRot) override;

    void OnPhysics() override;
    void OnLateUpdate() override { CatchUp(); }
    void OnDestroy() override;

    static void Describe(engine::Type<PanelHinge>&);

private:
    struct Bone {
        engine::Ref<engine::Body> body;
        engine::Ref<engine::HingeJoint> joint;
        float from = 0;  // metres from the seam
    };
    struct Section {
        const char* name;
        float from, to;  // metres from the seam
        float mass, maxSpin;
    };
    Bone MakeBone(const Section&, engine::Body& holder);
    void BuildSkin(float fold);
    void Kick(const Bone&, float spin) const;
    void Wear(float amount);
    float Worn() const;  // 0 to 1
    void CatchUp();
    void ComeLoose() override;
    void DestroyBones();

    Seam seam_;
    Vec3 bendDir_;
    Bone swing_, tip_;
    float strength_ = 0, initialStrength_ = 0;
    float baseSpring_ = 0, baseDamper_ = 1, baseLimitMax_ = 70, kickScale_ = 1;
    bool flapExtended_ = false;
};

}  // namespace game
