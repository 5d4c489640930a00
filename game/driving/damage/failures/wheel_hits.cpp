// Blows that reach a truck through its wheels and axles.
#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/particles.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/scene/layers.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr float LooseWheelMinHit = 4, LooseWheelChance = 0.25f, LooseWheelChanceSim = 0.4f;
static constexpr double kStrikeInterval = 0.12;  // seconds, for each tyre and each axle

static bool Holds(uint32_t mask, int layer) { return mask >> layer & 1; }

void StrainSensors::PartCollision(const Collision& collision) {
    if (!truck_.Enabled() || !truck_.carController || collision.points.empty()) return;
    const auto hit = std::ranges::find_if(truck_.wheels, [&](const Ref<Wheel>& wheel) {
        return wheel && !wheel->broken && wheel->tireCollider.Get() == &collision.own;
    });
    const auto corner = int(hit - truck_.wheels.begin());
    if (hit == truck_.wheels.end() || corner >= int(nextWheelColliderHit_.size())) return;
    const Wheel& wheel = **hit;
    const Vec3 velocity = collision.relativeVelocity, point = collision.points[0].point;
    const float speed = std::max(std::abs(Dot(velocity, collision.points[0].normal)), 0.5f * Length(velocity));
    if (speed <= 1) return;
    const float power = speed * 0.08f;

    const Layers& layers = Layers::Instance();
    const int layer = collision.other.GetObject().Layer();
    const Vec3 centre = wheel.GetTransform().Position();
    const Vec3 right = truck_.carController->GetTransform().Right();
    const Vec3 inwards = Dot(right, truck_.carController->GetTransform().Position() - centre) < 0 ? -right : right;
    const bool onTyre = Dot(inwards, point - centre) <= std::max(0.65f * wheel.width, 0.35f);
    if (!onTyre) {
        if ((layers.ground | layers.wall | engine::Layers::Mask({"Backflip"})) >> layer & 1)
            HitAxle(corner / 2, corner, layer, power, point, velocity, &collision);
        return;
    }
    double& next = nextWheelColliderHit_[std::size_t(corner)];
    if (!(layers.wall >> layer & 1) || !Time::Reached(next)) return;
    next = Time::Now() + kStrikeInterval;
    HitWheel(wheel, layer, power, point, velocity, &collision);
}

void StrainSensors::HitAxle(int axle, int corner, int layer, float power, Vec3 point, Vec3 velocity,
                            const Collision* collision) {
    if (axle < 0 || axle > 1 || !Time::Reached(nextAxleColliderHit_[std::size_t(axle)])) return;
    nextAxleColliderHit_[std::size_t(axle)] = Time::Now() + kStrikeInterval;

    TruckImpact impact = ImpactOnWheel(corner, layer, power, point, velocity, collision);
    impact.axleStrike = true;
    impact.axleIndex = axle;
    board_.AddImpact(impact.power);
    using enum TruckFailureId;
    board_.Strain({Suspension, LinkRod, AxleBend, Differential, ChassisTwist, AxleOff}, impact);
}

void StrainSensors::HitWheel(const Wheel& wheel, int layer, float power, Vec3 point, Vec3 velocity,
                             const Collision* collision) {
    if (!truck_.wheelDamageEnabled || !truck_.Enabled()) return;
    truck_.hitCount++;
    SoundOfHit(wheel, layer, Length(velocity));
    DustOfHit(wheel, layer);
    if (!wheel.Enabled()) return;
    if (power < 0) Log::Warning("Negative Wheel Damage Detected: " + std::to_string(power), &truck_);

    const int corner = truck_.CornerOf(wheel);
    const TruckImpact impact = ImpactOnWheel(corner, layer, power, point, velocity, collision);
    board_.Forward(impact);

    // Sideways against a wall is worst.
    const bool onGround = Holds(Layers::Instance().ground, layer);
    float& damage = truck_.wheelDamage[std::size_t(corner)];
    damage += onGround ? power : power * (1 + 2.5f * Clamp01((impact.lateral - 2) / 7));
    if (damage >= truck_.maxWheelDamage) {
        board_.Raise(TruckFailureId::Wheel, TruckFailureParam::Pack(corner, 1), false, false);
    } else if (power >= LooseWheelMinHit && !lost_.IsLoose(corner)) {
        const float chance = truck_.severity == DamageSeverity::Sim ? LooseWheelChanceSim : LooseWheelChance;
        if (board_.RollChance(TruckFailureId::Wheel, corner, chance * damage / truck_.maxWheelDamage, true))
            board_.Raise(TruckFailureId::Wheel, TruckFailureParam::Pack(corner, 0), false, false);
    }
}

