#pragma once

#include <deque>
#include <optional>
#include <vector>

#include "engine/render/renderer.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/mesh.h"
#include "game/framework/rendering/heights/mesh_triangle_lookup.h"
#include "game/levels/objects/after_run.h"

namespace engine {
class MeshCollider;
}

namespace game {

// A patch of grass whose triangles can be mown one by one. It grows back after a run. Lengths are in its own units.
class Grass final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;
    using Requires = engine::TypeList<engine::MeshFilter>;

    float bucketSize = 2;
    bool updateCollider = true;  // whether its trigger shrinks with each cut, which needs a new hull each time
    bool createCutPieces = true;
    Ref<engine::Material> pieceMaterial;  // none: the grass's own material
    float pieceLifetime = 5, pieceMass = 0.01f, pieceThickness = 0.02f;
    int maxPiecesPerFrame = 20;
    Ref<engine::Mesh> whole;  // the filter's at first. A template field, so that a copy of a mown patch is whole

    // The position is in the world.
    void CutWithCapsule(Vec3 position, float radius,
                        float height);      // an upright capsule. Also cuts blades that only might touch it
    void Cut(Vec3 position, float radius);  // cuts triangles whose centre is within the radius, at any height
    void Reset();

    float PercentageCut() const;  // 0 to 1
    int RemainingTriangleCount() const { return int(blades_.size()) - removedTriangleCount_; }

    static bool IsPointInCapsule(Vec3 point, Vec3 bottom, Vec3 top, float squaredRadius);
    bool IsTriangleInRadius(int triangle, Vec3 point, float squaredRadius) const;

    void OnAwake() override;
    void OnLateUpdate() override;
    void OnDestroy() override { engine::Destroy(mown_.Get()); }
    static void Describe(engine::Type<Grass>&);

private:
    struct Blade {
        Vec3 centre;
        float size;  // from the centre to the furthest corner
        bool removed = false;
    };

    template <class F> void CutAround(Vec3 local, float radius, F isHit);
    void Rebuild();
    void MakePiece(int triangle) const;

    std::vector<Blade> blades_;
    std::optional<MeshTriangleLookup> triangleLookup_;
    Ref<engine::Mesh> mown_;  // the mesh that is shown once something was cut
    Ref<engine::MeshCollider> meshCollider_;
    std::deque<int> pendingPieces_;
    int removedTriangleCount_ = 0;
    bool meshDirty_ = false;
    AfterEachRun afterRun_;
};

// Mows the grass that the trigger on its object touches, at the trigger's foot.
class GrassCutter final : public engine::Behaviour {
public:
    float cutRadius = 0.8f, cutHeight = 0.4f;
    float cutInterval = 0.05f;  // seconds
    uint32_t grassLayer = ~0u;

    void OnAwake() override;
    void OnTriggerStay(engine::Collider&) override;
    static void Describe(engine::Type<GrassCutter>&);

private:
    engine::Ref<engine::Collider> trigger_;
    double lastCutTime_ = 0;
};

}  // namespace game
