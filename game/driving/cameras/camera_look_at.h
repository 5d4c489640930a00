#pragma once

#include <vector>

#include "game/driving/cameras/camera_base.h"

namespace engine {
class AudioListener;
}

namespace game {

class Outlook;

// Stands beside the track, turns after its target and zooms.
class CameraLookAt final : public CameraBase {
public:
    int groupNumber = 0;       // the group that cuts to this camera
    float damping = 0;         // how fast it turns
    bool fieldOfView = false;  // true: it zooms between fieldOfViewStart and fieldOfViewEnd, in degrees
    float fieldOfViewStart = 0, fieldOfViewEnd = 0, fieldOfViewDamping = 0;
    float maxDistance = 1;             // metres: from here on it sees the narrowest; 0: it does not zoom
    Ref<engine::Body> trackRigidbody;  // if set, the camera aims ahead of the target by this body's speed
    float trackingLead = 0;            // seconds
    bool roves = false;                // flies along where it sees the target, while the others of its group don't

    float GetFov() const;
    engine::Quat GetRotation() const;  // the rotation that looks towards the target

    struct Flight {
        float share = 0;  // share of the coming second in which it shows the target
        Vec3 offset;
    };
    Flight BestFlight(const Outlook&) const;
    void Begin(const Flight&);
    bool Flies() const { return roves && flight_ != Vec3{}; }  // false while it waits before a wall, too

    void Show(bool) override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<CameraLookAt>&);

private:
    Vec3 Velocity() const;
    void AimAtOnce();
    void FlyAlong(float seconds);
    void PlaceEars() const;
    void KeepInPicture();

    Ref<engine::AudioListener> ears_;
    Vec3 offset_, flight_;  // offset_: from the target; flight_: m/s
};

// Directs a group of CameraLookAt: the picture comes from the nearest of those that see the target.
class CameraLookAtGroup final : public CameraBase {
public:
    std::vector<Ref<CameraLookAt>> cameras;
    int groupNumber = 0;
    float minimumCameraTime = 1;      // seconds between two choices
    float minimumCameraDistance = 0;  // metres by which another camera must be nearer to take over
    Ref<CameraLookAt> currentCamera;

    void FindCamera();
    void SetCamera(CameraLookAt&);

    void Show(bool) override;
    void SetLookAtRigidbody(engine::Body&) override;
    void SetLookAtTransform(engine::Transform&) override;

    static void Describe(engine::Type<CameraLookAtGroup>&);

private:
    void ManualUpdate();
    CameraLookAt* Best(const Outlook&) const;
    void Aim(engine::Transform&, engine::Body*);

    float sinceCut_ = 0;  // seconds
};

}  // namespace game
