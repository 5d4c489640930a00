#include "game/driving/damage/damage_controller.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/scrapes/slide.h"
#include "game/driving/failures/loose_wheel_wobble.h"
#include "game/driving/hud/damage_indicator.h"
#include "game/driving/hud/failure_feed.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr double kDentInterval = 0.02, kScrapeInterval = 0.04;  // seconds

CarController* DamageController::Car() const { return carController.Get(); }

void DamageController::Add(DamageTarget& target) {
    if (std::ranges::count(damageTargets, Ref<DamageTarget>(&target))) return;
    damageTargets.push_back(&target);
    target.controller = this;
}

void DamageController::Remove(DamageTarget& target) {
    if (std::erase(damageTargets, Ref<DamageTarget>(&target))) target.controller = nullptr;
}

float DamageController::Total() const {
    float sum = 0;
    int counted = 0;
    for (const Ref<DamageTarget>& target : damageTargets) {
        const float total = target ? target->Total() : kInfinity;
        if (!std::isfinite(total)) continue;
        sum += total;
        counted++;
    }
    return counted ? sum / float(counted) : 0;
}

bool DamageController::NeedsRepair() const {
    const auto scraped = [](const Ref<DamageTarget>& target) { return target && target->HasScrapeWear(); };
    return Total() > 0 || std::ranges::any_of(damageTargets, scraped) || !GetLatchedFailures().empty();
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

void DamageController::BodyCollision(const Collision& collision) {
    const bool fromAnother = !collision.other.GetTransform().IsUnder(GetTransform());
    if (fromAnother) hitCount++;
    if (collision.otherBody) OnRigidbodyCollision.Raise(*collision.otherBody);
    const bool isDentedElsewhere = !Enabled() && Car() && Car()->IsRemoteProxy;  // its peer tells of every dent
    if (fromAnother && !isDentedElsewhere && Time::Reached(_nextBodyCollisionTime)) {
        _nextBodyCollisionTime = Time::Now() + kDentInterval;
        const DentChance chance = DentChance::Draw();
        for (const Ref<DamageTarget>& target : damageTargets)
            if (target) target->DoCollision(false, collision, true, chance);
    }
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
    impact.power = std::max(Length(impact.velocity), Length(impact.pointVelocity)) * kPowerPerSpeed;
    impact.impulse = collision.impulse;
    ForwardImpact(impact);
}

// Sliding along something, in each step. Where the truck only presses, nothing is scraped.
void DamageController::BodyScrape(const Collision& collision) {
    if (damageTargets.empty() || collision.points.empty() || !Time::Reached(_nextBodyScrapeTime)) return;
    _nextBodyScrapeTime = Time::Now() + kScrapeInterval;
    Vec3 points, normals;
    int scraped = 0;
    float fastest = 0;  // m/s
    for (const ContactPoint& contact : collision.points) {
        const auto slide = SlideAt(collision, contact);
        if (!slide) continue;
        DamageTarget* nearest = nullptr;
        for (const Ref<DamageTarget>& target : damageTargets) {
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
        carController->AddBodyScuff(points / float(scraped), Normalise(normals), fastest);
}

void DamageController::ForwardImpact(const TruckImpact& impact) {
    hardDriving.AddImpact(impact.power);
    for (const auto& module : _modules) module->OnImpact(impact);
}

void DamageController::Strain(Kinds kinds, const TruckImpact& impact) {
    for (const TruckFailureId id : kinds)
        if (ITruckFailureModule* module = GetModule(id)) module->OnImpact(impact);
}

void DamageController::RattleBody(float amount) {
    if (Time::Now() - _lastWheelJolt < 0.08) return;
    _lastWheelJolt = Time::Now();
    for (const Ref<DamageTarget>& target : damageTargets)
        if (target) target->BumpRattle(amount);
}

// ---- Each physics step

// What is made on first use must not be made in the middle of the first crash.
void DamageController::OnStart() {
    SoundManager::Prewarm();
    ScrapeFX::Prewarm();
}

void DamageController::OnPhysics() {
    if (!carController || !carController->isInit || wheels.empty()) return;
    for (int axle : {0, 1}) DampCollapsedAxleContact(axle);
    const bool airborne =
        std::ranges::none_of(wheels, [](const Ref<Wheel>& wheel) { return wheel && !wheel->broken && wheel->onGroundDown; });
    const Vec3 velocity = carController->back->Velocity();
    TrackFlight(airborne, velocity);
    hardDriving.Sample({.airborne = airborne,
                        .speed = Length(velocity),
                        .sideways = std::abs(Dot(velocity, GetTransform().Right())),
                        .rpmShare = _lastRpmNorm,
                        .load = _lastDriveLoad},
                       *this);
}

// ---- Repair

void DamageController::ResetFailures() {
    for (const auto& module : _modules) module->ResetState();
    _raisedMaxStage.clear();
    _axleSag.clear();
    for (int axle : {0, 1}) RecomposeAxle(axle);

    for (int corner = 0; corner < int(wheels.size()); corner++)
        if (!_axleOffWheels.contains(corner)) RestoreWheel(corner);
    const bool lostAxle = _axleOffPose[0] || _axleOffPose[1];
    for (int axle : {0, 1})
        if (_axleOffPose[std::size_t(axle)]) RestoreAxle(axle);
    if (lostAxle && carController) carController->RebuildSuspensionJoints();

    if (ShownOnHud()) TruckFailureFeed::NotifyRepaired();
    OnRepaired.Raise();
    wheelDamage = {};
    hitCount = 0;
    hardDriving.Reset();
    _lastNewFailureTime = -100;
    _lastDriveLoad = 0;
    RestoreGripAndSteering();
    for (const auto& [corner, wobble] : _looseWheels) DestroyNow(wobble.Get());
    _looseWheels.clear();
    _nextWearSample = 0;
    _lastRepairTime = Time::Now();
    if (ShownOnHud()) TruckDamageIndicator::NotifyRepaired();
}

void DamageController::OnDestroy() {
    _modules.clear();  // and with them what they have strewn about
    for (const auto& [corner, state] : _wheelOffState)
        if (Wheel* wheel = WheelAt(corner)) Destroy(&wheel->GetObject());
    for (const AxleLinkBreak& link : _axleLinkBreaks) Destroy(link.clone.Get());
}

void DamageController::Describe(Type<DamageController>& t) {
    t.Name("DamageController").Base<Behaviour>();
    t.Field("wheels", &DamageController::wheels);
    t.Field("carController", &DamageController::carController);
    t.Field("failureProneness", &DamageController::failureProneness);
    t.Field("minFailureWear", &DamageController::minFailureWear);
}

}  // namespace game
