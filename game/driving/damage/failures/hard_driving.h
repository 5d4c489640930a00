#pragma once

#include <array>
#include <utility>
#include <vector>

#include "game/driving/failures/truck_failure.h"

namespace game {

class DamageController;

// The clock of hard driving. Nothing fails in the first half minute of it; after that, something does from time to time, and
// gets worse as long as the driver goes on like that.
class HardDriving {
public:
    HardDriving() { Reset(); }
    void Reset();  // call it after a repair

    struct Now {  // what the truck does in this physics step
        bool airborne;
        float speed, sideways;  // m/s
        float rpmShare, load;   // 0 to 1
    };
    void AddImpact(float power) { recentImpact_ += power; }
    void Sample(const Now&, DamageController&);

    void RecordPressure(TruckFailureId, int param);  // notes a blow to a place. Places that take many fail sooner
    bool Allows(TruckFailureId, int point, int stage, int raisedStage) const;
    float Seconds() const { return hardDrivingSeconds_; }

private:
    void Tick(DamageController&);
    bool Choose(DamageController&);
    int ChoosePoint(TruckFailureId, const DamageController&) const;

    float recentImpact_ = 0, hardDrivingSeconds_ = 0;
    float nextTimedFailureUnlock_ = 0, nextTimedFailureProgress_ = 0;  // in seconds of hard driving

    // The timed failure that is getting worse now.
    bool timedFailureChosen_ = false;
    TruckFailureId timedFailureId_ = TruckFailureId::Wheel;
    int timedFailurePoint_ = 0, timedFailureStage_ = -1;

    struct Pressure {
        double sampled = -1000;
        float amount = 0;
        int order = 0;  // counts up: the place that was hit first has 1
    };
    std::vector<std::pair<int, Pressure>> pressure_;  // by failure and place, sorted: each wheel asks several times a step
};

}  // namespace game
