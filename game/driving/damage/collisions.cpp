// From a contact to a dent.
#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/scrapes/scrape_paint_mask.h"

using namespace engine;

namespace game {

static constexpr float kLightDent = 2.5f;  // m/s

DentChance DentChance::Draw() {
    Random& chance = Random::Shared();
    const Vec3 jitter = chance.InSphere();
    return {jitter, chance.Range(0.f, 1.f)};
}

// A truck's controller hears of this collision too, and tells all parts of the truck at once.
void DamageTarget::OnCollisionEnter(const Collision& collision) {
    if (!controller) DoCollision(false, collision, false);
}
void DamageTarget::OnCollisionStay(const Collision& collision) {
    if (!controller) TryScrape(collision);
}

void DamageTarget::DoCollision(bool fromNeighbour, const Collision& collision, bool skipNeighbourPropagation,
                               const DentChance& chance) {
    if (!started || !meshFilter || collision.points.empty()) return;
    if (ignoreSelf && &collision.OtherObject().GetTransform().Root() == &GetTransform().Root()) return;
    if (!fromNeighbour) {
        if (Time::Now() - lastCollision <= collisionRate) return;
        if (!skipNeighbourPropagation)
            for (const Ref<DamageTarget>& neighbour : neighbours)
                if (neighbour) neighbour->DoCollision(true, collision, false, chance);
        lastCollision = Time::Now();
    }

    const Vec3 normal = collision.points[0].normal;
    const float speed = std::abs(Dot(collision.relativeVelocity, normal));
    if (speed > kLightDent) BumpRattle(0.03f * speed);
    if (!suppressStructuralDamage) Dent(collision, normal, speed, chance);
    const float fast = Length(collision.relativeVelocity);
    if (fast < 1) return;
    Bruise(collision, normal);
    ShakePanels(collision.points[0].point, fast, speed / fast);
}

// Where nothing gives way any more, it is left alone until the contact moves on.
void DamageTarget::Collide(Vec3 point, Vec3 normal, Vec3 direction, float power, Vec3 velocity, bool fromNeighbour,
                           const Collider* by) {
    constexpr int kNeverDents = 6;
    if (!started || (by && by->GetObject().Layer() == kNeverDents)) return;
    if (!fromNeighbour) {
        if (Distance(point, _lastSaturatedPoint) < 0.2f || Time::Now() - lastCollision <= collisionRate) return;
        lastCollision = Time::Now();
        for (const Ref<DamageTarget>& neighbour : neighbours)
            if (neighbour) neighbour->Collide(point, normal, direction, power, velocity, true, by);
    }
    const bool gaveWay = DeformMesh({.position = GetTransform().PointToLocal(point),
                                     .direction = direction,
                                     .normal = normal,
                                     .velocity = velocity,
                                     .power = std::abs(power) * collideMultiplier * DirectionalCrushScale(normal)});
    if (!fromNeighbour) _lastSaturatedPoint = gaveWay ? Vec3{0, -99999, 0} : point;
}

float DamageTarget::DirectionalCrushScale(Vec3 normal) const {
    if (_effectiveSideCrushScale >= 1) return 1;
    const float up = Normalise(GetTransform().DirectionToLocal(normal)).y;
    return Lerp(_effectiveSideCrushScale, 1, (up - 0.35f) / 0.4f);
}

// Paint suffers too: it is scraped where the two slide, and chipped where they only meet.
void DamageTarget::Bruise(const Collision& collision, Vec3 normal) {
    const Vec3 point = collision.points[0].point, velocity = collision.relativeVelocity;
    const Vec3 slide = velocity - normal * Dot(velocity, normal);
    if (Dot(slide, slide) > 0.25f) {
        ScrapeAt(point, Normalise(slide), normal, Length(slide), TransferTintFrom(collision.otherBody));
    } else if (_scrapePaint) {
        const Transform& place = GetTransform();
        const auto shell = SnapToShell(place.PointToLocal(point), place.DirectionToLocal(normal), 0.7225f);
        if (shell) _scrapePaint->Enqueue(place.PointToWorld(shell->point), {}, normal, false);
    }
}

// Two trucks that run into each other share the blow.
float DamageTarget::TruckToTruck(const Collision& collision, Vec3 normal) const {
    if (!body || !OtherTruckPaint(collision.otherBody)) return 1;
    const float closing = -Dot(body->Velocity(), normal) - Dot(collision.otherBody->Velocity(), normal);
    return 1 - 0.75f * Clamp01((closing - 1) / 5);
}

void DamageTarget::Dent(const Collision& collision, Vec3 normal, float speed, const DentChance& chance) {
    struct Kind {
        float jitter, power, least, most;  // power: for each m/s, times something between the last two
    };
    constexpr Kind kHeavy{0.22f, 0.035f, 0.85f, 1.3f}, kLight{0.6f, 0.016f, 0.6f, 1};
    const bool heavy = speed >= dentThreshold;
    if (!heavy && (speed <= kLightDent || heavyImpactsOnly)) return;

    const Kind& kind = heavy ? kHeavy : kLight;
    const Transform& place = GetTransform();
    DeformMesh({.position = place.PointToLocal(collision.points[0].point),
                .direction = Normalise(place.DirectionToLocal(normal) + chance.jitter * kind.jitter),
                .normal = normal,
                .velocity = collision.relativeVelocity,
                .power = speed * kind.power * TruckToTruck(collision, normal) * collideMultiplier *
                         DirectionalCrushScale(normal) * Lerp(kind.least, kind.most, chance.power)});
}

}  // namespace game
