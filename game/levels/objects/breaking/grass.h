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

// A patch whose triangles can be mown one by one. It grows back after a run. Lengths are in its own space.
class Grass final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;
    using Requires = engine::TypeList<engine::MeshFilter>;

    float _bucketSize = 2;
    bool _updateCollider = true;  // its trigger shrinks with it; that costs a new hull for each cut
    bool _createCutPieces = true;
    Ref<engine::Material> _pieceMaterial;  // none: its own
    float _pieceLifetime = 5, _pieceMass = 0.01f, _pieceThickness = 0.02f;
    int _maxPiecesPerFrame = 20;
    Ref<engine::Mesh> _whole;  // the filter's at first. A template field, so that a copy of a mown patch is whole

    // The position is in the world.
    void CutWithCapsule(Vec3 position, float radius, float height);  // upright: all that may touch it
    void Cut(Vec3 position, float radius);                           // at any height: what has its centre within
    void Reset();

    float PercentageCut() const;  // 0 to 1
    int RemainingTriangleCount() const { return int(_blades.size()) - _removedTriangleCount; }

    static bool IsPointInCapsule(Vec3 point, Vec3 bottom, Vec3 top, float squaredRadius);
    bool IsTriangleInRadius(int triangle, Vec3 point, float squaredRadius) const;

    void OnAwake() override;
    void OnLateUpdate() override;
    void OnDestroy() override { engine::Destroy(_mown.Get()); }
    static void Describe(engine::Type<Grass>&);

private:
    struct Blade {
        Vec3 centre;
        float size;  // from there to its furthest corner
        bool removed = false;
    };

    template <class F> void CutAround(Vec3 local, float radius, F isHit);
    void Rebuild();
    void MakePiece(int triangle) const;

    std::vector<Blade> _blades;
    std::optional<VYRFramework::MeshTriangleLookup> _triangleLookup;
    Ref<engine::Mesh> _mown;  // the mesh that is shown once something was cut
    Ref<engine::MeshCollider> _meshCollider;
    std::deque<int> _pendingPieces;
    int _removedTriangleCount = 0;
    bool _meshDirty = false;
    AfterEachRun afterRun;
};

// Mows the grass that the trigger on its object touches, at the trigger's foot.
class GrassCutter final : public engine::Behaviour {
public:
    float _cutRadius = 0.8f, _cutHeight = 0.4f;
    float _cutInterval = 0.05f;  // seconds
    uint32_t _grassLayer = ~0u;

    void OnAwake() override;
    void OnTriggerStay(engine::Collider&) override;
    static void Describe(engine::Type<GrassCutter>&);

private:
    engine::Ref<engine::Collider> _trigger;
    double _lastCutTime = 0;
};

}  // namespace game
