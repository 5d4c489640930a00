#include "game/driving/cameras/low_edge.h"

#include <algorithm>

#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

uint32_t LowEdge::BehindIt() { return Layers::Mask({"NoClip"}); }

float LowEdge::HeightToSee(Vec3 truck, Vec3 camera) const {
    static const uint32_t walls = Layers::Mask({"Wall", "LevelBounds"}), ground = Layers::Mask({"Ground"});
    constexpr float kAbove = 3;     // metres above the truck, where walls are, but not the bank that carries them
    constexpr float kClear = 0.5f;  // metres between the barrier and a camera right above it
    constexpr float kBefore = 3, kRamp = 0.6f;  // how far before the barrier the camera begins to rise, and how steeply
    constexpr float kAxles = 0.9f,
                    kNearest = 1;  // metres: the axles below the truck's middle; the least distance to the barrier
    constexpr float kHighest = 6, kSteepest = 0.7f;  // metres above the truck; for distant cameras, a share of the distance
    const Vec3 way = (camera - truck) * Vec3{1, 0, 1}, from = truck + Vec3::Up() * kAbove;
    const float length = Length(way);
    const auto wall = Physics::Raycast({from, way}, length + kBefore, {.layers = walls});
    if (!wall || !wall->collider->GetTransform().IsUnder(GetTransform())) return -kInfinity;
    const auto foot = Physics::Raycast({wall->point, {0, -1, 0}}, 2 * kHighest, {.layers = ground});
    if (!foot) return -kInfinity;
    const float top = foot->point.y + height + kClear, beyond = length - wall->distance;
    if (beyond <= 0) return top + kRamp * beyond;
    const float rises = std::max(top - truck.y + kAxles, 0.f) / std::max(wall->distance, kNearest);
    return std::min(top + rises * beyond, std::max(truck.y + std::max(kHighest, kSteepest * length), top));
}

void LowEdge::Describe(Type<LowEdge>& t) {
    t.Name("LowEdge").Base<Behaviour>();
    t.Field("height", &LowEdge::height);
}

}  // namespace game
