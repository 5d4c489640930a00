#include "game/driving/surfaces/wet_zone.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/collider.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void WetZone::OnEnable() {
    if (!box) box = Get<BoxCollider>();
    zones_.push_back(this);
}

float WetZone::Sample(Vec3 point) {
    float wettest = 0;
    for (const WetZone* zone : zones_) wettest = std::max(wettest, zone->WetnessAt(point));
    return wettest;
}

float WetZone::WetnessAt(Vec3 point) const {
    return strength * Clamp01((box ? InsideBox(point) : InsideCircle(point)) / EdgeFraction);
}

float WetZone::InsideCircle(Vec3 point) const {
    const Vec3 scale = GetTransform().WorldScale(), off = point - GetTransform().Position();
    const float ScaledRadius = radius * std::max(std::abs(scale.x), std::abs(scale.z));
    return ScaledRadius > 0.01f ? 1 - Length(Vec2{off.x, off.z}) / ScaledRadius : 0;
}

float WetZone::InsideBox(Vec3 point) const {
    const Vec3 off = box->GetTransform().PointToLocal(point) - box->Centre(), half = box->Size() / 2;
    if (half.x <= 0.0001f || half.z <= 0.0001f) return 0;
    return 1 - std::max(std::abs(off.x) / half.x, std::abs(off.z) / half.z);
}

void WetZone::Describe(Type<WetZone>& t) {
    t.Name("WetZone").Base<Behaviour>();
    t.Field("radius", &WetZone::radius);
    t.Field("strength", &WetZone::strength);
    t.Field("box", &WetZone::box);
}

}  // namespace game
