// Turns contacts into dents.
#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/physics/query.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/give.h"
#include "game/driving/damage/scrapes/slide.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/tricks/trick_collision.h"
#include "game/framework/events/tagged_events.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr float kLightDent = 2.5f;  // m/s
static constexpr float kFarEndShare = 0.6f;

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
    shake_.Touched(true);
    if (!controller) TryScrape(collision);
}
void DamageTarget::OnCollisionExit(const Collision&) { shake_.Touched(false); }

void DamageTarget::DoCollision(bool fromNeighbour, const Collision& collision, bool skipNeighbourPropagation,
                               const DentChance& chance) {
    if (!started || !meshFilter || collision.points.empty()) return;
    if (ignoreSelf && &collision.OtherObject().GetTransform().Root() == &GetTransform().Root()) return;
    if (spares && spares(collision)) return;
    if (!fromNeighbour) {
        if (Time::Now() - lastCollision_ <= collisionRate) return;
        fallAwayCount_++;
        if (!skipNeighbourPropagation)
            for (const Ref<DamageTarget>& neighbour : neighbours)
                if (neighbour) neighbour->DoCollision(true, collision, false, chance);
        lastCollision_ = Time::Now();
    }

    const Vec3 normal = collision.points[0].normal;
    const float speed = std::abs(Dot(collision.relativeVelocity, normal));
    if (speed > kLightDent) BumpRattle(0.03f * speed);
    if (!suppressStructuralDamage) Dent(collision, normal, speed, chance);
    shake_.StartCompression(collision.points[0].point);
    const float fast = Length(collision.relativeVelocity);
    if (fast < 1) return;
    Bruise(collision, normal);
    hanging_.ShakePieces(collision.points[0].point, fast, speed / fast);
}

void DamageTarget::FallAwayWhenDue() {
    if (!isFallAway || fallen_ || fallAwayCount_ < fallAwayHits || !mesh_.body) return;
    fallen_ = true;
    BreakawayPart::Dangle(GetTransform(), *mesh_.body,
                          {.hingeAxis = Vec3::Up(),
                           .mass = 50,
                           .stiffness = 1,
                           .breakLoad = 10,
                           .despawnAfter = 12,
                           .breakForce = 9000,
                           .breakTorque = 4000});
    GetObject().SetTag("Debris");
}

// Paint suffers too: it is scraped where the two slide, and chipped where they only meet.
void DamageTarget::Bruise(const Collision& collision, Vec3 normal) {
    const Vec3 point = collision.points[0].point, velocity = collision.relativeVelocity;
    const Vec3 slide = velocity - normal * Dot(velocity, normal);
    if (Dot(slide, slide) > 0.25f) {
        ScrapeAt(point, Normalise(slide), normal, Length(slide), paint_.TransferTintFrom(collision.otherBody));
    } else if (Prepare()) {
        paint_.Chip(point, normal);
    }
}

// Two trucks that run into each other share the blow.
float DamageTarget::TruckToTruck(const Collision& collision, Vec3 normal) const {
    if (!mesh_.body || !paint_.OtherTruckPaint(collision.otherBody)) return 1;
    const float closing = -Dot(mesh_.body->Velocity(), normal) - Dot(collision.otherBody->Velocity(), normal);
    return 1 - 0.75f * Clamp01((closing - 1) / 5);
}

// Physics reports the corner that touched first, but a wall meets the whole nose: the corner of the hull farthest from that
// one which is about to touch as well.
static std::optional<Vec3> FarEndOfBlow(const Collision& collision) {
    constexpr float kNearlyTouches = 0.3f, kLeastApart = 0.9f;  // metres
    const auto* hull = dynamic_cast<const MeshCollider*>(&collision.own);
    if (!hull || !hull->Convex() || !hull->SharedMesh()) return {};
    const ContactPoint& first = collision.points[0];
    std::optional<Vec3> farthest;
    for (const Vec3 local : hull->SharedMesh()->Data().points) {
        const Vec3 corner = hull->GetTransform().PointToWorld(local);
        if (Dot(corner - first.point, first.normal) > kNearlyTouches) continue;
        if (Distance(corner, first.point) < (farthest ? Distance(*farthest, first.point) : kLeastApart)) continue;
        if (collision.other.Raycast({corner + first.normal * kNearlyTouches, -first.normal}, 2 * kNearlyTouches))
            farthest = corner;
    }
    return farthest;
}

