#include "game/driving/cameras/free_stand.h"

#include <algorithm>

#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/low_edge.h"
#include "game/driving/cameras/outlook.h"

using namespace engine;

namespace game {

// Everything that is visible, even things that trucks push along. Cameras may stand in the air above an arena's barrier.
static Filter Solid(FreeStand::Trucks trucks) {
    static const LayerSet unseen{"Ignore Raycast", "LevelBounds", "NoClip"},
        ofTrucks{"Truck", "TruckAction", "Wheel", "Axle", "TyreOff", "BareRim"};
    const LowEdge* const edge = Find::First<LowEdge>();
    return {.layers = ~(unseen.Mask() | (trucks == FreeStand::Trucks::Stop ? 0 : ofTrucks.Mask())),
            .except = edge ? &edge->GetObject() : nullptr};
}

// Ground and stands are drawn to be seen from above. So a place lies below them if it sees the back of their triangles.
static bool IsCoveredBy(const Filter& solid, Vec3 place) {
    constexpr float kHighest = 40;  // metres
    const auto met = Physics::Raycast({place, Vec3::Up()}, kHighest, solid);
    const auto* const shape = met && met->triangle >= 0 ? dynamic_cast<const MeshCollider*>(met->collider) : nullptr;
    if (!shape || !shape->SharedMesh()) return false;
    const MeshData& mesh = shape->SharedMesh()->Data();
    const auto corner = [&](int i) {
        return shape->GetTransform().PointToWorld(mesh.points[mesh.indices[std::size_t(met->triangle * 3 + i)]]);
    };
    const Vec3 front = Cross(corner(1) - corner(0), corner(2) - corner(0));
    return front.y > 0.2f * Length(front);
}

bool FreeStand::IsCovered(Vec3 place, uint32_t layers) { return IsCoveredBy({.layers = layers}, place); }

bool FreeStand::IsFree(Vec3 place) const {
    constexpr float kRoom = 0.3f;  // metres, to the near plane
    const Filter solid = Solid(trucks_);
    Collider* one[1];
    return Physics::Overlap(Volume::Ball(place, kRoom), one, solid).empty() && !IsCoveredBy(solid, place);
}

static bool Sees(Vec3 eye, Vec3 truck) {
    constexpr float kTruck = 3;  // metres around the truck's middle
    const Vec3 way = truck + Vec3::Up() - eye;
    const uint32_t hiding = Outlook::HidingLayers() | Layers::Mask({"Crushable"});
    return !Physics::Raycast({eye, way}, std::max(Length(way) - kTruck, 0.f), {.layers = hiding});
}

std::optional<Vec3> FreeStand::WayOut(Vec3 place, std::optional<Vec3> truck) const {
    constexpr float kSteps[] = {0.1f, 0.2f, 0.35f, 0.6f, 1, 1.6f, 2.5f, 4};  // metres
    constexpr int kSides = 8;
    if (IsFree(place)) return {};
    std::optional<Vec3> blind;
    for (const float step : kSteps)
        for (const float pitch : {-90.f, -45.f, 0.f})
            for (int side = 0; side < (pitch == -90 ? 1 : kSides); side++) {
                const Vec3 way = Quat::Euler({pitch, float(side) * 360 / kSides, 0}) * Vec3{0, 0, step};
                if (!IsFree(place + way)) continue;
                if (!truck || Sees(place + way, *truck)) return way;
                if (!blind) blind = way;
            }
    return blind;
}

Vec3 FreeStand::Near(Vec3 wanted, Vec3 truck, float seconds) {
    constexpr float kBack = 2, kClimbs = 4;  // m/s
    const Vec3 back = MoveTowards(aside_, {}, kBack * seconds);
    if (IsFree(wanted + back)) return wanted + (aside_ = back);
    if (aside_ != Vec3{} && IsFree(wanted)) {
        const Vec3 up = Vec3::Up() * (kClimbs * seconds);
        for (const Vec3 way : {back * Vec3{1, 0, 1} + Vec3::Up() * aside_.y + up, aside_ + up})
            if (IsFree(wanted + way)) return wanted + (aside_ = way);
    }
    if (const auto out = WayOut(wanted + aside_, truck)) aside_ += *out;
    return wanted + aside_;
}

}  // namespace game
