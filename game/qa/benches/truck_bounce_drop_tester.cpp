#include "game/qa/benches/truck_bounce_drop_tester.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheel_spring.h"
#include "game/driving/wheels/wheel_telemetry.h"
#include "game/framework/localization/composite_format.h"
#include "game/qa/benches/bench_truck.h"
#include "game/qa/benches/truck_bounce_test_panel.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

static constexpr TruckBounceDropTester::TestDefinition kTests[] = {
    {"level-coast", "Level / Coast", "Baseline: all four tyres should contact together with no driver input.", 0, 0},
    {"front-coast", "Front axle first / Coast",
     "Nose-down landing isolates front tyre compression and chassis pitch rebound.", 12, 0},
    {"rear-coast", "Rear axle first / Coast", "Tail-down landing isolates rear tyre compression and forward pitch rebound.",
     -12, 0},
    {"left-coast", "Left side first / Coast", "Roll landing compares the loaded left pair against the unloaded right pair.",
     0, 12},
    {"diagonal-coast", "Front-left first / Coast", "Compound pitch and roll creates a four-wheel stagger on flat ground.", 8,
     8},
    {"level-forward",
     "Level / Forward held",
     "All tyres land together while full forward throttle is held.",
     0,
     0,
     {1, 0, 0, 0}},
    {"level-reverse",
     "Level / Reverse held",
     "All tyres land together while reverse is held from release.",
     0,
     0,
     {0, 1, 0, 0}},
    {"level-brake", "Level / Brake held", "All tyres land together with the service brake held.", 0, 0, {0, 0, 1, 0}},
    {"front-forward", "Front first / Forward held", "Front axle impact under forward drive torque.", 12, 0, {1, 0, 0, 0}},
    {"diagonal-forward-left",
     "Front-left / Forward + steer left",
     "Corner-first impact with full throttle and left steering held.",
     8,
     8,
     {1, 0, 0, -0.65f}},
    {"diagonal-reverse-right",
     "Front-right / Reverse + steer right",
     "Opposite corner impact with reverse and right steering held.",
     8,
     -8,
     {0, 1, 0, 0.65f}},
    {"left-brake-right",
     "Left side / Brake + steer right",
     "Side-first landing with the service brake and opposing steering held.",
     0,
     12,
     {0, 0, 1, 0.65f}},
};
std::span<const TruckBounceDropTester::TestDefinition> TruckBounceDropTester::Tests() { return kTests; }

void WheelRunStats::Sample(float elapsed) {
    if (!wheel) return;
    const Vec3 velocity = wheel->TelemetryWheelVelocity();
    const bool was = std::exchange(wasGrounded, wheel->contact.onGroundDown);
    if (!wheel->contact.onGroundDown) {
        if (was) takeoffSpeed = std::max(takeoffSpeed, Dot(velocity, lastNormal));
        velocityReturnRatio = impactSpeed > 0.01f ? takeoffSpeed / impactSpeed : 0;
        return;
    }
    lastNormal = Dot(wheel->contact.hitDownNormal, wheel->contact.hitDownNormal) > 0.1f
                     ? Normalise(wheel->contact.hitDownNormal)
                     : Vec3::Up();
    if (std::isnan(firstContact)) firstContact = elapsed, impactSpeed = std::max(0.f, -wheel->TelemetryNormalVelocity());
    else recontacts += !was;
    peakNormalForce = std::max(peakNormalForce, wheel->contact.normalForce);
    maxDeflection = std::max(maxDeflection, wheel->contact.compression);
    peakRayHits = std::max(peakRayHits, wheel->contact.hits);
    const SpringReadout& felt = wheel->spring->Readout();
    for (auto [peak, now] : {std::pair{&peakBounceForce, felt.bounce},
                             {&peakSpringForce, felt.spring},
                             {&peakDamperForce, felt.damper},
                             {&peakRimForce, felt.rim},
                             {&maxOverrun, felt.overrun}})
        *peak = std::max(*peak, std::abs(now));
    minAxleGap = std::fmin(minAxleGap, wheel->AxleGap());
    axleOverlapFrames += wheel->AxleGroundOverlap() > 0;
}

float TruckBounceDropTester::Peak(float WheelRunStats::* figure) const {
    float peak = 0;
    for (const WheelRunStats& wheel : wheels) peak = std::max(peak, wheel.*figure);
    return peak;
}

