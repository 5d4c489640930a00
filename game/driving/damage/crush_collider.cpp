#include "game/driving/damage/crush_collider.h"

#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/physics/physics.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/cells.h"
#include "game/driving/damage/crumple.h"
#include "game/driving/damage/damage_target.h"
#include "game/framework/scene/hierarchy.h"

using namespace engine;

namespace game {

static constexpr double COLLIDER_UPDATE_INTERVAL = 0.25;  // seconds
static constexpr float ProxyCell = 0.18f;                 // metres

bool ElasticPush::Move(Vec3 rest, Vec3 dented, Vec3& shown) const {
    const float distance = Distance(rest, centre);
    if (distance > radius) return false;
    shown = Lerp(shown, dented + push * (1 - distance / radius), share);
    return true;
}

// ---- The shape

// Fewer points make a quicker hull: all points within one cube become one, their mean.
static MeshData ColliderProxy(const MeshData& dense) {
    MeshData proxy;
    std::vector<uint32_t> clusterOf(dense.points.size());
    const std::vector<InCell> sorted = SortedByCell(dense.points, [](Vec3 p) { return CellKey(p, ProxyCell); });
    for (std::size_t i = 0, members = 0; i < sorted.size(); i++) {
        if (i == 0 || sorted[i].key != sorted[i - 1].key) proxy.points.emplace_back(), members = 0;
        proxy.points.back() += (dense.points[sorted[i].index] - proxy.points.back()) / float(++members);
        clusterOf[sorted[i].index] = uint32_t(proxy.points.size() - 1);
    }
    for (std::size_t i = 0; i + 2 < dense.indices.size(); i += 3) {
        const uint32_t a = clusterOf[dense.indices[i]], b = clusterOf[dense.indices[i + 1]],
                       c = clusterOf[dense.indices[i + 2]];
        if (a != b && b != c && c != a) proxy.indices.insert(proxy.indices.end(), {a, b, c});
    }
    return proxy;
}

static Mesh& OwnShape(const MeshCollider& solid) {
    const Mesh& whole = *solid.SharedMesh();
    constexpr std::size_t kFewCorners = 64;
    if (solid.Convex() && whole.Data().points.size() > kFewCorners)
        return Mesh::Create("ColliderProxy", ColliderProxy(whole.Data()));
    return Mesh::Create(whole.Name() + "_Collider", whole.Data());
}

CrushCollider::CrushCollider(MeshCollider& solid) : baker_(solid, OwnShape(solid), COLLIDER_UPDATE_INTERVAL) {
    rest_ = now_ = baker_.mesh->Data().points;
    if (!solid.Convex()) surface_ = rest_;
    pressed_.assign(rest_.size(), 0);
}

void CrushCollider::Press(const Transform& space, const Dent& dent) {
    if (!baker_.collider) return;
    const Transform& own = baker_.collider->GetTransform();
    const Vec3 centre = own.PointToLocal(space.PointToWorld(dent.centre));
    const Vec3 push = own.VectorToLocal(space.VectorToWorld(dent.push));
    const float depth = std::max(Length(dent.push), 1e-5f);
    bool moved = false;
    for (std::size_t i = 0; i < rest_.size(); i++) {
        const float distance = Distance(rest_[i], centre);
        if (distance > dent.reach || pressed_[i] >= dent.most || rest_[i].y <= dent.floor) continue;
        const float share = std::min(Clamp01(1 - distance * dent.perMetre), (dent.most - pressed_[i]) / depth);
        now_[i] += push * share;
        now_[i].y = std::max(now_[i].y, CrushedHeight(rest_[i], dent.floor));
        pressed_[i] += depth * share;
        moved |= share > 0;
    }
    if (moved) baker_.Rebuild(now_);
}

void CrushCollider::Restore() {
    if (!surface_.empty()) surface_ = rest_;
    if (now_ == rest_) return;
    now_ = rest_;
    std::ranges::fill(pressed_, 0.f);
    baker_.Rebuild(now_);
}

std::optional<Vec3> CrushCollider::SurfacePoint(int triangle, Vec3 weights) const {
    const std::vector<uint32_t>& indices = baker_.mesh->Data().indices;
    if (surface_.empty() || triangle < 0 || std::size_t(triangle) >= indices.size() / 3) return {};
    const uint32_t* corner = &indices[3 * std::size_t(triangle)];
    return surface_[corner[0]] * weights.x + surface_[corner[1]] * weights.y + surface_[corner[2]] * weights.z;
}

void CrushCollider::PushSurface(const ElasticPush& push) {
    for (std::size_t i = 0; i < surface_.size(); i++) push.Move(rest_[i], now_[i], surface_[i]);
}

bool CrushCollider::EaseSurface(float share) {
    bool moved = false;
    for (std::size_t i = 0; i < surface_.size(); i++) {
        moved |= !Near(surface_[i], now_[i]);
        surface_[i] = Lerp(surface_[i], now_[i], share);
    }
    return moved;
}

void BuildTallCrushableAxleSideCollision(Transform& thing, const Bounds& box) {
    constexpr float AxleSideMinHeightWorld = 1.8f, AxleSideRoofClearanceWorld = 0.45f;  // metres
    constexpr int AxleSideLayerPriority = 100;
    const float scale = std::max(std::abs(thing.WorldScale().y), 0.0001f), whole = 2 * box.half.y;
    if (whole * scale < AxleSideMinHeightWorld) return;
    const int axle = engine::Layers::Index("Axle"), wall = engine::Layers::Index("Wall");
    if (axle < 0 || wall < 0)
        return Log::Warning("DamageTarget on '" + GetHierarchyPath(thing) +
                            "': Axle/Wall layer is missing; tall side collision was not created.");

    constexpr const char* AxleSideCollisionName = "__TallCrushableAxleSides";
    const Transform* const made = thing.Find(AxleSideCollisionName);
    SceneObject& sides = made ? made->GetObject() : SceneObject::Create(AxleSideCollisionName, &thing);
    sides.SetLayer(wall);
    const float height = std::max(whole - std::min(0.4f * whole, AxleSideRoofClearanceWorld / scale), 0.05f);
    auto& collider = sides.GetOrAdd<BoxCollider>();
    collider.SetCentre({box.centre.x, box.Min().y + height / 2, box.centre.z});
    collider.SetSize({2 * box.half.x, height, 2 * box.half.z});
    collider.OverruleLayers(1u << axle, ~(1u << axle), AxleSideLayerPriority);
}

// ---- Contacts

namespace {

constexpr float CrushContactSoftImpulse = 500, CrushContactHardImpulse = 20000;  // N s a step
constexpr float CrushContactPointBudget = 4;  // the push of so many points counts in full; more points share it
constexpr float FlankMaxNormalY = 0.5f, FlankLift = 1, FlankMaxClimbSpeed = 5;

const DamageTarget* Crushable(const Collider& collider) {
    return collider.Modifiable() && !collider.AttachedBody() ? collider.Get<DamageTarget>(Where::Above) : nullptr;
}

void Soften(ContactPair& pair) {
    const DamageTarget* const first = Crushable(pair.first.collider);
    const DamageTarget* const target = first ? first : Crushable(pair.second.collider);
    if (!target) return;
    const float sign = first ? -1 : 1;  // so that the normal looks away from what is crushed
    const float climb = (first ? pair.second : pair.first).velocity.y;
    const float lift = FlankLift * Clamp01(1 - climb / FlankMaxClimbSpeed);
    const float share = std::min(CrushContactPointBudget / float(pair.points.size()), 1.f);
    for (ContactPair::Point& point : pair.points) {
        point.maxImpulse =
            share * Lerp(CrushContactSoftImpulse, CrushContactHardImpulse, target->ContactCrush01(point.point));
        const Vec3 away = point.normal * sign;
        if (away.y >= FlankMaxNormalY) continue;
        point.normal = Normalise(away + Vec3{0, lift, 0}) * sign;
        point.dynamicFriction = point.staticFriction = 0;
    }
}

void Pass(ContactPair& pair) {
    if (!Crushable(pair.first.collider) && !Crushable(pair.second.collider)) return;
    for (ContactPair::Point& point : pair.points) point.dropped = true;
}

}  // namespace

void RegisterCrushableContacts(DamageTarget& target) {
    for (Collider* collider : target.GetAll<Collider>(Where::Below, Inactive::Include)) collider->SetModifiable(true);
    static const bool hooked = [] {
        Physics::ModifyContacts.Add(&Soften).Forget();
        Physics::ModifyFastContacts.Add(&Pass).Forget();
        return true;
    }();
    (void)hooked;
}

}  // namespace game
