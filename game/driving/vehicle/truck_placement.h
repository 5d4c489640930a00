#pragma once

#include <optional>

#include "engine/core/maths.h"
#include "engine/core/shapes.h"
#include "engine/scene/behaviour.h"

namespace engine {
class LayerSet;
}

namespace game {

class TruckRoot;

// Puts a truck somewhere, so that it sits there as if it had driven up. If a truck, a barrier or a building is in the way,
// it puts the truck beside that; only MoveTo takes the place as it is. Other players' trucks don't count: when all are placed
// at the same time, they may be about to leave.
// Source files: truck_placement.cpp, truck_room.cpp.
class TruckPlacement {
public:
    using Vec3 = engine::Vec3;
    using Quat = engine::Quat;

    explicit TruckPlacement(TruckRoot& truck) : truck_(truck) {}

    void Capture();  // notes how the axles rest below the chassis. Call it once, before anything moves
    void MoveTo(Vec3 position, Quat rotation);
    void MoveToGround(Vec3 position, Quat rotation);
    void MoveToAir(Vec3 position, Quat rotation);  // puts the truck at exactly this height, even if there is no ground
    // Call it for a truck that appears by itself: the truck comes beside other players' trucks, and not in their drivers'
    // view
    void KeepOffPlayers();
    bool StepAside();  // like KeepOffPlayers, but only if another player's truck is in the way. True: this truck has moved
    double placedAt = -engine::kInfinity;  // game time at which the truck was placed
    void Respawn(bool moveBackward);       // true: for a player, who wants to drive off at once
    void Respawn(Vec3 position, Quat rotation, bool moveBackward);
    // Where the truck must be so that its tyres stand on this spot. Unlike MoveToGround, this needs no initialised truck
    Vec3 StandingOn(Vec3 spot) const;
    void RecoverFromVoid();  // a truck that left the world comes back to where it last had two wheels on the ground

    void SettleOnSprings();
    void StandStill();  // stops the truck in forward gear, and its wheels: those of a truck on its roof would spin for ever
    void CancelGroundSeat() { groundSeat_.Stop(); }
    void ApplyStaticShockSag();
    float TyreSink() const;  // how far a tyre sinks in under the truck's weight, metres

    // How far tuning has moved the axles from where they were built.
    Vec3 frontAxleShift, backAxleShift;
    void RestoreAxles();
    void LetSuspensionBeTuned();  // call it after the joints were made

    struct ContactLift {
        // How far the truck must rise so that no tyre sinks in; the height of the ground below that tyre
        float lift, groundY;
    };
    std::optional<ContactLift> TryGetContactLift(Vec3 probeOffset, uint32_t layers) const;  // none: no tyre finds any ground
    std::optional<ContactLift> TryGetGroundContactLift(uint32_t layers) const { return TryGetContactLift({}, layers); }

private:
    void LiftOutOfGround(uint32_t layers);

    struct Pose {
        Vec3 position;
        Quat rotation;
    };

    // truck_room.cpp
    enum class Players { Pass, Count, CountWithView };
    void MakeRoom(Vec3 from, Players = Players::Pass);
    void MeasureTruck();
    void StandAt(Vec3 place);
    static constexpr float kTight = 0.95f;  // share of the truck's size that must be free: it may touch a wall
    bool HasRoom(Vec3 place, Players, float room = kTight, const engine::LayerSet* inTheWay = nullptr) const;
    void FaceFreeWay();
    std::optional<Vec3> PlaceOnGround(Vec3 near) const;
    bool HangsOnBarrier() const;  // partly on top of it, partly over the ground beside it
    void NoteWhereItStands();
    Vec3 WithinArena(Vec3 place) const;

    Pose AwayFromEdge(const Pose&) const;
    float StandsHigher() const;  // metres, for its suspension and its tyres, than it was built

    TruckRoot& truck_;
    Pose orgFront_, orgBack_;      // poses of the axles at rest, relative to the chassis
    float orgRendererHeight_ = 0;  // height of the chassis above the tyres' lowest point
    Pose lastGrounded_;            // the last pose on the ground within the arena
    engine::Bounds size_;          // size of the truck at rest, as seen from its chassis; zero: not measured yet
    engine::Routine groundSeat_;
};

}  // namespace game
