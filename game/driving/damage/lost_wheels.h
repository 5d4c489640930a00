#pragma once

#include <map>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class Body;
class PhysicsMaterial;
class SceneObject;
class Transform;
}  // namespace engine

namespace game {

class DamageController;
class FailureBoard;
class LooseWheelWobble;
class Wheel;

// The wheels of a truck that are loose or off, and how they were fitted. By corner.
class LostWheels {
public:
    LostWheels(DamageController& truck, FailureBoard& board) : truck_(truck), board_(board) {}

    bool IsLoose(int corner) const { return looseWheels_.contains(corner); }
    void Loosen(int corner);

    Wheel* Remove(int corner, float sparks);  // nullptr: this corner has no wheel
    void Restore(int corner);
    // Used for every wheel that comes off or goes back on, with or without its axle.
    void TakeOff(int corner, Wheel&);
    void PutBack(int corner, Wheel&, engine::Body& on);

    void TightenAll();
    void OnDestroy();

private:
    struct WheelOffState {  // how the wheel was fitted before it came off
        engine::Ref<engine::Transform> parent;
        engine::Vec3 localPosition;
        engine::Quat localRot;
        bool tireTrigger = false, offEnabled = false;
        int offLayer = 0;
        engine::Ref<engine::PhysicsMaterial> tireMat, offMat;
        engine::Ref<engine::SceneObject> stub;
    };
    void LeaveStub(WheelOffState&, const Wheel&);

    DamageController& truck_;
    FailureBoard& board_;
    std::map<int, WheelOffState> wheelOffState_;
    std::map<int, engine::Ref<LooseWheelWobble>> looseWheels_;
};

}  // namespace game
