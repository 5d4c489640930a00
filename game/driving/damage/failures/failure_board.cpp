#include "game/driving/damage/failures/failure_board.h"

#include <algorithm>
#include <set>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/damage_indicator.h"
#include "game/driving/hud/failure_feed.h"
#include "game/driving/vehicle/truck_root.h"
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

bool FailureBoard::Raise(TruckFailureId id, int param, bool bypassRarity, bool bypassMasterSwitch) {
    const int point = TruckFailureParam::Point(param), stage = TruckFailureParam::Stage(param);
    const int raised = RaisedStage(id, point);
    if (!bypassMasterSwitch) {
        if (!truck_.failuresEnabled) return false;
        hardDriving_.RecordPressure(id, param);
        if (!hardDriving_.Allows(id, point, stage, raised)) return false;
    }
    if (raised >= stage) return false;
    if (raised < 0 && !bypassRarity) {
        if (!MayFailNow(id)) return false;
        lastNewFailureTime_ = Time::Now();
    }
    raisedMaxStage_[KeyOf(id, point)] = stage;
    if (!truck_.onFailure || !truck_.onFailure(id, param)) Apply(id, param);
    return true;
}

// Keeps failures apart: not too many at once, and not one right after the other.
bool FailureBoard::MayFailNow(TruckFailureId id) const {
    const auto all = double(raisedMaxStage_.size());
    if (Time::Now() - lastNewFailureTime_ < NewFailureMinInterval + NewFailureIntervalPerActive * all) return false;
    std::set<TruckFailureId> kinds;
    int active = 0;
    for (const auto& [key, stage] : raisedMaxStage_) {
        kinds.insert(KindOf(key));
        active += KindOf(key) != TruckFailureId::Wheel;
    }
    return active < MaxConcurrentFailures && (kinds.contains(id) || int(kinds.size()) < MaxConcurrentSubsystems);
}

int FailureBoard::RaisedStage(TruckFailureId id, int point) const {
    const auto found = raisedMaxStage_.find(KeyOf(id, point));
    return found != raisedMaxStage_.end() ? found->second : -1;
}

void FailureBoard::Apply(TruckFailureId id, int param) {
    if (int(id) >= kFailureKinds) return;
    EnsureModules();
    truck_.onFailureApplied.Raise(id, param);
    NotifyHud(id, param);
    if (id == TruckFailureId::Wheel) {
        const int corner = TruckFailureParam::Point(param);
        if (TruckFailureParam::Stage(param) >= 1) truck_.RemoveWheel(corner, false);
        else truck_.ApplyWheelLoose(corner);
        return;
    }
    if (ITruckFailureModule* module = Module(id)) module->ApplyFailure(param);
}

ITruckFailureModule* FailureBoard::Module(TruckFailureId id) const {
    const auto module = std::ranges::find(modules_, id, &ITruckFailureModule::Id);
    return module != modules_.end() ? module->get() : nullptr;
}

void FailureBoard::Add(std::unique_ptr<ITruckFailureModule> module) {
    const auto same = std::ranges::find(modules_, module->Id(), &ITruckFailureModule::Id);
    (same != modules_.end() ? * same = std::move(module) : modules_.emplace_back(std::move(module)))->Initialise(truck_);
}

void FailureBoard::EnsureModules() {
    if (!modules_.empty() || !truck_.carController) return;
    for (auto& module : MakeFailureModules()) Add(std::move(module));
}

void FailureBoard::Prewarm() {
    EnsureModules();
    TruckFailureFeed::Prewarm();
    TruckDamageIndicator::Prewarm();
    for (const auto& module : modules_) module->Prewarm();
}

bool FailureBoard::ShownOnHud() const {
    const TruckRoot* player = Generator::Trucks::playerTruck.Get();
    return !truck_.suppressFailureHud && player && player == truck_.Car();
}

void FailureBoard::NotifyHud(TruckFailureId id, int param) const {
    if (!ShownOnHud()) return;
    TruckFailureFeed::Report(id, TruckFailureParam::Point(param), TruckFailureParam::Stage(param));
    TruckDamageIndicator::NotifyDamaged();
}

std::vector<TruckFailure> FailureBoard::Latched() const {
    std::vector<TruckFailure> failures;
    for (const auto& module : modules_)
        for (int param : module->GetLatchedParams()) failures.push_back({uint8_t(module->Id()), param});
    return failures;
}

void FailureBoard::Forward(const TruckImpact& impact) {
    AddImpact(impact.power);
    for (const auto& module : modules_) module->OnImpact(impact);
}

void FailureBoard::Strain(Kinds kinds, const TruckImpact& impact) {
    for (const TruckFailureId id : kinds)
        if (ITruckFailureModule* module = Module(id)) module->OnImpact(impact);
}

void FailureBoard::OnWheelRemoved(int corner) {
    for (const auto& module : modules_) module->OnWheelRemoved(corner);
}

// ---- Repair

void FailureBoard::ResetModules() {
    for (const auto& module : modules_) module->ResetState();
    raisedMaxStage_.clear();
}

void FailureBoard::Reset() {
    hardDriving_.Reset();
    lastNewFailureTime_ = -100;
    nextWearSample_ = 0;
    lastRepairTime_ = Time::Now();
}

// ---- Chances

float FailureBoard::DamageWear(TruckFailureId id, int point) {
    if (Time::Reached(nextWearSample_)) {
        cachedWear_ = truck_.Total();
        nextWearSample_ = Time::Now() + 5;
    }
    float wear = Clamp01(cachedWear_);
    const uint32_t corners = FailureProfile::CornerMask(id, point);
    for (std::size_t i = 0; i < truck_.wheelDamage.size(); i++)
        if (corners >> i & 1) wear = std::max(wear, Clamp01(truck_.wheelDamage[i] / truck_.maxWheelDamage));
    return wear;
}

float FailureBoard::Fragility(TruckFailureId id, int point) {
    hardDriving_.RecordPressure(id, TruckFailureParam::Pack(point, 0));
    float fragility = profile_.WeakPoint(FailureProfile::CornerMask(id, point));
    if (RaisedStage(id, point) < 0)
        for (std::size_t i = 0; i < raisedMaxStage_.size(); i++) fragility *= CascadeDamping;
    fragility *= 1 + WearFragility * DamageWear(id, point);
    const float sinceRepair = float(Time::Now() - lastRepairTime_) / RepairGraceSeconds;
    if (sinceRepair < 1) fragility *= Lerp(RepairGraceFactor, 1, sinceRepair);
    return std::min(fragility * profile_.Of(id).stressSensitivity * truck_.failureProneness * FailureSensitivity, 2.5f);
}

bool FailureBoard::RollChance(TruckFailureId id, int point, float baseChance, bool requireDamage) {
    const float chance = std::min(Fragility(id, point) * baseChance, 0.95f);
    if (requireDamage && DamageWear(id, point) < std::min(truck_.minFailureWear, MinFailureWearFloor)) return false;
    return Random::Shared().Range(0.f, 1.f) < chance;
}

}  // namespace game
