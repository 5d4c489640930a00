// Hits on wheels, and wheels that come off.
#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/particles.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/store/achievements.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/loose_wheel_wobble.h"
#include "game/driving/failures/wheel_scrape_sparks.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/scene/layers.h"
#include "game/shell/generator.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

constexpr float LooseWheelMinHit = 4, LooseWheelChance = 0.25f, LooseWheelChanceSim = 0.4f;
constexpr int kBareRimLayer = 31;
constexpr const char* kLooseTyre = "LooseTyre";

bool Holds(uint32_t mask, int layer) { return mask >> layer & 1; }

// What a wheel has for a collider is its bare rim. One that is off still has its tyre, and rolls on that: a drum along x.
void AddTyre(Wheel& wheel) {
    constexpr int kSides = 16;
    MeshData drum;
    for (int i = 0; i < kSides; i++) {
        const float angle = float(i) * 360 / kSides * kRadians;
        const float y = std::cos(angle) * wheel.radius, z = std::sin(angle) * wheel.radius;
        for (float side : {-0.5f, 0.5f}) drum.points.push_back({side * wheel.width, y, z});
        const auto now = uint32_t(2 * i), next = uint32_t(2 * ((i + 1) % kSides));
        for (uint32_t corner : {now, next, now + 1, next, next + 1, now + 1}) drum.indices.push_back(corner);
    }
    SceneObject& tyre = SceneObject::Create(kLooseTyre, &wheel.GetTransform());
    tyre.SetLayer(kBareRimLayer);
    auto& hull = tyre.Add<MeshCollider>();
    hull.SetConvex(true);
    hull.SetSharedMesh(&Mesh::Create(kLooseTyre, std::move(drum)));
}

void RemoveTyre(Wheel& wheel) {
    Transform* tyre = wheel.GetTransform().Find(kLooseTyre);
    if (!tyre) return;
    Destroy(tyre->Get<MeshCollider>()->SharedMesh());
    Destroy(&tyre->GetObject());
}

}  // namespace

Wheel* DamageController::WheelAt(int corner) const {
    return corner >= 0 && corner < int(wheels.size()) ? wheels[std::size_t(corner)].Get() : nullptr;
}
int DamageController::CornerOf(const Wheel& wheel) const { return std::max(int(wheel.wheelPos) - 1, 0); }

int DamageController::RandomLiveWheelPoint() const {
    const int count = std::min(int(wheels.size()), 4);
    if (!count) return 0;
    const int first = Random::Shared().Range(0, count);
    for (int i = 0; i < count; i++)
        if (const Wheel* wheel = WheelAt((first + i) % count); wheel && !wheel->broken) return (first + i) % count;
    return first;
}

// ---- Hits

void DamageController::WheelCollision(const Wheel& wheel, int layer, float power) {
    const Body* back = carController ? carController->back.Get() : nullptr;
    WheelCollision(wheel, layer, power, wheel.GetTransform().Position(), back ? back->Velocity() : Vec3(), nullptr);
}

void DamageController::WheelCollision(const Wheel& wheel, int layer, float power, Vec3 point, Vec3 velocity,
                                      const Collision* collision) {
    if (!wheelDamageEnabled || !Enabled()) return;
    hitCount++;
    SoundOfHit(wheel, layer);
    DustOfHit(wheel, layer);
    if (!wheel.Enabled()) return;
    if (power < 0) Log::Warning("Negative Wheel Damage Detected: " + std::to_string(power), this);

    const int corner = CornerOf(wheel);
    const TruckImpact impact = ImpactOnWheel(corner, layer, power, point, velocity, collision);
    ForwardImpact(impact);

    // Sideways against a wall is worst.
    const bool onGround = Holds(Layers::Instance().ground, layer);
    float& damage = wheelDamage[std::size_t(corner)];
    damage += onGround ? power : power * (1 + 2.5f * Clamp01((impact.lateral - 2) / 7));
    if (damage >= maxWheelDamage) {
        Raise(TruckFailureId::Wheel, TruckFailureParam::Pack(corner, 1), false, false);
    } else if (power >= LooseWheelMinHit && !_looseWheels.contains(corner)) {
        const float chance = Severity == DamageSeverity::Sim ? LooseWheelChanceSim : LooseWheelChance;
        if (RollFailureChance(TruckFailureId::Wheel, corner, chance * damage / maxWheelDamage, true))
            Raise(TruckFailureId::Wheel, TruckFailureParam::Pack(corner, 0), false, false);
    }
}