// How the blow runs through the wheel: towards the hub, along the axle, or the way it rolls.
static void PopulateWheelImpactLoads(TruckImpact& impact, const Wheel& wheel, const Collision* collision) {
    const Vec3 axle = wheel.GetTransform().Right();
    const Vec3 away = impact.point - wheel.GetTransform().Position(), fromAxle = away - axle * Dot(away, axle);
    const Vec3 radial = Dot(fromAxle, fromAxle) < 1e-4f ? wheel.GetTransform().Up() : Normalise(fromAxle);
    const Vec3 rolling = Normalise(Cross(axle, radial));

    Vec3 blow = impact.pointVelocity = impact.velocity;
    if (collision) {
        if (!collision->points.empty()) {
            const ContactPoint& first = collision->points[0];
            const Body* own = collision->own.AttachedBody();
            impact.normal = first.normal;
            impact.pointVelocity = own ? own->VelocityAt(first.point) : Vec3();
            if (collision->otherBody) impact.pointVelocity -= collision->otherBody->VelocityAt(first.point);
        }
        impact.impulse = collision->impulse;
        if (Dot(impact.impulse, impact.impulse) > 1e-4f) blow = impact.impulse;
        else if (Dot(impact.pointVelocity, impact.pointVelocity) > 1e-4f) blow = impact.pointVelocity;
    }
    if (Length(blow) <= 1e-4f) return;
    const Vec3 way = Normalise(blow);
    impact.radialLoad = std::abs(Dot(radial, way));
    impact.axialLoad = std::abs(Dot(axle, way));
    impact.longitudinalLoad = std::abs(Dot(rolling, way));
    const float lever = std::max(Length(fromAxle) / std::max(wheel.radius, 0.1f), 0.35f);
    impact.offAxisLoad = Clamp01((impact.axialLoad + 0.65f * impact.longitudinalLoad) * lever);
}

TruckImpact StrainSensors::ImpactOnWheel(int corner, int layer, float power, Vec3 point, Vec3 velocity,
                                         const Collision* collision) const {
    TruckImpact impact;
    impact.power = power * 6;
    impact.wheelIndex = corner;
    impact.layer = layer;
    impact.point = point;
    impact.velocity = velocity;
    impact.lateral = std::abs(Dot(velocity, truck_.GetTransform().Right()));
    if (const Wheel* wheel = truck_.WheelAt(corner)) {
        impact.steer = std::abs(wheel->steering);
        PopulateWheelImpactLoads(impact, *wheel, collision);
    }
    return impact;
}

void StrainSensors::SoundOfHit(const Wheel& wheel, int layer, float speed) const {
    const Layers& layers = Layers::Instance();
    const Vec3 at = wheel.GetTransform().Position();
    const Body* back = truck_.carController ? truck_.carController->back.Get() : nullptr;
    if (back && Length(back->Velocity()) > 2 && !Holds(layers.ground, layer)) SoundManager::PlayRandomMetalHitSmall(at);
    if (Holds(layers.ground | layers.wall, layer)) SoundManager::PlayRandomRubberHit(at);
    else if (Holds(layers.metal, layer)) SoundManager::PlayRandomMetalHitLarge(at, speed);
}

void StrainSensors::DustOfHit(const Wheel& wheel, int layer) const {
    const Body* back = truck_.AxleBody(1);
    const auto* axle = back ? back->Get<TruckBack>() : nullptr;
    if (!axle || truck_.CornerOf(wheel) < 2 || Length(back->Velocity()) <= 2 || !Holds(Layers::Instance().ground, layer))
        return;
    if (const auto& dust = truck_.CornerOf(wheel) == 2 ? axle->leftParticle : axle->rightParticle)
        dust->Settings().emits = true;
}

}  // namespace game
