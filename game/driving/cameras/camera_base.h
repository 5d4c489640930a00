#pragma once

#include <string>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/free_stand.h"
#include "game/driving/cameras/free_way.h"
#include "game/driving/cameras/steep_view.h"

namespace engine {
class Body;
class Camera;
struct Filter;
}  // namespace engine

namespace game {

class LowEdge;

// The base of all the game's cameras. It is on the same object as an engine camera, moves it late in the frame, and keeps it
// out of walls and above the ground.
class CameraBase : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;

    std::string displayName = "Camera";  // the name by which Cameras::Find finds it
    Ref<engine::Transform> target;
    Ref<engine::Camera> selectedCamera;
    Vec3 lookAtOffset;       // the point that the camera aims at, seen from the target
    float lookAtHeight = 0;  // added to lookAtOffset, upwards
    float defaultFov = 0, originalFov = 0;
    float yMinLimit = -20, yMaxLimit = 80;  // limits of the pitch, degrees
    int minZoom = 15, maxZoom = 120;        // limits for the field of view when two fingers zoom
    bool allowRotation = true;
    bool clampToGeometry = true;
    float groundClearance = 0.5f;  // metres

    virtual bool Shown() const;
    virtual void Show(bool);
    virtual void Reset();  // restores the field of view
    virtual void SetLookAtRigidbody(engine::Body&) {}
    virtual void SetLookAtTransform(engine::Transform&) {}

    Vec3 LookAtVector() const { return lookAtOffset + Vec3{0, lookAtHeight, 0}; }
    static uint32_t BlockerMask();  // layers that stop a camera

    // Makes treetops and other things that trucks drive through open up before this place. Call it in each frame; it ends
    // when a camera is switched off.
    static void OpenViewOf(Vec3 truck);

    void OnAwake() override;
    void OnDisable() override;

    static void Describe(engine::Type<CameraBase>&);

protected:
    bool looksOverEdge_ = false;  // true: looks over an arena's edge from outside, and over containers and the like
    float shownFrom_ = 1;         // metres above a truck's middle: what it looks over hides nothing higher up
    // true: cars that stand there to be driven over block the view. Most cameras look over them
    bool stopsBeforeCars_ = false;

    // The rotation that looks at the target, or if a body tells its speed, at the place where it will be in so many seconds.
    engine::Quat LookAhead(const engine::Body* tracked, float seconds) const;

    void UpdateZoom();  // two fingers change defaultFov

    // The place that the camera may have on the way from the focus to where it would like to be. Walls pull it in at once,
    // and let it out slowly: with less haste, more slowly.
    Vec3 ClampToGeometry(Vec3 focus, Vec3 desired, float seconds, float haste = 1);
    Vec3 ClampAboveGround(Vec3 focus, Vec3 desired);
    // Lifts the camera over the truck if a wall has pushed it there: the nearer it is, the higher. `room`: metres that it
    // keeps from the truck's middle.
    Vec3 ClampOutOfTruck(Vec3 focus, Vec3 desired, float seconds, float room = 5);
    // Call it after a cut, so that the camera doesn't come from its old place.
    void ForgetWalls() {
        lift_ = liftVelocity_ = 0;
        freeWay_.Forget();
        steepView_.Forget();
        stand_.Forget();
    }
    float GroundPitchLimit(Vec3 focus, float distance);  // the lowest pitch that stays above the ground at the focus
    // Also gets the camera out of a car, and over a slope that rises between it and the focus
    Vec3 LiftOutOfGround(Vec3 place) const;
    // The given rotation, turned no more than it takes to have all of a truck in the picture, if there is room for it.
    engine::Quat HoldInPicture(engine::Quat, Vec3 place, Vec3 truck) const;
    float DropToShow(float distance) const;    // degrees to look below a truck's middle, so that none of it is cut off
    const float* TryGroundHeight(Vec3 focus);  // nullptr: there is none

    FreeStand stand_;  // corrects the place of every camera of a run, as the last step

private:
    float BlockerStandoff() const;
    const LowEdge* PassedEdge() const;  // nullptr: there is none, or it stops this camera
    engine::Filter Solid() const;       // the objects that the camera can't pass through

    FreeWay freeWay_;
    SteepView steepView_;
    float lift_ = 0, liftVelocity_ = 0;  // metres by which the camera is lifted over the truck
    float away_ = 0;                     // metres from the truck's middle, before `lift_`

    struct Ground {
        double at = -1;  // real time at which the ground was last looked for
        Vec3 from;
        bool found = false;
        float height = 0;
    } ground_;
};

}  // namespace game
