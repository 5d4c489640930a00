#include "game/driving/damage/damage_controller.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/scrapes/slide.h"
#include "game/driving/failures/long_ago.h"
#include "game/driving/hud/damage_indicator.h"
#include "game/driving/hud/failure_feed.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/feats.h"
#include "game/driving/vehicle/truck_marks.h"
#include "game/driving/vehicle/truck_rig.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr double kDentInterval = 0.02, kScrapeInterval = 0.04, kPiecesInterval = 0.15;  // seconds

TruckRoot* DamageController::Car() const { return carController.Get(); }

void DamageController::Add(DamageTarget& target) {
    if (std::ranges::count(damageTargets_, Ref<DamageTarget>(&target))) return;
    damageTargets_.push_back(&target);
    target.controller = this;
}

void DamageController::Remove(DamageTarget& target) {
    if (std::erase(damageTargets_, Ref<DamageTarget>(&target))) target.controller = nullptr;
}

float DamageController::Total() const {
    float sum = 0;
    int counted = 0;
    for (const Ref<DamageTarget>& target : damageTargets_) {
        const float total = target ? target->Total() : kInfinity;
        if (!std::isfinite(total)) continue;
        sum += total;
        counted++;
    }
    return counted ? sum / float(counted) : 0;
}

bool DamageController::NeedsRepair() const {
    const auto scraped = [](const Ref<DamageTarget>& target) { return target && target->HasScrapeWear(); };
    return Total() > 0 || std::ranges::any_of(damageTargets_, scraped) || !GetLatchedFailures().empty();
}

std::optional<DamageController::Anchored> DamageController::TryRegisterAnchor(Vec3 point, int samples, float release) {
    DamageTarget* nearest = nullptr;
    float least = kInfinity;
    for (DamageTarget* target : GetTransform().Root().GetAll<DamageTarget>(Where::Below, Inactive::Include))
        if (const auto away = target->TryNearestVertexDistanceSqr(point); away && *away < least)
            nearest = target, least = *away;
    const BodyAnchor anchor = nearest ? nearest->RegisterAnchor(point, samples, release) : BodyAnchor();
    if (!anchor.IsValid()) return {};
    return Anchored{nearest, anchor};
}

// ---- Hits on the body

// Throws dust and pieces off what the truck hits, except for flat ground, which raises dust of its own.
void DamageController::ThrowPieces(const Collision& collision) {
    constexpr float kLeast = 4, kSteep = 0.6f;  // m/s; y of a normal: flatter things are ground
    if (collision.points.empty() || !Time::Reached(nextPiecesTime_)) return;
    const auto& [point, normal] = std::pair(collision.points[0].point, collision.points[0].normal);
    const float speed = std::abs(Dot(collision.relativeVelocity, normal));
    if (speed < kLeast || (!collision.otherBody && normal.y > kSteep)) return;
    nextPiecesTime_ = Time::Now() + kPiecesInterval;
    ScrapeFX::Crash(point, normal, speed);
}

void DamageController::BodyCollision(const Collision& collision) {
    const bool fromAnother = !collision.other.GetTransform().IsUnder(GetTransform());
    if (fromAnother) hitCount++;
    if (collision.otherBody) onRigidbodyCollision.Raise(*collision.otherBody);
    // The peer that drives the truck reports its dents
    const bool isDentedElsewhere = !Enabled() && Car() && Car()->isRemoteProxy;
    if (fromAnother && !isDentedElsewhere && Time::Reached(nextBodyCollisionTime_)) {
        nextBodyCollisionTime_ = Time::Now() + kDentInterval;
        const DentChance chance = DentChance::Draw();
        for (const Ref<DamageTarget>& target : damageTargets_)
            if (target) target->DoCollision(false, collision, true, chance);
    }
    if (fromAnother) ThrowPieces(collision);
    if (!Enabled()) return;

    TruckImpact impact;
    impact.layer = collision.other.GetObject().Layer();
    impact.velocity = collision.relativeVelocity;
    impact.point = GetTransform().Position();
    if (!collision.points.empty()) {
        impact.point = collision.points[0].point;
        impact.normal = collision.points[0].normal;
    }
    const Body* own = collision.own.AttachedBody();
    if (own) impact.pointVelocity = own->VelocityAt(impact.point);
    if (collision.otherBody) impact.pointVelocity -= collision.otherBody->VelocityAt(impact.point);
    if (Length(impact.pointVelocity) < 0.01f) impact.pointVelocity = impact.velocity;
    impact.power = std::max(Length(impact.velocity), Length(impact.pointVelocity)) * FailureBoard::kPowerPerSpeed;
    impact.impulse = collision.impulse;
    board_.Forward(impact);
}