TruckImpact DamageController::ImpactOnWheel(int corner, int layer, float power, Vec3 point, Vec3 velocity,
                                            const Collision* collision) const {
    TruckImpact impact;
    impact.power = power * 6;
    impact.wheelIndex = corner;
    impact.layer = layer;
    impact.point = point;
    impact.velocity = velocity;
    impact.lateral = std::abs(Dot(velocity, GetTransform().Right()));
    if (const Wheel* wheel = WheelAt(corner)) {
        impact.steer = std::abs(wheel->steering);
        PopulateWheelImpactLoads(impact, *wheel, collision);
    }
    return impact;
}

void DamageController::SoundOfHit(const Wheel& wheel, int layer) const {
    const Layers& layers = Layers::Instance();
    const Vec3 at = wheel.GetTransform().Position();
    const Body* back = carController ? carController->back.Get() : nullptr;
    if (back && Length(back->Velocity()) > 2 && !Holds(layers.ground, layer)) SoundManager::PlayRandomMetalHitSmall(at);
    if (Holds(layers.ground | layers.wall, layer)) SoundManager::PlayRandomRubberHit(at);
    else if (Holds(layers.metal, layer)) SoundManager::PlayRandomMetalHitLarge(at);
}

void DamageController::DustOfHit(const Wheel& wheel, int layer) const {
    const Body* back = AxleBody(1);
    const auto* axle = back ? back->Get<TruckBack>() : nullptr;
    if (!axle || CornerOf(wheel) < 2 || Length(back->Velocity()) <= 2 || !Holds(Layers::Instance().ground, layer)) return;
    if (const auto& dust = CornerOf(wheel) == 2 ? axle->leftParticle : axle->rightParticle) dust->Settings().emits = true;
}

