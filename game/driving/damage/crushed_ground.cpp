#include "game/driving/damage/crushed_ground.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/collider.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/crush_collider.h"
#include "game/driving/damage/dented_mesh.h"

using namespace engine;

namespace game {

static constexpr float TallCrushableMinHeight = 1.5f, TallCrushableMinSpan = 3;  // metres
static constexpr float TallCrushableSideScale = 0.15f;

// Vans and containers are crushed from above, and hardly pushed in from the side.
void CrushedGround::ResolveSideCrushScale() {
    const DentSettings& set = mesh_.settings;
    effectiveSideCrushScale_ = Clamp01(set.sideCrushScale);
    if (!set.recalculateCollider || set.collideMultiplier <= 1) return;
    const Bounds& box = mesh_.sourceMesh->Data().box;
    const Vec3 size = 2 * box.half * mesh_.Place().WorldScale();
    if (std::max(std::abs(size.x), std::abs(size.z)) < TallCrushableMinSpan || std::abs(size.y) < TallCrushableMinHeight)
        return;
    if (set.autoStiffenTallCrushableSides && effectiveSideCrushScale_ >= 0.999f)
        effectiveSideCrushScale_ = TallCrushableSideScale;
    if (set.addTallCrushableAxleSideCollision && effectiveSideCrushScale_ <= 0.151f)
        BuildTallCrushableAxleSideCollision(mesh_.Place(), box);
}

float CrushedGround::DirectionalCrushScale(Vec3 normal) const {
    if (effectiveSideCrushScale_ >= 1) return 1;
    const float up = Normalise(mesh_.Place().DirectionToLocal(normal)).y;
    return Lerp(effectiveSideCrushScale_, 1, (up - 0.35f) / 0.4f);
}

// ---- Its solid shape

void CrushedGround::CopyColliders() {
    if (!mesh_.settings.recalculateCollider) return;
    for (MeshCollider* collider : mesh_.owner.GetAll<MeshCollider>(Where::Below, Inactive::Include))
        if (collider->SharedMesh() && (collider == mesh_.settings.meshCollider.Get() || collider->Convex()))
            solids_.push_back(std::make_shared<CrushCollider>(*collider));
}

void CrushedGround::Press(const GameEntities::Hit& hit) {
    const DentSettings& set = mesh_.settings;
    const Falloff dent(set.deformRadius, mesh_.toWorld);
    const Vec3 push = hit.direction * (std::clamp(hit.power, 0.f, set.maxSingleForce) * mesh_.toLocal);
    const float floor = set.stopAtLowestPoint ? set.lowestPoint + set.stopAtLowestPointOffset : -kInfinity;
    for (const auto& solid : solids_)
        solid->Press(mesh_.Place(), {hit.position, push, dent.perMetre, dent.reach, set.maxDeform * mesh_.toLocal, floor});
}

void CrushedGround::Restore() {
    for (const auto& solid : solids_) solid->Restore();
}

bool CrushedGround::Ease(float share) { return !solids_.empty() && solids_[0]->EaseSurface(mesh_.ridden ? share : 1); }

std::optional<Vec3> CrushedGround::SurfacePoint(int triangle, Vec3 weights) {
    const auto point = solids_.empty() ? std::nullopt : solids_[0]->SurfacePoint(triangle, weights);
    if (!point) return {};
    mesh_.ridden = true;
    return mesh_.Place().PointToWorld(*point);
}

// Dents only what is shown, which eases back once the tyre is gone.
void CrushedGround::ApplyWheelElastic(Vec3 worldPoint, Vec3 normal, float load) {
    const DentSettings& set = mesh_.settings;
    const float depth = mesh_.toLocal * set.wheelElasticDepth * Clamp01(load / std::max(set.wheelElasticLoadRef, 0.01f));
    const ElasticPush push{mesh_.Place().PointToLocal(worldPoint), mesh_.Place().DirectionToLocal(-normal) * depth,
                           set.wheelElasticRadius * mesh_.toLocal,
                           1 - std::exp(-std::max(set.wheelElasticPushSpeed, 0.01f) * Time::Delta())};
    if (!set.wheelElastic || depth <= 1e-5f || push.radius <= 1e-4f) return;
    for (std::size_t i = 0; i < mesh_.vertices.size(); i++)
        if (push.Move(mesh_.oldVertices[i], mesh_.vertices[i], mesh_.currentVertices[i]))
            mesh_.animateVerticeAdded[i] = true;
    if (!solids_.empty()) solids_[0]->PushSurface(push);
    mesh_.animating = true;
    mesh_.animationBypassed = false;
    mesh_.Wake();
}

// ---- How hard it is

SurfaceData CrushedGround::SurfaceAt(Vec3 point) const {
    const DentSettings& set = mesh_.settings;
    if (!surface_) {
        const Collider* solid = set.meshCollider ? set.meshCollider.Get() : mesh_.owner.Get<Collider>(Where::Below);
        surface_ = SurfaceLibrary::Get(SurfaceTypes::Classify(solid));
        surface_->takesSkidmarks = false;
        surface_->frictionCoefficient = 1;
        surface_->cohesion = 0;
        surface_->rollingResistance = 0.018f;
    }
    const float whole = 1 - LocalCrush(point);
    SurfaceData here = *surface_;
    here.restitution = Lerp(1, set.wheelLandingRestitution, whole);
    here.bearingCushion = whole * set.wheelLandingCushion;
    here.stiffness = Lerp(1, set.wheelRideStiffness, whole);
    return here;
}

// A wheel asks in every step, so near places share an answer for a while.
float CrushedGround::LocalCrush(Vec3 point) const {
    if (Time::Now() - recentTime_ >= 0.15 || Distance(point, recent_.point) >= 0.3f) {
        recentTime_ = Time::Now();
        recent_ = {point, CrushAround(point)};
    }
    return recent_.value;
}

float CrushedGround::ContactCrush01(Vec3 point) const {
    if (exactSeq_ != mesh_.deformSeq || Distance(point, exact_.point) >= 0.2f) {
        exactSeq_ = mesh_.deformSeq;
        exact_ = {point, CrushAround(point)};
    }
    return exact_.value;
}

float CrushedGround::CrushAround(Vec3 point) const {
    const Vec3 local = mesh_.Place().PointToLocal(point);
    const float radius = mesh_.settings.deformRadius, maxDeform = mesh_.settings.maxDeform;
    float sum = 0;
    int near = 0;
    for (std::size_t i = 0; i < mesh_.oldVertices.size(); i++) {
        const Vec3 away = mesh_.oldVertices[i] - local;
        if (Dot(away, away) > radius * radius) continue;
        sum += mesh_.deform[i];
        near++;
    }
    return near && maxDeform > 0 ? Clamp01(sum / float(near) / maxDeform) : 0;
}

}  // namespace game