// Sliding along something, in each step. Where the truck only presses, nothing is scraped.
void DamageController::BodyScrape(const Collision& collision) {
    if (damageTargets_.empty() || collision.points.empty() || !Time::Reached(nextBodyScrapeTime_)) return;
    nextBodyScrapeTime_ = Time::Now() + kScrapeInterval;
    Vec3 points, normals;
    int scraped = 0;
    float fastest = 0;  // m/s
    for (const ContactPoint& contact : collision.points) {
        const auto slide = SlideAt(collision, contact);
        if (!slide) continue;
        DamageTarget* nearest = nullptr;
        for (const Ref<DamageTarget>& target : damageTargets_) {
            if (!target || !target->started) continue;
            const auto away = [&](const DamageTarget& part) {
                return Distance(part.GetTransform().Position(), contact.point);
            };
            if (!nearest || away(*target) < away(*nearest)) nearest = target.Get();
        }
        if (!nearest) continue;
        nearest->ScrapeAt(contact.point, Normalise(*slide), contact.normal, Length(*slide), {});
        scraped++;
        points += contact.point;
        normals += contact.normal;
        fastest = std::max(fastest, Length(*slide));
    }
    if (carController && fastest > 1 && Dot(normals, normals) > 1e-6f)
        carController->marks->AddBodyScuff(points / float(scraped), Normalise(normals), fastest);
}

void DamageController::RattleBody(float amount) {
    if (Time::Now() - lastWheelJolt_ < 0.08) return;
    lastWheelJolt_ = Time::Now();
    for (const Ref<DamageTarget>& target : damageTargets_)
        if (target) target->BumpRattle(amount);
}

// ---- Wheels and axles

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

Body* DamageController::AxleBody(int axle) const {
    return carController ? (axle == 0 ? carController->front : carController->back).Get() : nullptr;
}
ConfigurableJoint* DamageController::AxleJoint(int axle) const {
    return carController ? (axle == 0 ? carController->cFront : carController->cBack).Get() : nullptr;
}

void DamageController::WheelCollision(const Wheel& wheel, int layer, float power) {
    const Body* back = carController ? carController->back.Get() : nullptr;
    sensors_.HitWheel(wheel, layer, power, wheel.GetTransform().Position(), back ? back->Velocity() : Vec3(), nullptr);
}

void DamageController::RemoveDamage(int amount) {
    for (float& damage : wheelDamage)
        if (damage > maxWheelDamage / 2) damage = std::clamp(damage - float(amount), 0.f, float(maxWheelDamage));
}

Wheel* DamageController::RemoveWheel(int corner, bool broadcast, float sparks) {
    const Wheel* wheel = WheelAt(corner);
    const bool comesOff = wheel && !wheel->broken;
    Wheel* const removed = lostWheels_.Remove(corner, sparks);
    if (comesOff && destroyedWheels > 2 && carController) ReportFeat(*carController, "LOSEWHEELS");
    if (comesOff && broadcast) onTruckWheelRemovedAction.Raise(uint8_t(corner));
    return removed;
}

void DamageController::OnDestroyWheels() {
    for (const Ref<Wheel>& wheel : wheels)
        if (wheel) Destroy(&wheel->GetObject());
}

// ---- Failures

