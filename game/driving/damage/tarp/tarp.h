#pragma once

#include <vector>

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/driving/damage/body_anchors.h"
#include "game/driving/damage/tarp/tarp_cloth.h"

namespace engine {
class Mesh;
class SkinnedMeshRenderer;
}  // namespace engine

namespace game {

class DamageController;
class DamageTarget;

// A cloth cover on a truck, made of the flat mesh on its object. It follows the dents below it, hangs where the body has
// let go of it, and drops when nothing holds it any more. A repair puts it back. While it is whole it is not simulated.
class Tarp final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;

    // ---- Set by the template. Metres ----
    int gridCols = 7, gridRows = 5;  // points along x and z
    int bonesPerVertex = 4;
    float restSink = 0.04f;  // how deep the middle of the tarp hangs, metres
    int constraintIterations = 8;
    bool useBendConstraints = true;
    float gravity = 9.81f;
    // share of the speed that is lost in a frame: while the tarp is held, and after that
    float damping = 0.12f, dropSlackDamping = 0.02f;
    float sleepThreshold = 0.003f;  // metres in a frame: shorter movements are ignored

    Ref<DamageTarget> attachTarget;  // none: whichever part of the truck is nearest
    int anchorVertexSamples = 4;
    float anchorReleaseDistance = 0.12f, maxAnchorDistance = 0.45f, unpinRadius = 0.4f;
    float dentFollow = 1;

    // Surfaces that the tarp slides over; none: those on its object and below
    std::vector<Ref<engine::Collider>> fallSurfaces;
    uint32_t groundMask = ~0u;
    float groundSkin = 0.02f, surfaceSlip = 0.98f, sweepStep = 0.01f;
    int groundProbesPerFrame = 4, maxSweepSteps = 16;

    engine::Event<> onDropped;
    bool Fallen() const { return fallen_; }
    void ForceDrop();

    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<Tarp>&);

private:
    struct Bone {  // the bone of one point of the cloth. Vectors are in the space of the bones' root
        Ref<engine::Transform> transform;
        Vec3 restLocal, dentDrift;
    };
    struct AnchorPin {
        Ref<DamageTarget> target;
        BodyAnchor handle;
        std::size_t pointIndex;
        Vec3 anchorRestLocal;
        bool released = false;

        bool Holds() const { return target && !released; }
    };
    struct Home {  // where an object was before the tarp dropped
        Ref<engine::Transform> transform, parent;
        Vec3 position, scale;
        engine::Quat rotation;
    };

    void Build();
    std::vector<Vec3> ComputeGridLocalPoints(const engine::Mesh&) const;
    void MakeBones(std::span<const Vec3> grid);
    void MakeSkin(std::span<const Vec3> grid);
    void RememberHome(engine::Transform&);

    void TryBindAnchors();
    void SampleAnchors();
    void ReleaseUnsupportedSpans();
    void ReleaseAllAnchors();
    void OnTruckRepaired();

    void PoseRestingBones();
    void Simulate();

    TarpCloth cloth_;
    std::vector<Bone> bones_;
    std::vector<AnchorPin> anchors_;
    std::vector<Home> homes_;
    Ref<engine::Transform> boneRoot_;
    Ref<engine::SceneObject> truckRoot_;
    Ref<engine::SkinnedMeshRenderer> smr_;
    Ref<DamageController> damageController_;
    double nextBinding_ = 0;
    bool anchorsBound_ = false, resting_ = true, fallen_ = false;
};

}  // namespace game
