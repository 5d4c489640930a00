#pragma once

#include <array>
#include <utility>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/random.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/failures/truck_failure.h"

namespace game {

class Drivetrain;

// The stage that each point has reached. It never falls by itself, which is why a failure may be applied any number of times.
class StageLatch {
public:
    bool TryEscalate(int point, int stage);  // false: it is at this stage already, or worse
    int StageOf(int point) const;            // -1: sound
    bool Has(int point) const { return StageOf(point) >= 0; }
    int Count() const { return int(stage_.size()); }
    // points and stages, packed, in the order in which they first failed
    std::vector<int> Enumerate() const { return stage_; }
    void Remove(int point);
    void Clear() { stage_.clear(); }

private:
    std::vector<int> stage_;
};

// Keeps two trucks from breaking at the same moment: a factor on a threshold, drawn when it is first asked for.
class Jitter {
public:
    float operator()(float least = 0.85f, float most = 1.15f) {
        if (factor_ <= 0) factor_ = engine::Random::Shared().Range(least, most);
        return factor_;
    }
    void Forget() { factor_ = 0; }

private:
    float factor_ = 0;
};

// 0 up to `from`, 1 from `to` on, and in between a straight line.
constexpr float Ramp(float value, float from, float to) {
    return from == to ? 0 : engine::Clamp01((value - from) / (to - from));
}

// Corners: front left, front right, rear left, rear right.
inline constexpr int kCorners = 4, kAxles = 2;
constexpr bool IsCorner(int point) { return point >= 0 && point < kCorners; }
constexpr bool IsAxle(int point) { return point >= 0 && point < kAxles; }
constexpr float SideOf(int corner) { return corner & 1 ? 1.f : -1.f; }  // 1 on the right, -1 on the left

// What all modules have in common. A module watches, and asks the controller to raise a stage; the controller may refuse.
// Only ApplyFailure changes the truck, and it may be called before the asking returns.
class FailureModule : public ITruckFailureModule {
public:
    TruckFailureId Id() const final { return id_; }
    void Initialise(DamageController&) final;
    void OnImpact(const TruckImpact&) override {}
    std::vector<int> GetLatchedParams() const final { return latch_.Enumerate(); }
    void ResetState() final;

protected:
    using Vec3 = engine::Vec3;

    explicit FailureModule(TruckFailureId id) : id_(id) {}

    virtual engine::Subscription Watch() { return {}; }  // begins to listen to the samples that it needs
    virtual void Mend() = 0;                             // undoes all that it did to the truck, and forgets all strain

    static std::pair<int, int> Unpack(int param) {
        return {TruckFailureParam::Point(param), TruckFailureParam::Stage(param)};
    }
    bool Raise(int point, int stage, bool bypassRarity = false) const;
    float Fragility(int point) const { return coordinator_->Fragility(id_, point); }
    float Threshold(float base) const { return coordinator_->FailureImpactThreshold(id_, base); }
    template <class T> T Tuned(T spectacle, T sim) const {
        return coordinator_->severity == DamageSeverity::Sim ? sim : spectacle;
    }

    TruckRoot& Truck() const { return *coordinator_->Car(); }
    Drivetrain* Drive() const;           // nullptr until the truck is initialised
    Wheel* WheelAt(int corner) const;    // finds wheels that are torn off, too
    Wheel* LiveWheel(int corner) const;  // nullptr if the wheel is torn off
    int CornerOf(const Wheel&) const;    // -1: it is none of the four

    static bool OnWall(const TruckImpact&);
    static float JointLoad(const TruckSuspensionLoad&);  // the force in the axle's joint, in weights of the axle

    DamageController* coordinator_ = nullptr;
    StageLatch latch_;

private:
    TruckFailureId id_;
    engine::Subscription samples_;
};

}  // namespace game
