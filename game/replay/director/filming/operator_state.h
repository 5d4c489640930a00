#pragma once

#include "game/driving/cameras/free_stand.h"
#include "game/replay/director/filming/shots.h"

namespace game::directing {

// The task of a camera: what it films, and how.
struct Assignment {
    ReplayCameraMode mode;
    int truck;
    const ReplayCameraRegion* directed = nullptr;  // the shot that the director has set; nullptr: the mode decides
};

// The person behind a camera: follows a framing a little late, leads the truck, and never loses it.
class OperatorState {
public:
    // After a jump in time, it first simulates the moments before, so that the picture doesn't depend on how playback got
    // there.
    View Operate(const FilmSet&, float t, const Assignment&);
    // Simulates a single step, without the moments before and without a shaking hand.
    View OperatorStepTo(const FilmSet&, float t, const Assignment&);

    // Pulls the view in front of what would hide the focus, and lets it out again slowly. It never stands in something.
    void KeepInSight(const FilmSet&, float t, Vec3 focus, View&);
    // Like KeepInSight for a truck, but also makes the lens wide enough for it.
    void KeepTruckInView(const FilmSet&, float t, int truck, View&);

    void Cut() { shot_.reset(), onTruck_ = false; }
    bool HoldsTruck() const { return holdsTruck_; }

private:
    void Follow(const Framing&, Vec3 rigLead, Vec3 aim, float seconds);
    // Turns the camera by at most `most` degrees to get the truck into the frame. If that isn't enough, the lens has to
    // become wider: see KeepTruckInView.
    void HoldTruckInFrame(const FilmSet&, float t, int truck, float most);
    void HoldInFrame(const Lens&, Vec3 subject);
    void StepOut(Vec3 focus, float seconds, View&);
    void AimAt(Vec3);
    Quat Looking() const { return Quat::Euler({pitch_, yaw_, 0}); }

    std::optional<uint32_t> shot_;
    float time_ = 0;
    CameraOperator hands_;
    Vec3 rig_, rigVelocity_;
    float yaw_ = 0, yawVelocity_ = 0, pitch_ = 0, pitchVelocity_ = 0, zoom_ = 60, zoomVelocity_ = 0;
    // how far from the focus the camera stands, as a share of the wished distance; and when that was worked out
    float sightEase_ = 1, sightTime_ = 0;
    Vec3 lastDesired_;
    FreeStand stand_{FreeStand::Trucks::Pass};
    bool holdsTruck_ = false, onTruck_ = false;  // whether the camera films the truck; whether it is mounted on it
};

inline constexpr float kSteepestPitch = 85;
Vec2 AimAngles(Vec3 way);  // yaw, and pitch downwards

}  // namespace game::directing
