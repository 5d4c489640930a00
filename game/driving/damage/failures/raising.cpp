// What may fail on a truck, and when. All failures pass here, whoever found them.
#include <algorithm>
#include <set>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/damage_indicator.h"
#include "game/driving/hud/failure_feed.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

static constexpr double NewFailureMinInterval = 4, NewFailureIntervalPerActive = 7;  // seconds
static constexpr int MaxConcurrentFailures = 10, MaxConcurrentSubsystems = 4;
static constexpr float CascadeDamping = 0.45f, WearFragility = 0.6f, FailureSensitivity = 0.18f;
static constexpr float RepairGraceSeconds = 90, RepairGraceFactor = 0.8f, MinFailureWearFloor = 0.02f;

static int KeyOf(TruckFailureId id, int point) { return int(id) << 16 | (point & 0xFFFF); }
static TruckFailureId KindOf(int key) { return TruckFailureId(key >> 16); }

bool DamageController::Raise(TruckFailureId id, int param, bool bypassRarity, bool bypassMasterSwitch) {
    const int point = TruckFailureParam::Point(param), stage = TruckFailureParam::Stage(param);
    const int raised = GetRaisedFailureStage(id, point);
    if (!bypassMasterSwitch) {
        if (!failuresEnabled) return false;
        hardDriving.RecordPressure(id, param);
        if (!hardDriving.Allows(id, point, stage, raised)) return false;
    }
    if (raised >= stage) return false;
    if (raised < 0 && !bypassRarity) {
        if (!MayFailNow(id)) return false;
        _lastNewFailureTime = Time::Now();
    }
    _raisedMaxStage[KeyOf(id, point)] = stage;
    if (!OnFailure || !OnFailure(id, param)) ApplyFailure(id, param);
    return true;
}

// Not too many at once, and not one right after the other.
bool DamageController::MayFailNow(TruckFailureId id) const {
    const auto all = double(_raisedMaxStage.size());
    if (Time::Now() - _lastNewFailureTime < NewFailureMinInterval + NewFailureIntervalPerActive * all) return false;
    std::set<TruckFailureId> kinds;
    int active = 0;
    for (const auto& [key, stage] : _raisedMaxStage) {
        kinds.insert(KindOf(key));
        active += KindOf(key) != TruckFailureId::Wheel;
    }
    return active < MaxConcurrentFailures && (kinds.contains(id) || int(kinds.size()) < MaxConcurrentSubsystems);
}

int DamageController::GetRaisedFailureStage(TruckFailureId id, int point) const {
    const auto found = _raisedMaxStage.find(KeyOf(id, point));
    return found != _raisedMaxStage.end() ? found->second : -1;
}

void DamageController::ApplyFailure(TruckFailureId id, int param) {
    if (int(id) >= kFailureKinds) return;
    EnsureModules();
    OnFailureApplied.Raise(id, param);
    NotifyFailureHud(id, param);
    if (id == TruckFailureId::Wheel) {
        const int corner = TruckFailureParam::Point(param);
        if (TruckFailureParam::Stage(param) >= 1) RemoveWheel(corner, false);
        else ApplyWheelLoose(corner);
        return;
    }
    if (ITruckFailureModule* module = GetModule(id)) module->ApplyFailure(param);
}

ITruckFailureModule* DamageController::GetModule(TruckFailureId id) const {
    const auto module = std::ranges::find(_modules, id, &ITruckFailureModule::Id);
    return module != _modules.end() ? module->get() : nullptr;
}

void DamageController::AddModule(std::unique_ptr<ITruckFailureModule> module) {
    const auto same = std::ranges::find(_modules, module->Id(), &ITruckFailureModule::Id);
    (same != _modules.end() ? * same = std::move(module) : _modules.emplace_back(std::move(module)))->Initialise(*this);
}

void DamageController::EnsureModules() {
    if (!_modules.empty() || !carController) return;
    for (auto& module : MakeFailureModules()) AddModule(std::move(module));
}

void DamageController::PrewarmFailureFx() {
    EnsureModules();
    TruckFailureFeed::Prewarm();
    TruckDamageIndicator::Prewarm();
    for (const auto& module : _modules) module->Prewarm();
}

bool DamageController::ShownOnHud() const {
    const CarController* player = Generator::Trucks::PlayerTruck.Get();
    return !SuppressFailureHud && player && player == Car();
}

void DamageController::NotifyFailureHud(TruckFailureId id, int param) const {
    if (!ShownOnHud()) return;
    TruckFailureFeed::Report(id, TruckFailureParam::Point(param), TruckFailureParam::Stage(param));
    TruckDamageIndicator::NotifyDamaged();
}

std::vector<TruckFailure> DamageController::GetLatchedFailures() const {
    std::vector<TruckFailure> failures;
    for (int corner = 0; corner < int(wheels.size()); corner++) {
        const Wheel* wheel = WheelAt(corner);
        const bool off = wheel && wheel->broken;
        if (off || _looseWheels.contains(corner))
            failures.push_back({uint8_t(TruckFailureId::Wheel), TruckFailureParam::Pack(corner, off)});
    }
    for (const auto& module : _modules)
        for (int param : module->GetLatchedParams()) failures.push_back({uint8_t(module->Id()), param});
    return failures;
}

void DamageController::ApplyLatchedFailures(std::span<const TruckFailure> failures) {
    for (const TruckFailure& failure : failures)
        if (failure.id < kFailureKinds) ApplyFailure(TruckFailureId(failure.id), failure.param);
}

// ---- Chances

float DamageController::FailureImpactThreshold(TruckFailureId id, float baseThreshold) const {
    return profile.Of(id).impactStrength * baseThreshold;
}

float DamageController::DamageWear(TruckFailureId id, int point) {
    if (Time::Reached(_nextWearSample)) {
        _cachedWear = Total();
        _nextWearSample = Time::Now() + 5;
    }
    float wear = Clamp01(_cachedWear);
    const uint32_t corners = FailureProfile::CornerMask(id, point);
    for (std::size_t i = 0; i < wheelDamage.size(); i++)
        if (corners >> i & 1) wear = std::max(wear, Clamp01(wheelDamage[i] / maxWheelDamage));
    return wear;
}

float DamageController::Fragility(TruckFailureId id, int point) {
    hardDriving.RecordPressure(id, TruckFailureParam::Pack(point, 0));
    float fragility = profile.WeakPoint(FailureProfile::CornerMask(id, point));
    if (GetRaisedFailureStage(id, point) < 0)
        for (std::size_t i = 0; i < _raisedMaxStage.size(); i++) fragility *= CascadeDamping;
    fragility *= 1 + WearFragility * DamageWear(id, point);
    const float sinceRepair = float(Time::Now() - _lastRepairTime) / RepairGraceSeconds;
    if (sinceRepair < 1) fragility *= Lerp(RepairGraceFactor, 1, sinceRepair);
    return std::min(fragility * profile.Of(id).stressSensitivity * failureProneness * FailureSensitivity, 2.5f);
}

bool DamageController::RollFailureChance(TruckFailureId id, int point, float baseChance, bool requireDamage) {
    const float chance = std::min(Fragility(id, point) * baseChance, 0.95f);
    if (requireDamage && DamageWear(id, point) < std::min(minFailureWear, MinFailureWearFloor)) return false;
    return Random::Shared().Range(0.f, 1.f) < chance;
}

}  // namespace game
