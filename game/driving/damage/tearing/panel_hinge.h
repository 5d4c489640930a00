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

    struct Seam {  // in the panel's space
        Vec3 point, axis;
        Vec3 bulk;  // the way from there into the panel. It opens towards axis × bulk
    };
    void Init(const Seam&, int hitsToBreak);
    const Seam& InitSeam() const { return _seam; }

    void Hit(float impulse) override;
    void UpdateSeam(Vec3 worldSeam);  // the body was dented there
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

    Seam _seam;
    Vec3 _bendDir;
    Bone _swing, _tip;
    float _strength = 0, _initialStrength = 0;
    float _baseSpring = 0, _baseDamper = 1, _baseLimitMax = 70, _kickScale = 1;
    bool _flapExtended = false;
};

}  // namespace game
