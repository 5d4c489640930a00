#include "game/replay/playback/taken_truck.h"

#include "engine/render/renderer.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/tarp/tarp.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_marks.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheel_dust.h"
#include "game/replay/playback/truck_poser.h"

using namespace engine;

namespace game {

static bool SwitchOff(Behaviour* behaviour) {
    const bool was = behaviour && behaviour->Enabled();
    if (was) behaviour->SetEnabled(false);
    return was;
}

TakenTruck::TakenTruck(const ReplayRecording& recording, int index)
    : recording_(recording),
      data_(recording.trucks[index]),
      index_(index),
      car_(data_.live),
      corners_(CornerWheels(*car_)),
      input_(std::make_shared<InputNone>()) {
    TruckRoot& car = *car_;
    previousInput_ = std::exchange(car.inputController, input_);
    previousMarks_ = std::exchange(car.marks->suppressed, true);
    car.replayDriven = true;
    car.pedals = {};
    drivetrainEnabled_ = SwitchOff(car.drivetrain.Get());
    damageEnabled_ = SwitchOff(car.damageController.Get());
    if (DamageController* damage = car.damageController.Get()) {
        damage->suppressFailureHud = true;
        wheelDamage_ = damage->wheelDamage;
    }
    tricksEnabled_ = car.trickController && car.trickController->IsEnabled();
    if (tricksEnabled_) car.trickController->Disable();
    for (const Ref<Wheel>& wheel : car.allWheels)
        if (wheel && (wheel->Enabled() || wheel->broken)) enabledWheels_.push_back(wheel);
}

void TakenTruck::Release() {
    if (!car_) return;
    TruckRoot& car = *car_;
    SetHidden(false);
    car.replayDriven = false;
    car.pedals = {};
    car.marks->suppressed = previousMarks_;
    if (car.inputController == input_) car.inputController = previousInput_;
    if (drivetrainEnabled_ && car.drivetrain) car.drivetrain->SetEnabled(true);
    if (DamageController* damage = car.damageController.Get()) {
        damage->SetEnabled(damageEnabled_);
        damage->suppressFailureHud = false;
        damage->wheelDamage = wheelDamage_;  // watching a replay must not repair the truck
    }
    if (tricksEnabled_ && car.trickController) car.trickController->Enable();
    for (const Ref<Wheel>& wheel : enabledWheels_)
        if (wheel && !wheel->broken) wheel->SetEnabled(true);
}

void TakenTruck::Apply(const ReplayEvent& event) const {
    if (!car_) return;
    if (event.type == ReplayEventType::TarpDrop)
        if (auto* tarp = car_->Get<Tarp>(Where::Below, Inactive::Include)) tarp->ForceDrop();
    DamageController* const damage = car_->damageController.Get();
    if (!damage || !car_->isInit) return;  // a truck that is only shown has no machinery that could fail
    if (event.type == ReplayEventType::Failure) damage->ApplyFailure(TruckFailureId(uint8_t(event.a)), event.b);
    if (event.type == ReplayEventType::WheelRemoved) damage->RemoveWheel(event.a, false);
    if (event.type == ReplayEventType::FailuresReset) damage->ResetFailures();
}

void TakenTruck::ResetMachinery() const {
    if (car_ && car_->damageController) car_->damageController->ResetFailures();
}

void TakenTruck::RestWheels() const {
    if (!car_) return;
    for (const Ref<Wheel>& wheel : car_->allWheels) {
        if (!wheel) continue;
        wheel->SetEnabled(false);
        wheel->SetOnGround(false);
    }
}

void TakenTruck::Show(float time) {
    if (!car_) return;
    SetHidden(!recording_.InRound(index_, time));
    int sample;
    float fraction;
    if (hidden_ || !data_.Index(recording_, time, sample, fraction)) return;

    const int next = std::min(sample + 1, data_.SampleCount() - 1);
    if (Drivetrain* drivetrain = car_->drivetrain.Get()) {
        drivetrain->rpm = Lerp(data_.rpm[sample], data_.rpm[next], fraction);
        drivetrain->velo = Lerp(data_.speed[sample], data_.speed[next], fraction);
    }
    car_->pedals.throttle = data_.throttle[sample] / 255.f;
    car_->pedals.braking = data_.brake[sample] / 255.f;
    for (int corner = 0; corner < ReplayTruck::WheelCount; corner++) {
        Wheel* const wheel = corners_[corner].Get();
        if (!wheel) continue;
        PoseWheel(data_, corner, *wheel, sample, fraction);
        if (car_->isInit) wheel->dirt->ReplayDust(data_.wheelDust[corner][sample] / 255.f, data_.speed[sample]);
    }
    car_->UpdateSuspension();
}

void TakenTruck::SetHidden(bool hidden) {
    if (std::exchange(hidden_, hidden) == hidden) return;
    if (hidden) {
        car_->pedals.throttle = 0;
        for (Renderer* renderer : car_->GetAll<Renderer>(Where::Below, Inactive::Include))
            if (renderer->Enabled()) hiddenRenderers_.push_back(renderer);
    }
    for (const Ref<Renderer>& renderer : hiddenRenderers_)
        if (renderer) renderer->SetEnabled(!hidden);
    if (!hidden) hiddenRenderers_.clear();
}

}  // namespace game
