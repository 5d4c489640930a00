#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class BoxCollider;
}

namespace game {

// Makes soft ground wet, at any height: in a circle, or below a box. Its outer quarter dries towards the edge.
class WetZone final : public engine::Behaviour {
public:
    static constexpr float EdgeFraction = 0.25f;

    float radius = 10, strength = 1;
    // none: the BoxCollider of its own object. Without one either, the zone is a circle
    engine::Ref<engine::BoxCollider> box;

    float WetnessAt(engine::Vec3 point) const;
    static float Sample(engine::Vec3 point);  // how wet the wettest zone at this point is

    void OnEnable() override;
    void OnDisable() override { std::erase(zones_, this); }

    static void Describe(engine::Type<WetZone>&);

private:
    float InsideCircle(engine::Vec3) const;  // 1 in the middle, 0 at the edge
    float InsideBox(engine::Vec3) const;

    static inline std::vector<const WetZone*> zones_;
};

}  // namespace game
