#pragma once

#include <initializer_list>
#include <map>
#include <memory>
#include <vector>

#include "game/driving/damage/failures/failure_profile.h"
#include "game/driving/damage/failures/hard_driving.h"
#include "game/driving/failures/truck_failure.h"

namespace game {

class DamageController;

// Decides what fails on a truck, and when. All failures go through here, whichever code has detected them.
class FailureBoard {
public:
    using Kinds = std::initializer_list<TruckFailureId>;

    static constexpr float kPowerPerSpeed = 0.05f * 6;  // power of an impact for each m/s

    explicit FailureBoard(DamageController& truck) : truck_(truck) {}

    bool Raise(TruckFailureId, int param, bool bypassRarity, bool bypassMasterSwitch);
    void Apply(TruckFailureId, int param);             // makes the failure happen without asking whether it may
    int RaisedStage(TruckFailureId, int point) const;  // -1: none
    std::vector<TruckFailure> Latched() const;         // all failures except lost wheels

    float ImpactThreshold(TruckFailureId id, float base) const { return profile_.Of(id).impactStrength * base; }
    float Fragility(TruckFailureId, int point);  // 0 to 2.5
    bool RollChance(TruckFailureId, int point, float baseChance, bool requireDamage);

    // ---- The modules, one for each kind ----
    ITruckFailureModule* Module(TruckFailureId) const;
    void Add(std::unique_ptr<ITruckFailureModule>);  // adds and initialises a module. It replaces the one of the same kind
    void Prewarm();
    void Forward(const TruckImpact&);        // tells all modules
    void Strain(Kinds, const TruckImpact&);  // tells the modules of these kinds, in this order
    void OnWheelRemoved(int corner);
    void OnDestroy() { modules_.clear(); }  // destroying the modules also removes their debris

    void Drive(const HardDriving::Now& now) { hardDriving_.Sample(now, truck_); }
    void AddImpact(float power) { hardDriving_.AddImpact(power); }

    bool ShownOnHud() const;
    void NotifyHud(TruckFailureId, int param) const;

    void ResetModules();
    void Reset();

private:
    void EnsureModules();
    bool MayFailNow(TruckFailureId) const;
    float DamageWear(TruckFailureId, int point);

    DamageController& truck_;
    std::vector<std::unique_ptr<ITruckFailureModule>> modules_;
    std::map<int, int> raisedMaxStage_;  // the worst stage that was raised, by kind and point
    double lastNewFailureTime_ = -100, lastRepairTime_ = -1000;
    FailureProfile profile_;
    HardDriving hardDriving_;
    float cachedWear_ = 0;
    double nextWearSample_ = 0;
};

}  // namespace game