// ---- The truck

void TruckBounceDropTester::OnStart() {
    GetObject().Add<TruckBounceTestPanel>().Bind(*this);
    StartRoutine(LoadTruck());
}

void TruckBounceDropTester::OnDestroy() { WheelTelemetry::End(); }

Task<> TruckBounceDropTester::LoadTruck() try {
    const TruckAsset* const asset = co_await FindBenchTruck(truckId);
    if (!asset) co_return Fail("No truck is available. Set Truck Id to a valid OID.");
    SetupTruck(Generator::Trucks::Create("bounce_test_truck", *asset, {0, dropHeight, 0}, {}));
} catch (const Error& error) {
    Fail(std::string("Truck load failed: ") + error.what());
}

void TruckBounceDropTester::SetupTruck(TruckRoot& truck) {
    truck.SetName("Bounce Test Truck");
    Generator::Trucks::playerTruck = &truck;
    input_ = std::make_shared<InputBase>();
    input_->isBase = input_->blocked = false;
    truck.AddController(input_);
    truck.Initialise(true);
    if (!truck.isInit) return Fail("Truck initialise failed: CarController did not finish initialising.");
    for (Wheel* wheel : truck.GetAll<Wheel>(Where::Below, Inactive::Include)) wheels.push_back({wheel});
    if (wheels.empty()) return Fail("Truck initialise failed: no wheels were created.");
    for (Body* body : truck.GetAll<Body>(Where::Below, Inactive::Include))
        if (!body->Kinematic()) bodies_.emplace_back(body, body->Frozen());
    if (bodies_.empty()) return Fail("Truck initialise failed: the physics rig has no releasable rigidbodies.");
    truck_ = &truck;
    PrepareSelectedTest();
}

void TruckBounceDropTester::Fail(std::string message) {
    Log::Warning("[TruckBounceDropTester] " + message);
    errorMessage = std::move(message);
    state = TestState::Error;
}

void TruckBounceDropTester::Hold(const HeldInput& held) {
    input_->throttle = input_->rawThrottle = held.forward;
    input_->braking = std::max(held.reverse, held.brake);
    input_->steering = held.steering;
}

void TruckBounceDropTester::MoveTruckToStart(bool freeze) {
    truck_->MoveTo({0, dropHeight, 0}, Quat::Euler({SelectedTest().pitch, 0, SelectedTest().roll}));
    for (const auto& [body, before] : bodies_) {
        if (!body) continue;
        body->SetVelocity({});
        body->SetSpin({});
        body->SetFrozen(freeze ? Freeze::All : before);
        body->Wake();
    }
    for (const WheelRunStats& stats : wheels)
        if (stats.wheel) stats.wheel->Reset();
    FollowTruck(1);
}

// ---- Runs

void TruckBounceDropTester::SelectTest(int index) {
    FinishRun("repositioned");  // finished first, so that it is logged under the name of the test that was run
    selectedIndex_ = std::clamp(index, 0, int(Tests().size()) - 1);
    PrepareSelectedTest();
}

void TruckBounceDropTester::SelectRelative(int delta) {
    const auto count = int(Tests().size());
    SelectTest((selectedIndex_ + delta + count) % count);
}

void TruckBounceDropTester::PrepareSelectedTest() {
    if (!truck_) return;
    FinishRun("repositioned");
    MoveTruckToStart(true);
    state = TestState::Ready;
}

void TruckBounceDropTester::RunSelectedTest() {
    if (!truck_) return;
    FinishRun("restarted");
    MoveTruckToStart(false);
    for (WheelRunStats& stats : wheels) stats = {stats.wheel};
    elapsed = peakChassisUpVelocity = 0;
    minChassisY_ = kInfinity;
    lastReportPath = "recording…";
    lastSummaryPath = "pending…";
    Hold(SelectedTest().input);
    WheelTelemetry::Begin(truck_.Get(), SelectedTest().id);
    runStart_ = Time::Now();
    state = TestState::Running;
}

