#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/core/maths.h"
#include "game/data/records/truck_state.h"
#include "game/driving/surfaces/surface.h"

namespace game {

class CrushCollider;
class DentedMesh;

// A mesh as the ground below a wheel: how hard it is there, how it sinks in, and what its solid shape is by now.
class CrushedGround {
public:
    using Vec3 = engine::Vec3;

    explicit CrushedGround(DentedMesh& mesh) : mesh_(mesh) {}

    void ResolveSideCrushScale();  // sets how far the sides give way, from the size of the whole object
    void CopyColliders();          // call it before the first dent
    void Press(const GameEntities::Hit&);
    void Restore();
    bool Ease(float share);  // moves the surface that wheels ride on closer to its dents; false: it is there already

    // How far the colliders give way to a push from this direction; 1: as far as from above
    float DirectionalCrushScale(Vec3 normal) const;
    // Presses the ground in under a tyre, without leaving a dent
    void ApplyWheelElastic(Vec3 worldPoint, Vec3 normal, float load);
    // a place on the surface of a hollow collider, in the world
    std::optional<Vec3> SurfacePoint(int triangle, Vec3 weights);
    SurfaceData SurfaceAt(Vec3 worldPoint) const;
    float ContactCrush01(Vec3 worldPoint) const;  // 0: whole, 1: flat

private:
    struct Sample {
        Vec3 point;
        float value = 0;
    };
    float LocalCrush(Vec3 worldPoint) const;
    float CrushAround(Vec3 worldPoint) const;

    DentedMesh& mesh_;
    std::vector<std::shared_ptr<CrushCollider>> solids_;  // the first is the ground's own collider
    float effectiveSideCrushScale_ = 1;
    mutable std::optional<SurfaceData> surface_;  // its surface when it is crushed flat
    mutable Sample recent_, exact_;
    mutable double recentTime_ = -1;
    mutable int exactSeq_ = -1;
};

}  // namespace game
