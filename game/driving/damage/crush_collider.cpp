#include "game/driving/damage/crush_collider.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/physics/physics.h"
#include "engine/scene/mesh.h"
#include "game/driving/damage/damage_target.h"

using namespace engine;

namespace game {

static constexpr double kRebuildInterval = 0.25;  // seconds

CrushCollider::CrushCollider(MeshCollider& solid) : collider(&solid) {
    const Mesh* whole = solid.SharedMesh();
    if (!whole) return;
    mesh = &Mesh::Create(whole->Name() + "_Collider", whole->Data());
    rest = now = whole->Data().points;
    pressed.assign(rest.size(), 0);
}

CrushCollider::~CrushCollider() { Destroy(mesh.Get()); }

void CrushCollider::Press(const Dent& dent) {
    const float depth = Length(dent.push);
    bool moved = false;
    for (std::size_t i = 0; i < rest.size(); i++) {
        const float distance = Distance(rest[i], dent.centre);
        if (distance > dent.reach || pressed[i] >= dent.most) continue;
        const float share =
            std::min(Clamp01(1 - distance * dent.perMetre), (dent.most - pressed[i]) / std::max(depth, 1e-5f));
        now[i] += dent.push * share;
        pressed[i] += depth * share;
        moved |= share > 0;
    }
    if (moved) Rebuild();
}

void CrushCollider::Restore() {
    if (now == rest) return;
    now = rest;
    std::ranges::fill(pressed, 0.f);
    Rebuild();
}

void CrushCollider::Rebuild() {
    wanted = true;
    if (!baking) Baking().Forget();
}

Task<> CrushCollider::Baking() {
    struct Running {  // a failure must not block what comes later
        explicit Running(bool& flag) : flag(flag) { flag = true; }
        ~Running() { flag = false; }
        bool& flag;
    } const running(baking);
    while (wanted && mesh && collider) {
        wanted = false;
        mesh->Edit(Channels::Points).points = now;
        mesh->RecalculateBox();
        co_await Physics::Bake(mesh, collider->Convex());
        if (!mesh || !collider) co_return;
        collider->SetSharedMesh(nullptr);
        collider->SetSharedMesh(mesh.Get());
        co_await GameSeconds(kRebuildInterval);
    }
}

// ---- Contacts

namespace {

constexpr float CrushContactSoftImpulse = 500, CrushContactHardImpulse = 20000;  // N s a step
constexpr float CrushContactPointBudget = 4;  // more points than these share what they may push
constexpr float FlankMaxNormalY = 0.5f, FlankLift = 1, FlankMaxClimbSpeed = 5;

const DamageTarget* Crushable(const Collider& collider) {
    return collider.Modifiable() && !collider.AttachedBody() ? collider.Get<DamageTarget>() : nullptr;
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

void SoftenCrushContacts(MeshCollider& collider) {
    collider.SetModifiable(true);
    static const bool hooked = [] {
        Physics::ModifyContacts.Add(&Soften).Forget();
        Physics::ModifyFastContacts.Add(&Pass).Forget();
        return true;
    }();
    (void)hooked;
}

}  // namespace game
