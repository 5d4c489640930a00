#include "game/replay/playback/taken_truck.h"

#include "engine/render/renderer.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/tarp/tarp.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/wheels/wheel.h"
#include "game/replay/playback/truck_poser.h"

using namespace engine;

namespace game {

static bool SwitchOff(Behaviour* behaviour) {
    const bool was = behaviour && behaviour->Enabled();
    if (was) behaviour->SetEnabled(false);
    return was;
}

TakenTruck::TakenTruck(const ReplayRecording& recording, int index)
    : _recording(recording),
      _data(recording.Trucks[index]),
      _index(index),
      _car(_data.Live),
      _corners(CornerWheels(*_car)),
      _input(std::make_shared<InputNone>()) {
    CarController& car = *_car;
    _previousInput = std::exchange(car.inputController, _input);
    _previousMarks = std::exchange(car.MarksSuppressed, true);
    car.ReplayDriven = true;
    car.pedals = {};
    _drivetrainEnabled = SwitchOff(car.drivetrain.Get());
    _damageEnabled = SwitchOff(car.damageController.Get());
    if (DamageController* damage = car.damageController.Get()) {
        damage->SuppressFailureHud = true;
        _wheelDamage = damage->wheelDamage;
    }
    _tricksEnabled = car.trickController && car.trickController->IsEnabled();
    if (_tricksEnabled) car.trickController->Disable();
    for (const Ref<Wheel>& wheel : car.allWheels)
        if (wheel && (wheel->Enabled() || wheel->broken)) _enabledWheels.push_back(wheel);
}

void TakenTruck::Release() {
    if (!_car) return;
    CarController& car = *_car;
    SetHidden(false);
    car.ReplayDriven = false;
    car.pedals = {};
    car.MarksSuppressed = _previousMarks;
    if (car.inputController == _input) car.inputController = _previousInput;
    if (_drivetrainEnabled && car.drivetrain) car.drivetrain->SetEnabled(true);
    if (DamageController* damage = car.damageController.Get()) {
        damage->SetEnabled(_damageEnabled);
        damage->SuppressFailureHud = false;
        damage->wheelDamage = _wheelDamage;  // watching is no repair
    }
    if (_tricksEnabled && car.trickController) car.trickController->Enable();
    for (const Ref<Wheel>& wheel : _enabledWheels)
        if (wheel && !wheel->broken) wheel->SetEnabled(true);
}

void TakenTruck::Apply(const ReplayEvent& event) const {
    if (!_car) return;
    if (event.Type == ReplayEventType::TarpDrop)
        if (auto* tarp = _car->Get<Tarp>(Where::Below, Inactive::Include)) tarp->ForceDrop();
    DamageController* const damage = _car->damageController.Get();
    if (!damage || !_car->isInit) return;  // one that is only looked at has no machinery to fail
    if (event.Type == ReplayEventType::Failure) damage->ApplyFailure(TruckFailureId(uint8_t(event.A)), event.B);
    if (event.Type == ReplayEventType::WheelRemoved) damage->RemoveWheel(event.A, false);
    if (event.Type == ReplayEventType::FailuresReset) damage->ResetFailures();
}

void TakenTruck::RestWheels() const {
    if (!_car) return;
    for (const Ref<Wheel>& wheel : _car->allWheels) {
        if (!wheel) continue;
        wheel->SetEnabled(false);
        wheel->hasContact = wheel->onGroundDown = false;
    }
}

void TakenTruck::Show(float time) {
    if (!_car) return;
    SetHidden(!_recording.InRound(_index, time));
    int sample;
    float fraction;
    if (_hidden || !_data.Index(_recording, time, sample, fraction)) return;

    const int next = std::min(sample + 1, _data.SampleCount() - 1);
    if (Drivetrain* drivetrain = _car->drivetrain.Get()) {
        drivetrain->rpm = Lerp(_data.Rpm[sample], _data.Rpm[next], fraction);
        drivetrain->velo = Lerp(_data.Speed[sample], _data.Speed[next], fraction);
    }
    _car->pedals.throttle = _data.Throttle[sample] / 255.f;
    _car->pedals.braking = _data.Brake[sample] / 255.f;
    for (int corner = 0; corner < ReplayTruck::WheelCount; corner++) {
        Wheel* const wheel = _corners[corner].Get();
        if (!wheel) continue;
        PoseWheel(_data, corner, *wheel, sample, fraction);
        if (_car->isInit) wheel->ReplayDust(_data.WheelDust[corner][sample] / 255.f, _data.Speed[sample]);
    }
    _car->UpdateSuspension();
}

void TakenTruck::SetHidden(bool hidden) {
    if (std::exchange(_hidden, hidden) == hidden) return;
    if (hidden) {
        _car->pedals.throttle = 0;
        for (Renderer* renderer : _car->GetAll<Renderer>(Where::Below, Inactive::Include))
            if (renderer->Enabled()) _hiddenRenderers.push_back(renderer);
    }
    for (const Ref<Renderer>& renderer : _hiddenRenderers)
        if (renderer) renderer->SetEnabled(!hidden);
    if (!hidden) _hiddenRenderers.clear();
}

}  // namespace game
