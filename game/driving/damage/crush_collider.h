#pragma once

#include <optional>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/shapes.h"
#include "game/driving/damage/collider_baker.h"

namespace engine {
class Transform;
}  // namespace engine

namespace game {

class DamageTarget;

// The dent that a tyre makes in a soft surface. It disappears when the tyre leaves.
struct ElasticPush {
    engine::Vec3 centre, push;
    float radius;
    float share;  // the share of the push that is made in this step

    bool Move(engine::Vec3 rest, engine::Vec3 dented, engine::Vec3& shown) const;  // false: the point is outside the dent
};

// The solid shape of a thing that is crushed. It follows the dents: a flat car does not hold a wheel up as high as before.
class CrushCollider {
public:
    explicit CrushCollider(engine::MeshCollider&);

    struct Dent {
        engine::Vec3 centre, push;  // the push is as deep as the middle of the dent
        float perMetre, reach;      // how fast it gets shallower, and where it ends
        float most;                 // the deepest that all dents together can be
        float floor;                // nothing is pushed below this height
    };
    void Press(const engine::Transform& space, const Dent&);
    void Restore();

    // The surface that wheels ride on lags behind the dents, so that they sink in smoothly. Hollow colliders only.
    std::optional<engine::Vec3> SurfacePoint(int triangle, engine::Vec3 weights) const;
    void PushSurface(const ElasticPush&);
    bool EaseSurface(float share);  // false: the surface has reached its shape

private:
    ColliderBaker baker_;
    std::vector<engine::Vec3> rest_, now_, surface_;
    std::vector<float> pressed_;
};

// Makes contacts with a crushable thing soft where it is whole, and hard where it is flat; and lets wheels and axles climb
// its sides.
void RegisterCrushableContacts(DamageTarget&);

// A box that only axles meet, and that ends below the roof: they must not hang in the side of a van that the tyres crush.
void BuildTallCrushableAxleSideCollision(engine::Transform& thing, const engine::Bounds& ofItsMesh);

}  // namespace game