void TruckBounceDropTester::OnPhysics() {
    if (state != TestState::Running || !truck_) return;
    elapsed = std::max(0.f, float(Time::Now() - runStart_));
    for (WheelRunStats& stats : wheels) stats.Sample(elapsed);
    if (std::ranges::any_of(wheels, [](const WheelRunStats& stats) { return !std::isnan(stats.firstContact); })) {
        const float height = truck_->GetTransform().Position().y;
        // the highest point since the deepest dip
        reboundPeakY_ = height < minChassisY_ ? height : std::max(reboundPeakY_, height);
        minChassisY_ = std::min(minChassisY_, height);
        peakChassisUpVelocity = std::max(peakChassisUpVelocity, truck_->chassis->Velocity().y);
    }
    if (elapsed >= kDuration) FinishRun("complete");
}

void TruckBounceDropTester::FinishRun(std::string_view outcome) {
    if (state != TestState::Running) return;
    WheelTelemetry::End();
    Hold({});
    lastReportPath = WheelTelemetry::DetailReportPath().string();
    lastSummaryPath = WriteSummary(outcome);
    state = TestState::Complete;
}

std::string TruckBounceDropTester::WriteSummary(std::string_view outcome) const try {
    std::string text =
        "scenario,outcome,wheel,firstContact,impactSpeed,peakNormalForce,peakBounceForce,peakSpringForce,peakDamperForce,"
        "peakRimForce,maxDeflection,maxOverrun,peakRayHits,minAxleGap,axleOverlapFrames,takeoffSpeed,velocityReturnRatio,"
        "energyReturnRatio,recontacts,chassisReboundHeight,peakChassisUpVelocity\n";
    for (const WheelRunStats& w : wheels) {
        if (!w.wheel) continue;
        text += fmt::format(R"("{}","{}","{}")", SelectedTest().id, outcome, NameOf(w.wheel->wheelPos));
        for (const float figure :
             {w.firstContact, w.impactSpeed, w.peakNormalForce, w.peakBounceForce, w.peakSpringForce, w.peakDamperForce,
              w.peakRimForce, w.maxDeflection, w.maxOverrun, w.peakRayHits, w.minAxleGap, float(w.axleOverlapFrames),
              w.takeoffSpeed, w.velocityReturnRatio, w.velocityReturnRatio * w.velocityReturnRatio, float(w.recontacts),
              ChassisReboundHeight(), peakChassisUpVelocity})
            text += ',' + (std::isfinite(figure) ? FormatNumber(figure, "0.####") : "");
        text += '\n';
    }
    Path base = WheelTelemetry::DetailReportPath();
    base = base.empty() ? WheelTelemetry::Folder() / "bounce-summary" : base.replace_extension();
    Files::Replace(base += "-summary.csv", std::as_bytes(std::span(text)));
    return base.string();
} catch (const std::filesystem::filesystem_error& error) {
    Log::Warning(std::string("[TruckBounceDropTester] Could not write summary: ") + error.what());
    return "write failed";
}

// ---- Keys and camera

void TruckBounceDropTester::OnUpdate() {
    if (Input::Pressed(Key::R)) RunSelectedTest();
    else if (Input::Pressed(Key::T)) PrepareSelectedTest();
}

void TruckBounceDropTester::OnLateUpdate() {
    if (truck_ && cameraFollowSpeed > 0)
        FollowTruck(1 - std::exp(-Lerp(0.25f, 6, cameraFollowSpeed) * Time::UnscaledDelta()));
}

void TruckBounceDropTester::FollowTruck(float share) {
    cameraLookPoint_ = Lerp(cameraLookPoint_, truck_->chassis->WorldCentreOfMass() + Vec3::Up() * cameraLookHeight, share);
    if (Camera* camera = Camera::Main())
        camera->GetTransform().SetPose(cameraLookPoint_ + cameraOffset, Quat::Look(-cameraOffset));
}

void TruckBounceDropTester::Describe(Type<TruckBounceDropTester>& t) {
    t.Name("TruckBounceDropTester").Base<Behaviour>();
    t.Field("truckId", &TruckBounceDropTester::truckId);
    t.Field("dropHeight", &TruckBounceDropTester::dropHeight);
    t.Field("cameraFollowSpeed", &TruckBounceDropTester::cameraFollowSpeed);
    t.Field("cameraOffset", &TruckBounceDropTester::cameraOffset);
    t.Field("cameraLookHeight", &TruckBounceDropTester::cameraLookHeight);
}

}  // namespace game
