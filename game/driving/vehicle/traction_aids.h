#pragma once

namespace game {

class TruckRoot;

// Driving aids that can be switched on. Trucks usually drive without them: their wheels have a traction control of their
// own.
class TractionAids {
public:
    explicit TractionAids(TruckRoot& truck) : truck_(truck) {}

    bool steerAssistance = true, tcs = true, esp = true, bothDirections = true;
    // absThreshold and tcsThreshold: slip beyond that of the best grip
    float absThreshold = 0, tcsThreshold = 0, espStrength = 2;
    bool absTriggered = false, tcsTriggered = false, espTriggered = false;
    void DoABS();
    void DoTCS();
    void DoESP();

    // Switches the traction control of the wheels.
    void SetTractionControl(bool enabled);
    void ToggleTractionControl() { SetTractionControl(!tractionControlEnabled_); }
    bool GetTractionControl() const { return tractionControlEnabled_; }

private:
    TruckRoot& truck_;
    bool tractionControlEnabled_ = true;
};

}  // namespace game
