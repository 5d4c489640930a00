#pragma once

#include <optional>

#include "engine/core/curve.h"
#include "game/levels/objects/after_run.h"
#include "game/levels/objects/moving/previewed_data.h"
#include "game/levels/objects/zones/occupants.h"

namespace game {

enum class CurveApplicationMode { Position, Rotation, Scale };
void Describe(engine::Type<CurveApplicationMode>&);

// Moves a part along a curve, and once in each cycle throws the bodies in the trigger on its object. A part with a kinematic
// body pushes and lifts what it touches on its way.
class ObstacleFlipperController final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    engine::Ref<engine::Transform> flipperObject;
    engine::Ref<engine::Collider> flipperCollider;  // is out of the way for a moment after each throw
    CurveApplicationMode curveApplicationMode = CurveApplicationMode::Rotation;
    engine::Curve animationCurve = engine::Curve::EaseInOut(0, 0, 1, 1);
    float animationDuration = 1;  // seconds
    Vec3 animationAxis{1, 0, 0};  // for places and scales only its signs count
    float animationYScale = 90;   // degrees or metres at a value of 1
    bool loopAnimation = true;
    float impulseForce = 10;         // N s
    Vec3 impulseDirection{0, 1, 0};  // in the world
    float impulseTiming = 0;         // share of the cycle
    float start = 0;                 // share of the cycle at which a run begins

    float Clock() const { return currentTime_; }
    // moves the part to its pose at this time, without throwing anything. Does nothing before the component has started
    void PoseAt(float clock);
    void Reset();
    void PreviewUpdate();  // moves the preview on by a frame of real time

    void OnStart() override;
    void OnEnable() override { collidingBodies_.Clear(); }
    void OnUpdate() override;
    void OnPhysics() override;
    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider& other) override { collidingBodies_.Leave(other); }

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<ObstacleFlipperController>&);

private:
    struct Place {
        Vec3 position, scale;
        engine::Quat rotation;
    };

    void CaptureRest();
    Place PlaceAt(float clock) const;
    float ShareAt(float clock) const;
    void Throw();
    void SolidAgain();

    std::optional<Place> rest_;
    engine::Ref<engine::Body> pushing_;  // the moving part's body, if it has one
    float currentTime_ = 0, previousNormalizedTime_ = 0;
    Occupants<engine::Body> collidingBodies_;
    AfterEachRun afterRun_;
};

// For props whose part goes round and round: how fast, and where it begins.
class MachineData final : public PreviewedData {
public:
    float interval = 4;  // seconds
    float start = 0;     // the share of the interval at which it begins, so that machines in a row need not move as one
    engine::Ref<ObstacleFlipperController> machine;

    std::string DataGuid() const override { return "machine_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<MachineData>&);

private:
    void OnPreviewChanged(bool) override { machine->Reset(); }
    void StepPreview() override { machine->PreviewUpdate(); }
};

class ObstacleFlipperData final : public PreviewedData {
public:
    float flipForce = 20;  // thousands of N s
    float interval = 2;    // seconds
    engine::Ref<ObstacleFlipperController> flipper;

    std::string DataGuid() const override { return "obstacle_flipper_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<ObstacleFlipperData>&);

private:
    void OnPreviewChanged(bool) override { flipper->Reset(); }
    void StepPreview() override { flipper->PreviewUpdate(); }
};

}  // namespace game
