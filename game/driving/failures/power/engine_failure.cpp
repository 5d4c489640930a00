#include "game/driving/failures/power/engine_failure.h"

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/effects/exhaust.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/effects/engine_fire.h"
#include "game/driving/failures/effects/smoke_fx.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;
using namespace game::TruckFailureUtility;

namespace game {

static constexpr float kRedline = 0.97f, kRedlineGrace = 2.5f;  // share of the revs; seconds
static constexpr float kHeat = 17.5f, kRecovery = 40;           // health a second
static constexpr std::string_view ScoopNames[] = {"blower", "scoop", "supercharger", "intake", "hat"};
static constexpr std::string_view kRadiatorNames[] = {"radiatorfan", "radatorfan"};

// ---- Health

Subscription EngineFailure::Watch() {
    if (coordinator_->engineHealth > 0) maxHeat_ = coordinator_->engineHealth;
    coordinator_->engineHealth = maxHeat_;
    return coordinator_->driveSampled.Add([this](float rpmNorm, float torque) { OnDriveSampled(rpmNorm, torque); });
}

void EngineFailure::OnDriveSampled(float rpmNorm, float torque) {
    redlineSeconds_ = std::max(redlineSeconds_ + (rpmNorm > kRedline ? 1.f : -2.f) * Time::Delta(), 0.f);
    const float heat = HeatLoad(rpmNorm, torque);
    ChangeHealth((heat > 0 ? -heat * Tuned(1.f, 2.f) * std::max(0.5f, Fragility(0)) : kRecovery) * Time::Delta());
}

float EngineFailure::HeatLoad(float rpmNorm, float torque) const {
    float heat = kHeat * Ramp(rpmNorm, 0.25f, 0.8f) * Ramp(Truck().GetTransform().Up().y, 0.25f, -0.8f);
    if (redlineSeconds_ >= kRedlineGrace) heat += kHeat * Ramp(rpmNorm, kRedline, 1);
    if (coordinator_->engineOilFraction <= 0) heat += 3 * kHeat * Ramp(Load(rpmNorm, torque), 0.15f, 0.85f);
    return heat;
}

void EngineFailure::OnImpact(const TruckImpact& impact) {
    if (impact.wheelIndex >= 0 || impact.power < Threshold(4)) return;
    ChangeHealth(-impact.power * Tuned(4.f, 8.f) * Fragility(0) * Random::Shared().Range(0.85f, 1.15f));
}

void EngineFailure::ChangeHealth(float by) {
    float& health = coordinator_->engineHealth;
    health = std::clamp(health + by, 0.f, maxHeat_);
    if (const int stage = StageForHeat(health); stage >= 0) Raise(0, stage);
}

int EngineFailure::StageForHeat(float health) const {
    const float percent = health * 100 / maxHeat_;
    return percent <= 12 ? 2 : percent <= 40 ? 1 : percent <= 75 ? 0 : -1;
}

// ---- Effects

void EngineFailure::Prewarm() { EngineFire::Prewarm(); }

void EngineFailure::ApplyFailure(int param) {
    const int stage = TruckFailureParam::Stage(param);
    if (!latch_.TryEscalate(0, stage)) return;
    SetExhaustSmoke(stage ? 1 : 0.6f);
    if (Drive()) Drive()->damagePowerScale = stage >= 2 ? 0 : 1;
    EnsureRadiatorSteam(stage);

    Transform* const mount = FindMount();
    if (stage == 0 || !mount) return;
    if (!std::exchange(shown_.blazes, stage >= 2)) {
        shown_.fire = {};
        if (SceneObject* fire =
                stage >= 2 ? EngineFire::Blaze(*mount, Truck().GetTransform()) : EngineFire::Smoulder(*mount))
            shown_.fire = *fire;
    }
    if (!std::exchange(shown_.blowerBlown, true)) FireBlowerBoom(*mount);
}

void EngineFailure::SetExhaustSmoke(float severity) const {
    for (ExhaustSmoke* smoke : Truck().GetAll<ExhaustSmoke>(Where::Below, Inactive::Include))
        smoke->SetDamageSmoke(severity);
}

static std::optional<Vec3> RadiatorCentre(const Transform& truck, Inactive inactive) {
    Vec3 sum;
    float count = 0;
    for (const Transform* part : truck.GetAll<Transform>(Where::Below, inactive))
        if (NamedLike(*part, kRadiatorNames)) sum += RendererCentre(*part), count++;
    return count > 0 ? std::optional(sum / count) : std::nullopt;
}

void EngineFailure::EnsureRadiatorSteam(int stage) {
    if (shown_.radiatorSteam) return shown_.radiatorSteam->Get<RadiatorSteamFx>()->SetSeverity(stage);
    Transform& truck = Truck().GetTransform();
    auto point = RadiatorCentre(truck, Inactive::Skip);
    if (!point) point = RadiatorCentre(truck, Inactive::Include);
    if (const Transform* mount = point ? nullptr : FindMount()) point = RendererCentre(*mount);
    if (!point) return;
    shown_.radiatorSteam = SceneObject::Create("RadiatorSteam", &truck);
    shown_.radiatorSteam->GetTransform().SetPosition(*point);
    shown_.radiatorSteam->Add<RadiatorSteamFx>().Init(Drive(), stage);
}

void EngineFailure::FireBlowerBoom(Transform& mount) {
    const Vec3 up = Truck().GetTransform().Up(), point = mount.Position() + 0.4f * up;
    ScrapeFX::Sparks(point, up, 8);
    BreakawayPart::PlayBreakFx(point);
    EngineFire::Flare(point, up);
    Transform* const scoop = FindScoop(mount);
    if (!scoop) return;
    shown_.scoopClone = CopyInPlace(*scoop, "_break");
    shown_.scoopHidden = Deactivate(scoop->GetObject());
    BreakawayPart::FallOff(shown_.scoopClone->GetTransform(), 6 * up + 2 * Random::Shared().InSphere(), 3, 0);
}

static TruckUpgrade* MountOf(const TruckRoot& truck, UpgradeType type) {
    const auto mounts = truck.GetAll<TruckUpgrade>(Where::Below, Inactive::Include);
    const auto found = std::ranges::find(mounts, type, &TruckUpgrade::upgradeType);
    return found != mounts.end() ? *found : nullptr;
}

Transform* EngineFailure::FindMount() const {
    const TruckUpgrade* motor = MountOf(Truck(), UpgradeType::Engine);
    if (!motor) return FindDeep(Truck().GetTransform(), "DamageParticle");
    return motor->loadedObject ? &motor->loadedObject->GetTransform() : &motor->GetTransform();
}

// A piece of the engine, or else the intake that was fitted on top of it.
Transform* EngineFailure::FindScoop(const Transform& mount) const {
    if (Transform* scoop = FindNamedLike(mount, ScoopNames)) return scoop;
    const TruckUpgrade* intake = MountOf(Truck(), UpgradeType::Intake);
    return intake && intake->loadedObject ? &intake->loadedObject->GetTransform() : nullptr;
}

void EngineFailure::Mend() {
    shown_ = {};
    redlineSeconds_ = 0;
    SetExhaustSmoke(0);
    if (Drive()) Drive()->damagePowerScale = 1;
    coordinator_->engineHealth = maxHeat_;
}

}  // namespace game
