#pragma once

#include <optional>
#include <vector>

#include "engine/core/object.h"

namespace engine {
class Body;
enum class Freeze;
}  // namespace engine

namespace game {

class TruckRoot;

// A truck that does not drive: held while somebody places it, posed in the garage, or on a stand.
class TruckHold {
public:
    explicit TruckHold(TruckRoot& truck) : truck_(truck) {}

    void HoldForPlacement();  // no body moves until the release
    void ReleaseFromPlacement();

    void KeepOnSpot(bool);  // holds the truck on any slope until the start. It can only sink onto its springs
    bool IsKeptOnSpot() const { return freeToMove_.has_value(); }

    void SetPosePreviewPhysicsActive(bool);  // the axles stand still, and the chassis hangs between them
    bool PosePreviewPhysicsActive() const { return !posePreviewBodies_.empty(); }

    void InitializeDisplayOnWheels(bool matchGameplay);  // silent, on its springs, and held in its place
    void InitializeGarage();

    static void Halt(engine::Body&);

private:
    struct HeldBody {  // a body's state before the truck was held
        explicit HeldBody(engine::Body&);
        void Release() const;

        engine::Ref<engine::Body> body;
        bool kinematic, interpolated;
        engine::Freeze frozen;
    };

    TruckRoot& truck_;
    std::vector<HeldBody> placementBodies_, posePreviewBodies_;
    std::optional<engine::Freeze> freeToMove_;  // the chassis' frozen axes before the truck was held
    bool posePreviewCreatedPhysicsJoints_ = false;
};

}  // namespace game
