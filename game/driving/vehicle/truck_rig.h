#pragma once

#include "engine/core/list.h"

namespace engine {
class Body;
}

namespace game {

class TruckRoot;

// Puts a truck together from three bodies, and takes it apart.
class TruckRig {
public:
    explicit TruckRig(TruckRoot& truck) : truck_(truck) {}

    bool InitializePhysics();  // false: a body is missing
    void SetUpPower(float powerMultiplier, bool onHardMode);
    // `tuned`: for players, from 0 with the weakest parts to 1 with the strongest
    static float PowerFactor(float horsepower, float tuned);
    void SetUpWheels();
    void RebuildSuspensionJoints();  // call it after an axle was put back
    void TakeApart();

    engine::List<engine::Body*> Bodies() const;  // contains each body only once
    float CarriedWeight() const;                 // kg that press on the ground
    void ChangeSteering(int steer);              // `steer`: a value of Steering
    void SetColliderLayers(int layer);           // affects the first collider of each axle

private:
    void DecoupleSoftBones() const;
    void BuildJoints();

    TruckRoot& truck_;
};

}  // namespace game
