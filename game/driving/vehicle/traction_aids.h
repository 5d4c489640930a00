#pragma once

namespace game {

class TruckRoot;

// The traction control of a truck's wheels, and what its preset says of aids.
class TractionAids {
public:
    explicit TractionAids(TruckRoot& truck) : truck_(truck) {}

    bool steerAssistance = true, tcs = true, esp = true;

    void SetTractionControl(bool enabled);
    bool GetTractionControl() const { return tractionControlEnabled_; }

private:
    TruckRoot& truck_;
    bool tractionControlEnabled_ = true;
};

}  // namespace game
