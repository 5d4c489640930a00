#pragma once

namespace game {

class CarController;

// Watches how a truck moves and scores its tricks.
class TrickMachine {
public:
    explicit TrickMachine(const CarController&);

    int OnGroundWheels = 0;
    double AllWheelsLastAirTime = 0;  // when all wheels were last in the air

    void ManualUpdate() {}    // every 0.2 s
    void ManualFastUpdate();  // every 0.1 s
    void CancelTrick() {}

private:
    const CarController& truck;
};

}  // namespace game
