// A mesh as the ground below a wheel.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/collider.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/crush_collider.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/tricks/trick_collision.h"
#include "game/framework/events/tagged_events.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr float TallCrushableMinHeight = 1.5f, TallCrushableMinSpan = 3;  // metres
static constexpr float TallCrushableSideScale = 0.15f, WheelCrushTrigger = 0.035f;

// Vans and containers are crushed from above, and hardly pushed in from the side.
void DamageTarget::ResolveSideCrushScale() {
    _effectiveSideCrushScale = Clamp01(sideCrushScale);
    if (!recalculateCollider || collideMultiplier <= 1) return;
    const Bounds& box = sourceMesh->Data().box;
    const Vec3 size = 2 * box.half * GetTransform().WorldScale();
    if (std::max(std::abs(size.x), std::abs(size.z)) < TallCrushableMinSpan || std::abs(size.y) < TallCrushableMinHeight)
        return;
    if (autoStiffenTallCrushableSides && _effectiveSideCrushScale >= 0.999f)
        _effectiveSideCrushScale = TallCrushableSideScale;
    if (addTallCrushableAxleSideCollision && _effectiveSideCrushScale <= 0.151f)
        BuildTallCrushableAxleSideCollision(GetTransform(), box);
}

float DamageTarget::DirectionalCrushScale(Vec3 normal) const {
    if (_effectiveSideCrushScale >= 1) return 1;
    const float up = Normalise(GetTransform().DirectionToLocal(normal)).y;
    return Lerp(_effectiveSideCrushScale, 1, (up - 0.35f) / 0.4f);
}

// Where nothing gives way any more, it is left alone until the contact moves on.
void DamageTarget::Collide(Vec3 point, Vec3 normal, Vec3 direction, float power, Vec3 velocity, bool fromNeighbour,
                           const Collider* by) {
    constexpr int kNeverDents = 6;
    if (!started || (by && by->GetObject().Layer() == kNeverDents)) return;
    if (!fromNeighbour) {
        if (Distance(point, _lastSaturatedPoint) < 0.2f || Time::Now() - lastCollision <= collisionRate) return;
        power *= Clamp01(float(Time::Now() - lastCollision) / 0.3f);
        lastCollision = Time::Now();
        for (const Ref<DamageTarget>& neighbour : neighbours)
            if (neighbour) neighbour->Collide(point, normal, direction, power, velocity, true, by);
    }
    if (const auto* prize = by ? Get<TrickCollision>() : nullptr) prize->Report(*by, power);
    const bool gaveWay = DeformMesh({.position = GetTransform().PointToLocal(point),
                                     .direction = direction,
                                     .normal = normal,
                                     .velocity = velocity,
                                     .power = std::abs(power) * collideMultiplier * DirectionalCrushScale(normal)});
    if (fromNeighbour) return;
    _lastSaturatedPoint = gaveWay ? kNowhere : point;
    StartCompression(point);
}

void DamageTarget::OnWheelContact(const WheelContact& wheel) {
    if (!Prepare()) return;
    _colliderRidden = true;
    if (auto* reactor = Get<ImpactReactor>()) reactor->React(wheel.point, wheel.load);
    ApplyWheelElastic(wheel.point, wheel.normal, wheel.load);

    const float crush =
        std::max(wheel.descent - 0.05f, 0.f) * wheelCrushDescentGain + std::clamp(wheel.load, 0.f, 3.f) * wheelCrushLoadGain;
    if (crush <= WheelCrushTrigger || Time::Now() - _lastWheelCrushBang < wheelCrushBangCooldown) return;
    _lastWheelCrushBang = Time::Now();
    SoundManager::PlayRandomMetalHitLarge(wheel.point);
    VYRGames::TaggedEventSystem::TaggedEvents::Invoke("FireworkTrigger", "ObjectCollision");
    const Vec3 push = (wheel.hub - wheel.point) * wheelCrushSideways - wheel.normal;
    Collide(wheel.point, wheel.normal, Normalise(GetTransform().DirectionToLocal(push)), crush, wheel.velocity, false,
            wheel.tyre);
}

// Presses in what is shown, and leaves no dent: it eases back once the tyre is gone.
void DamageTarget::ApplyWheelElastic(Vec3 worldPoint, Vec3 normal, float load) {
    const float depth = _toLocal * WheelElasticDepth * Clamp01(load / std::max(WheelElasticLoadRef, 0.01f));
    const ElasticPush push{GetTransform().PointToLocal(worldPoint), GetTransform().DirectionToLocal(-normal) * depth,
                           WheelElasticRadius * _toLocal,
                           1 - std::exp(-std::max(WheelElasticPushSpeed, 0.01f) * Time::Delta())};
    if (!WheelElastic || depth <= 1e-5f || push.radius <= 1e-4f) return;
    for (std::size_t i = 0; i < vertices.size(); i++)
        if (push.Move(oldVertices[i], vertices[i], currentVertices[i])) animateVerticeAdded[i] = true;
    if (!solids.empty()) solids[0]->PushSurface(push);
    animating = true;
    animationBypassed = false;
    SetEnabled(true);
}

std::optional<Vec3> DamageTarget::TryGetSurfacePoint(int triangle, Vec3 weights) {
    if (!Prepare() || solids.empty()) return {};
    const auto point = solids[0]->SurfacePoint(triangle, weights);
    if (!point) return {};
    _colliderRidden = true;
    return GetTransform().PointToWorld(*point);
}

const SurfaceData& DamageTarget::GetSurfaceData(Vec3 point) const {
    if (!surfaceData) {
        const Collider* solid = meshCollider ? meshCollider.Get() : Get<Collider>(Where::Below);
        surfaceData = SurfaceLibrary::Get(SurfaceTypes::Classify(solid));
        surfaceData->takesSkidmarks = false;
        surfaceData->frictionCoefficient = 1;
        surfaceData->cohesion = 0;
        surfaceData->rollingResistance = 0.018f;
    }
    const float whole = 1 - LocalCrush(point);
    surfaceData->restitution = Lerp(1, wheelLandingRestitution, whole);
    surfaceData->bearingCushion = whole * wheelLandingCushion;
    surfaceData->stiffness = Lerp(1, wheelRideStiffness, whole);
    return *surfaceData;
}

// 0: as new, 1: flat. A wheel asks in every step, so near places share an answer for a while.
float DamageTarget::LocalCrush(Vec3 point) const {
    if (Time::Now() - _crushSampleTime >= 0.15 || Distance(point, _wheelCrush.point) >= 0.3f) {
        _crushSampleTime = Time::Now();
        _wheelCrush = {point, CrushAround(point)};
    }
    return _wheelCrush.value;
}

float DamageTarget::ContactCrush01(Vec3 point) const {
    if (_contactCrushStamp != _deformSeq || Distance(point, _contactCrush.point) >= 0.2f) {
        _contactCrushStamp = _deformSeq;
        _contactCrush = {point, CrushAround(point)};
    }
    return _contactCrush.value;
}

float DamageTarget::CrushAround(Vec3 point) const {
    const Vec3 local = GetTransform().PointToLocal(point);
    float sum = 0;
    int near = 0;
    for (std::size_t i = 0; i < oldVertices.size(); i++) {
        const Vec3 away = oldVertices[i] - local;
        if (Dot(away, away) > deformRadius * deformRadius) continue;
        sum += deform[i];
        near++;
    }
    return near && maxDeform > 0 ? Clamp01(sum / float(near) / maxDeform) : 0;
}

}  // namespace game