void DamageTarget::Dent(const Collision& collision, Vec3 normal, float speed, const DentChance& chance) {
    struct Kind {
        float jitter, power, least, most;  // power is for each m/s, times a number between `least` and `most`
    };
    constexpr Kind kHeavy{0.22f, 0.035f, 0.85f, 1.3f}, kLight{0.6f, 0.016f, 0.6f, 1};
    const bool heavy = speed >= dentThreshold;
    if (!heavy && (speed <= kLightDent || heavyImpactsOnly)) return;

    const Kind& kind = heavy ? kHeavy : kLight;
    const Transform& place = GetTransform();
    Hit hit{.position = place.PointToLocal(collision.points[0].point),
            .direction = Normalise(place.DirectionToLocal(normal) + chance.jitter * kind.jitter),
            .normal = normal,
            .velocity = collision.relativeVelocity,
            .power = speed * kind.power * TruckToTruck(collision, normal) * collideMultiplier *
                     ground_.DirectionalCrushScale(normal) * Lerp(kind.least, kind.most, chance.power)};
    DeformMesh(hit);
    if (const auto farEnd = heavy && mesh_.body ? FarEndOfBlow(collision) : std::nullopt) {
        hit.position = place.PointToLocal(*farEnd);
        hit.power *= kFarEndShare;
        DeformMesh(hit);
    }
}

// ---- Scrapes

void DamageTarget::TryScrape(const Collision& collision) {
    if (!started || !meshFilter || (spares && spares(collision))) return;
    for (const ContactPoint& contact : collision.points)
        if (const auto slide = SlideAt(collision, contact))
            ScrapeAt(contact.point, Normalise(*slide), contact.normal, Length(*slide),
                     paint_.TransferTintFrom(collision.otherBody));
}

void DamageTarget::ScrapeAt(Vec3 point, Vec3 direction, Vec3 normal, float speed, Colour tint) {
    if (!Prepare()) return;
    paint_.Scrape(point, direction, normal, speed, tint);
    SlideDent(point, normal, speed);
    // Neighbours are dented too, or window panes would be left standing
    for (const Ref<DamageTarget>& neighbour : neighbours)
        if (neighbour) neighbour->SlideDent(point, normal, speed);
}

void DamageTarget::SlideDent(Vec3 point, Vec3 normal, float speed) {
    if (suppressStructuralDamage || heavyImpactsOnly || Time::Now() - lastSlideDeformTime_ < 0.08) return;
    lastSlideDeformTime_ = Time::Now();
    DeformMesh({.position = GetTransform().PointToLocal(point),
                .direction = GetTransform().DirectionToLocal(normal),
                .normal = normal,
                .velocity = {},
                .power = std::min(speed, 8.f) * 0.01f * collideMultiplier});
}

// ---- Below a wheel

// Where nothing gives way any more, the mesh is left alone until the contact moves on.
void DamageTarget::Collide(Vec3 point, Vec3 normal, Vec3 direction, float power, Vec3 velocity, bool fromNeighbour,
                           const Collider* by) {
    constexpr int kNeverDents = 6;
    if (!started || (by && by->GetObject().Layer() == kNeverDents)) return;
    if (!fromNeighbour) {
        if (Distance(point, lastSaturatedPoint_) < 0.2f || Time::Now() - lastCollision_ <= collisionRate) return;
        power *= Clamp01(float(Time::Now() - lastCollision_) / 0.3f);
        lastCollision_ = Time::Now();
        for (const Ref<DamageTarget>& neighbour : neighbours)
            if (neighbour) neighbour->Collide(point, normal, direction, power, velocity, true, by);
    }
    if (const auto* prize = by ? Get<TrickCollision>() : nullptr) prize->Report(*by, power);
    const bool gaveWay = DeformMesh({.position = GetTransform().PointToLocal(point),
                                     .direction = direction,
                                     .normal = normal,
                                     .velocity = velocity,
                                     .power = std::abs(power) * collideMultiplier * ground_.DirectionalCrushScale(normal)});
    if (fromNeighbour) return;
    lastSaturatedPoint_ = gaveWay ? kNowhere : point;
    shake_.StartCompression(point);
}

void DamageTarget::OnWheelContact(const WheelContact& wheel) {
    constexpr float kCrushes = 0.035f;
    if (!Prepare()) return;
    mesh_.ridden = true;
    if (auto* reactor = Get<ImpactReactor>()) reactor->React(wheel.point, wheel.load);
    ground_.ApplyWheelElastic(wheel.point, wheel.normal, wheel.load);

    const float crush =
        std::max(wheel.descent - 0.05f, 0.f) * wheelCrushDescentGain + std::clamp(wheel.load, 0.f, 3.f) * wheelCrushLoadGain;
    if (crush <= kCrushes || Time::Now() - lastWheelCrushBang_ < wheelCrushBangCooldown) return;
    lastWheelCrushBang_ = Time::Now();
    SoundManager::PlayRandomMetalHitLarge(wheel.point, Length(wheel.velocity));
    TaggedEvents::Invoke("FireworkTrigger", "ObjectCollision");
    const Vec3 push = (wheel.hub - wheel.point) * wheelCrushSideways - wheel.normal;
    Collide(wheel.point, wheel.normal, Normalise(GetTransform().DirectionToLocal(push)), crush, wheel.velocity, false,
            wheel.tyre);
}

}  // namespace game