std::vector<TruckFailure> DamageController::GetLatchedFailures() const {
    std::vector<TruckFailure> failures;
    for (int corner = 0; corner < int(wheels.size()); corner++) {
        const Wheel* wheel = WheelAt(corner);
        const bool off = wheel && wheel->broken;
        if (off || lostWheels_.IsLoose(corner))
            failures.push_back({uint8_t(TruckFailureId::Wheel), TruckFailureParam::Pack(corner, off)});
    }
    for (const TruckFailure& failure : board_.Latched()) failures.push_back(failure);
    return failures;
}

void DamageController::ApplyLatchedFailures(std::span<const TruckFailure> failures) {
    const LongAgo longAgo;
    for (const TruckFailure& failure : failures)
        if (failure.id < kFailureKinds) ApplyFailure(TruckFailureId(failure.id), failure.param);
}

// ---- Each physics step

// Prepares sounds and effects, which would otherwise be made in the middle of the first crash and stall the game.
void DamageController::OnStart() {
    SoundManager::Prewarm();
    ScrapeFX::Prewarm();
}

void DamageController::OnPhysics() {
    if (!carController || !carController->isInit || wheels.empty()) return;
    lostAxles_.OnPhysics();
    sensors_.Sample();
}

// ---- Repair

void DamageController::ResetFailures() {
    board_.ResetModules();
    lostAxles_.ClearAllSag();
    for (int corner = 0; corner < int(wheels.size()); corner++)
        if (!lostAxles_.TookWheel(corner)) RestoreWheel(corner);
    const bool lostAxle = lostAxles_.IsOff(0) || lostAxles_.IsOff(1);
    for (int axle : {0, 1})
        if (lostAxles_.IsOff(axle)) RestoreAxle(axle);
    if (lostAxle && carController) carController->rig->RebuildSuspensionJoints();

    if (board_.ShownOnHud()) TruckFailureFeed::NotifyRepaired();
    onRepaired.Raise();
    wheelDamage = {};
    hitCount = 0;
    sensors_.Reset();
    lostWheels_.TightenAll();
    board_.Reset();
    if (board_.ShownOnHud()) TruckDamageIndicator::NotifyRepaired();
}

void DamageController::OnDestroy() {
    board_.OnDestroy();
    lostWheels_.OnDestroy();
    lostAxles_.OnDestroy();
}

void DamageController::Describe(Type<DamageController>& t) {
    t.Name("DamageController").Base<Behaviour>();
    t.Field("wheels", &DamageController::wheels);
    t.Field("carController", &DamageController::carController);
    t.Field("failureProneness", &DamageController::failureProneness);
    t.Field("minFailureWear", &DamageController::minFailureWear);
    t.Method("RemoveDamage", &DamageController::RemoveDamage).Takes({"amount"});
    t.Method("ApplyWheelLoose", &DamageController::ApplyWheelLoose).Takes({"corner"});
    t.Method("RestoreWheel", &DamageController::RestoreWheel).Takes({"corner"});
    t.Method("DetachAxle", &DamageController::DetachAxle).Takes({"axle"});
    t.Method("RestoreAxle", &DamageController::RestoreAxle).Takes({"axle"});
    t.Method("ResetFailures", &DamageController::ResetFailures);
    t.Method("RemoveWheel", [](DamageController& truck, int corner) { truck.RemoveWheel(corner, true); }).Takes({"corner"});
    t.Method("RaiseFailure", [](DamageController& truck, TruckFailureId failure, int place, int stage) {
         truck.RaiseFailure(failure, TruckFailureParam::Pack(place, stage), true);
     }).Takes({"failure", "place", {"stage", 0}});
    t.Method("Repair", [](DamageController& truck) {
        DamageTarget::Repair(nullptr, truck.GetTransform().Root().GetAll<DamageTarget>(Where::Below, Inactive::Include));
    });
    t.Method("Total", &DamageController::Total);
    t.Method("RattleBody", &DamageController::RattleBody).Takes({"amount"});
    t.Method("NeedsRepair", &DamageController::NeedsRepair);
}

}  // namespace game