// How the blow runs through the wheel: towards the hub, along the axle, or the way it rolls.
void DamageController::PopulateWheelImpactLoads(TruckImpact& impact, const Wheel& wheel, const Collision* collision) const {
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

void DamageController::RemoveDamage(int amount) {
    for (float& damage : wheelDamage)
        if (damage > maxWheelDamage / 2) damage = std::clamp(damage - float(amount), 0.f, float(maxWheelDamage));
}

// ---- Loss

void DamageController::ApplyWheelLoose(int corner) {
    Wheel* wheel = WheelAt(corner);
    if (!wheel || wheel->broken || _looseWheels.contains(corner) || !wheel->tireModel) return;
    auto& wobble = wheel->tireModel->GetOrAdd<LooseWheelWobble>();
    wobble.Init(*wheel);
    SetSteerFactor(TruckFailureId::Wheel, corner, LooseWheelWobble::SteerFactor);
    _looseWheels[corner] = &wobble;
}

// What a wheel that is off has in common, with or without its axle.
void DamageController::TakeOff(int corner, Wheel& wheel) {
    const Transform& place = wheel.GetTransform();
    WheelOffState& state = _wheelOffState[corner];
    state.parent = place.Parent();
    state.localPosition = place.LocalPosition();
    state.localRot = place.LocalRotation();
    if (const auto loose = _looseWheels.find(corner); loose != _looseWheels.end()) {
        DestroyNow(loose->second.Get());
        SetSteerFactor(TruckFailureId::Wheel, corner, 1);
        _looseWheels.erase(loose);
    }
    destroyedWheels++;
    if (CapsuleCollider* tyre = wheel.tireCollider.Get()) {
        state.tireTrigger = tyre->Trigger();
        state.tireMat = tyre->Material();
        tyre->SetTrigger(false);
        tyre->SetMaterial(&Generator::Trucks::AxleGrind());
    }
    if (MeshCollider* rim = wheel.tireOffCollider.Get()) {
        state.offEnabled = rim->Enabled();
        state.offLayer = rim->GetObject().Layer();
        state.offMat = rim->Material();
        rim->GetObject().SetLayer(kBareRimLayer);
        rim->SetMaterial(&Generator::Trucks::AxleGrind());
        rim->SetEnabled(true);
    }
    AddTyre(wheel);
    wheel.SetEnabled(false);
    wheel.DeInitialise();
    wheel.broken = true;
    wheel.onGroundDown = false;
    for (const auto& module : _modules) module->OnWheelRemoved(corner);
    if (carController && carController->drivetrain) carController->drivetrain->RecalculateDrivetrainFraction();
}

void DamageController::PutBack(int corner, Wheel& wheel, Body& on) {
    RemoveTyre(wheel);
    if (const auto found = _wheelOffState.find(corner); found != _wheelOffState.end()) {
        const WheelOffState& state = found->second;
        Destroy(state.stub.Get());
        if (state.parent) wheel.GetTransform().SetParent(state.parent.Get(), Keep::Local);
        wheel.GetTransform().SetLocalPose(state.localPosition, state.localRot);
        if (CapsuleCollider* tyre = wheel.tireCollider.Get()) {
            tyre->SetTrigger(state.tireTrigger);
            tyre->SetMaterial(state.tireMat.Get());
        }
        if (MeshCollider* rim = wheel.tireOffCollider.Get()) {
            rim->SetEnabled(state.offEnabled);
            rim->GetObject().SetLayer(state.offLayer);
            rim->SetMaterial(state.offMat.Get());
        }
        _wheelOffState.erase(found);
    }
    wheel.broken = false;
    wheel.SetEnabled(true);
    wheel.Initialise(&on, true);
    destroyedWheels = std::max(0, destroyedWheels - 1);
    if (carController->drivetrain) carController->drivetrain->RecalculateDrivetrainFraction();
}

// The bare hub throws sparks where it drags.
void DamageController::LeaveStub(WheelOffState& state, const Wheel& wheel) {
    if (!state.parent) return;
    state.stub = &SceneObject::Create("WheelStub", state.parent.Get());
    state.stub->GetTransform().SetLocalPosition(state.localPosition);
    WheelScrapeSparks::Create("WheelStubScrape", state.stub->GetTransform(),
                              {.radius = std::max(0.6f * wheel.radius, 0.25f), .sparkAmount = 0.25f, .dustScale = 6});
}

Wheel* DamageController::RemoveWheel(int corner, bool broadcast, float sparks) {
    Wheel* const wheel = WheelAt(corner);
    if (!wheel || wheel->broken) return wheel;
    OnWheelDetached.Raise(corner);
    NotifyFailureHud(TruckFailureId::Wheel, TruckFailureParam::Pack(corner, 1));

    Transform& place = wheel->GetTransform();
    const Body* const from = wheel->body.Get();
    const Vec3 velocity = from ? from->VelocityAt(place.Position()) : Vec3();
    const Vec3 spin = (from ? from->Spin() : Vec3()) + place.Right() * wheel->angularVelocity;
    const float mass = wheel->mass;

    TakeOff(corner, *wheel);
    place.SetParent(nullptr, Keep::World);
    auto& body = wheel->GetObject().Add<Body>();
    body.SetMass(mass);
    body.SetInterpolated(true);
    body.SetSpin(spin);
    body.SetVelocity(velocity);
    wheel->GetObject().Add<DetachedWheelSeparationGuard>().Init(GetTransform());
    BreakawayPart::PlayBreakFx(place.Position());
    if (sparks > 0) ScrapeFX::Sparks(place.Position(), {0, -1, 0}, sparks);
    LeaveStub(_wheelOffState[corner], *wheel);
    if (destroyedWheels > 2) Database::ReportAchievement("LOSEWHEELS");

    if (broadcast) OnTruckWheelRemovedAction.Raise(uint8_t(corner));
    return wheel;
}

void DamageController::RestoreWheel(int corner) {
    Wheel* const wheel = WheelAt(corner);
    if (!wheel || !wheel->broken || !carController) return;
    SceneObject& object = wheel->GetObject();
    Destroy(object.Get<BreakawayPartBody>());
    DestroyNow(object.Get<DetachedWheelSeparationGuard>());  // later, it would let the fitted wheel collide with the body
    Destroy(object.Get<Joint>());
    Destroy(object.Get<Body>());
    PutBack(corner, *wheel, corner < 2 ? *carController->front : *carController->back);
}

void DamageController::OnDestroyWheels() {
    for (const Ref<Wheel>& wheel : wheels)
        if (wheel) Destroy(&wheel->GetObject());
}

}  // namespace game
