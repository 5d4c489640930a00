// How a mesh moves without being dented: it sways and rattles in its material, and springs in as a whole.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/material.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"

using namespace engine;

namespace game {

static const Property kRattle{"_RattleAmt"}, kWind{"_WindDirection"};

void DamageTarget::Flex() {
    if (!flexMaterial) return;
    Vec3 sway = body ? body->GetTransform().DirectionToLocal(body->Velocity() + body->Spin()) * 0.1f : Vec3();
    if (Length(sway) > 2.5f) sway = Normalise(sway) * 2.5f;
    sway = {std::clamp(sway.x, -0.08f, 0.08f), std::clamp(sway.y, -0.05f, 0.05f), std::clamp(sway.z, -0.06f, 0.06f)};
    currentAngular = Lerp(currentAngular, sway, Time::Delta() * 10);
    flexMaterial->Set(kWind, Vec4{-currentAngular.x, -currentAngular.y, -currentAngular.z, 0});
}

void DamageTarget::BumpRattle(float amount) { _crashRattleBoost = std::min(_crashRattleBoost + amount, 0.7f); }

// What has been hit once hangs loosely, and shakes with the speed.
void DamageTarget::RattleAlong() {
    if (!body || !flexMaterial) return;
    _crashRattleBoost = MoveTowards(_crashRattleBoost, 0, 0.7f * Time::Delta());
    const float amount = Clamp01((Length(body->Velocity()) - 3) / 12) * 0.55f + _crashRattleBoost;
    if (std::abs(amount - _lastRattleAmtSet) < 0.02f) return;
    _lastRattleAmtSet = amount;
    flexMaterial->Set(kRattle, amount * _toLocal);
}

void DamageTarget::StartCompression(Vec3 worldPoint) {
    if (!enableSpringCompression) return;
    if (!_compression) _spring.Capture(GetTransform());
    const Bounds& box = sourceMesh->Data().box;
    const Vec3 fromMiddle = GetTransform().PointToLocal(worldPoint) - box.centre;
    const auto tilt = [&](float along, float half) {
        return half > 0.005f ? std::clamp(along / half, -1.f, 1.f) * maxRotationAngle : 0;
    };
    _compression = {compressionAmount, -tilt(fromMiddle.z, box.half.z), tilt(fromMiddle.x, box.half.x)};
    _contactEnds = Time::Now() + kContactLasts;
    SetEnabled(true);
}

void DamageTarget::OnPhysics() {
    if (!_compression) return;
    if (Time::Now() - _contactEnds <= springBackDelay)
        _spring.Approach(GetTransform(), *_compression, Time::Delta() * compressionSpeed);
    else if (_spring.Return(GetTransform(), Time::Delta() * springBackSpeed)) _compression.reset();
}

}  // namespace game
