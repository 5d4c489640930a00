#pragma once

namespace game {

class TruckRoot;

// Spinning on the spot at full lock, and the push that turns a truck off its side.
class SpinStates {
public:
    explicit SpinStates(TruckRoot& truck) : truck_(truck) {}

    void RightItself();    // call it in each physics step
    void WatchFullLock();  // call it each frame, after RightItself
    void DetectDonut();

private:
    void EndSpin();
    void FollowSpin(bool spinning) const;

    TruckRoot& truck_;
    double fullLock_ = 0;  // when the steering reached its stop
    bool enteredFullLock_ = false;
    float lastAngle_ = 0, totalAngle_ = 0;
};

}  // namespace game
