#pragma once

#include <array>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "engine/physics/joint.h"
#include "game/driving/failures/truck_failure.h"

namespace engine {
class Collider;
class Renderer;
class SceneObject;
}  // namespace engine

namespace game {

class DamageController;
class LostWheels;

// The axles of a truck that came off, or sag. 0 is the front one, 1 the back one.
class LostAxles {
public:
    LostAxles(DamageController& truck, LostWheels& wheels) : damage_(truck), wheels_(wheels) {}

    void Detach(int axle);
    void Restore(int axle);  // its joint is made anew by the car controller
    bool IsOff(int axle) const { return axleOffPose_[std::size_t(axle)].has_value(); }
    // Whether the wheel is off because its whole axle is
    bool TookWheel(int corner) const { return axleOffWheels_.contains(corner); }

    void SetSag(TruckFailureId, int axle, float roll, float drop);  // degrees; 0 to 1
    void ClearSag(TruckFailureId);
    void ClearAllSag();
    void OnPhysics();

    void OnDestroy();

private:
    struct AxleOffPose {
        engine::Vec3 localPos;
        engine::Quat localRot;
    };
    struct AxleLinkBreak {  // a link that hangs loose: the real one is hidden
        int axle;
        std::vector<engine::Ref<engine::Renderer>> hidden;
        engine::Ref<engine::SceneObject> clone;
    };
    struct AxleJointOrig {
        engine::JointAxis roll, travel;
        engine::Vec3 connectedAnchor;
        bool autoAnchor;
    };
    struct AxleSag {
        float roll = 0, drop = 0;
    };
    struct AxleContact {  // between a collapsed axle and the chassis
        struct Pair {
            engine::Ref<engine::Collider> axle, chassis;
            bool wasIgnored;
        };
        std::vector<Pair> pairs;  // empty: they don't touch
        float pushOut = 0;        // the body's original value, which is put back later
    };
    void BreakAxleSuspensionLinks(int axle);
    void BreakAxleMountPins(int axle);
    void RecomposeAxle(int axle);
    void UpdateAxleBodyContact(int axle, bool touches);
    void BearDown(int axle, float drop);
    void DampCollapsedAxleContact(int axle);

    DamageController& damage_;
    LostWheels& wheels_;
    std::set<int> axleOffWheels_;
    std::array<std::optional<AxleOffPose>, 2> axleOffPose_;
    std::vector<AxleLinkBreak> axleLinkBreaks_;
    std::array<std::optional<AxleJointOrig>, 2> axleOrig_;
    // how far axles sag, by the failure that causes it and by axle
    std::map<std::pair<TruckFailureId, int>, AxleSag> axleSag_;
    std::array<AxleContact, 2> axleContact_;
    float chassisDepenetrationOrig_ = 0;
};

}  // namespace game
