#pragma once

#include <memory>
#include <vector>

#include "engine/scene/behaviour.h"
#include "game/driving/damage/collider_baker.h"
#include "game/driving/damage/dent_shading.h"
#include "game/driving/soft_bodies/soft_body_lattice.h"
#include "game/driving/surfaces/surface.h"
#include "game/framework/util/budgets.h"

namespace engine {
class Body;
class MeshFilter;
}  // namespace engine

namespace game {

// A thing that folds as a whole when it is rammed, with its colliders and what is fixed to it. At rest it costs nothing.
// Places and impulses are in the world.
class SoftCrushBody final : public engine::Behaviour, public ISurface, public IBringsMore {
public:
    using Vec3 = engine::Vec3;

    struct Part {
        engine::Ref<engine::MeshFilter> mesh;
        float softness = 1;  // 0: the part never bends
    };

    SoftBodyLattice::Tuning tuning;
    std::vector<Part> parts;
    // N that SupportForce gives where it is whole, and where it is flat. How it folds depends on `tuning`
    float yieldForce = 12000, rigidForce = 400000;
    float rammingScale = 1;
    float minImpactSpeed = 1.2f;  // m/s
    SurfaceType surface = SurfaceType::Metal;
    float freshStiffness = 0.3f;
    float colliderInterval = 0.15f;  // seconds
    Vec3 hullGrid{2, 2, 4};          // a hollow collider that must move is divided into this many hulls

    bool (*spares)(const engine::Collision&) = nullptr;  // tells which blows leave no trace; nullptr: there are none

    bool Built() const { return lattice_.Built(); }
    bool Simulated() const;                                 // whether physics moves it
    static SoftCrushBody* TryGet(const engine::Collider&);  // the soft body that this collider belongs to; nullptr: none

    void Crush(Vec3 point, Vec3 impulse);
    void CrushAndShove(Vec3 point, Vec3 impulse);
    void ResetCrush();
    bool Folding() const { return awake_; }
    bool Folded() const { return folded_; }  // whether it has been bent since it was last whole

    engine::Bytes Shape() const { return lattice_.Shape(); }  // the present shape, to be sent to other players
    bool TakeShape(engine::Span);  // false: this is the shape of another body, and nothing changes

    float LocalCrush(Vec3 point) const;  // 0 to 1
    float SupportForce(Vec3 point) const;
    Vec3 SurfaceOffsetWorld(Vec3 point) const;  // how far what is shown is ahead of the colliders
    SurfaceData GetSurfaceData(Vec3 point) const override;

    std::size_t PartsToCome() const override;

    void OnStart() override;
    void OnPhysics() override;
    void OnDestroy() override;
    void OnCollisionEnter(const engine::Collision& collision) override { Ram(collision); }
    void OnCollisionStay(const engine::Collision& collision) override { Ram(collision); }

    static void Describe(engine::Type<SoftCrushBody>&);

private:
    struct Shown {
        engine::Ref<engine::Mesh> mesh;
        int skin;
        engine::Mat4 fromBody;
        DentShading shading;
    };
    struct Solid {
        std::unique_ptr<ColliderBaker> baker;
        int skin;
        engine::Mat4 fromBody;
        std::vector<Vec3> write;
    };

    void Bind(engine::MeshFilter&, float softness);
    void Bind(engine::MeshCollider&, engine::Mesh& own, float softness);
    void SplitIntoHulls(engine::MeshCollider&);
    void Ram(const engine::Collision&);
    void ShowLattice();
    void RebuildColliders();
    std::string Complaint(const std::string&) const;

    SoftBodyLattice lattice_;
    std::vector<Shown> shown_;
    std::vector<Solid> solids_;
    engine::Ref<engine::Body> body_;
    Vec3 centreLocal_;
    double lastCook_ = 0;
    bool awake_ = false, folded_ = false;
};

void Describe(engine::Type<SoftCrushBody::Part>&);

}  // namespace game
