#pragma once

#include <cmath>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "engine/physics/body.h"
#include "engine/scene/behaviour.h"

namespace game {

class TruckRoot;
class InputBase;
class Wheel;

// How one wheel fared in a drop. Metres, seconds, newtons.
struct WheelRunStats {
    engine::Ref<Wheel> wheel;
    float firstContact = NAN, impactSpeed = 0, takeoffSpeed = 0, velocityReturnRatio = 0;
    float peakNormalForce = 0, maxDeflection = 0, peakRayHits = 0, minAxleGap = engine::kInfinity;
    float peakBounceForce = 0, peakSpringForce = 0, peakDamperForce = 0, peakRimForce = 0, maxOverrun = 0;
    int axleOverlapFrames = 0, recontacts = 0;
    bool wasGrounded = false;
    engine::Vec3 lastNormal = engine::Vec3::Up();

    void Sample(float elapsed);
};

// Drops a truck in one of twelve ways, measures how it lands and rebounds, and writes that beside the wheels' telemetry.
// R runs the chosen test, T puts the truck up again.
class TruckBounceDropTester final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    enum class TestState { Loading, Ready, Running, Complete, Error };
    struct HeldInput {
        float forward = 0, reverse = 0, brake = 0, steering = 0;
        bool operator==(const HeldInput&) const = default;
    };
    struct TestDefinition {
        std::string_view id, name, description;
        float pitch, roll;  // degrees
        HeldInput input = {};
    };
    static std::span<const TestDefinition> Tests();
    static constexpr float kDuration = 7;  // seconds that each test lasts

    int truckId = 0;  // in the catalogue; below 1: the player's
    float dropHeight = 10;
    float cameraFollowSpeed = 0.5f;  // 0 to 1
    Vec3 cameraOffset{7.5f, 5.5f, -12.5f};
    float cameraLookHeight = 0.75f;

    // ---- Results
    TestState state = TestState::Loading;
    std::string errorMessage, lastReportPath = "—", lastSummaryPath = "—";
    std::vector<WheelRunStats> wheels;
    float elapsed = 0, peakChassisUpVelocity = 0;
    const TestDefinition& SelectedTest() const { return Tests()[std::size_t(selectedIndex_)]; }
    bool HasTruck() const { return bool(truck_); }
    float Peak(float WheelRunStats::*) const;  // the highest value of all wheels
    float ChassisReboundHeight() const { return std::max(0.f, reboundPeakY_ - minChassisY_); }

    void SelectTest(int index);
    void SelectRelative(int delta);
    void PrepareSelectedTest();
    void RunSelectedTest();
    void StopRun() { FinishRun("stopped"); }

    void OnStart() override;
    void OnPhysics() override;
    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<TruckBounceDropTester>&);

private:
    engine::Task<> LoadTruck();
    void SetupTruck(TruckRoot&);
    void Fail(std::string message);
    void Hold(const HeldInput&);
    void MoveTruckToStart(bool freeze);
    void FinishRun(std::string_view outcome);
    std::string WriteSummary(std::string_view outcome) const;
    void FollowTruck(float share);

    engine::Ref<TruckRoot> truck_;
    std::shared_ptr<InputBase> input_;
    std::vector<std::pair<engine::Ref<engine::Body>, engine::Freeze>> bodies_;  // and how they were frozen before
    int selectedIndex_ = 0;
    double runStart_ = 0;
    float minChassisY_ = engine::kInfinity, reboundPeakY_ = 0;
    Vec3 cameraLookPoint_;
};

}  // namespace game
