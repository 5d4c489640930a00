#pragma once

#include <optional>
#include <string>

#include "engine/core/turns.h"
#include "engine/input/action.h"
#include "engine/render/camera.h"
#include "engine/scene/scenes.h"
#include "game/editor/cameras/solid_scenery.h"

namespace game {

// A camera that flies: by W, A, S and D, up and down by Z and X, or by what controls write into its inputs. This object is
// moved, and the camera, its child, is turned. It works while game time stands still.
class DroneCamera final : public engine::Behaviour {
public:
    engine::Ref<engine::Camera> droneCam;
    float minAngle = -75, maxAngle = 75;                                        // degrees of pitch
    float forwardSpeed = 7, backwardSpeed = 5, strafeSpeed = 5, liftSpeed = 5;  // m/s
    float turnSensitivtyY = 1, turnSensitivtyX = 1, turnSensitivtyZ = 1;        // Z: by Q and E; 0 keeps the horizon level
    float boundsFocusViewportRegion = 0.5f;
    engine::Vec2 focusLerpTime{0.25f, 1};  // seconds of the shortest and the longest flight
    engine::Bounds cameraBounds{{}, {1000, 1000, 1000}};
    bool staysOutside = false;  // whether it stays outside the ground and all objects

    float driveInput = 0, strafeInput = 0, liftInput = 0, pitchInput = 0, yawInput = 0, rollInput = 0;  // -1 to 1
    float lookSensitivity = 1, speedScale = 1;
    float rollAngle = 0;
    engine::Ref<engine::SceneObject> lookAt;  // if it is set, the camera always looks at it, and can't be turned

    static constexpr float kDegreesPerSecond = 200;  // of pitch and yaw at full input

    void SetRotationPosition(engine::Vec3 position, engine::Quat rotation);
    void SetHomePosition(engine::Vec3 position, engine::Quat rotation, float fov) { home_ = {position, rotation, fov}; }
    void ResetRotation();  // goes back to its home. Without one, it stays where it is and looks level
    void AdjustFOV(float degrees) { droneCam->SetFieldOfView(degrees); }
    void MatchRenderSettings(const engine::Camera* reference);
    bool IsUpright() const;

    void Focus(const engine::Bounds&);  // flies to where it sees all of the box, without turning
    bool IsFocusRoutineActive() const { return focus_.Running(); }

    void OnAwake() override;
    void OnUpdate() override;

    static void Describe(engine::Type<DroneCamera>&);

private:
    struct Home {
        engine::Vec3 position;
        engine::Quat rotation;
        float fov;  // 0: the field of view stays the same
    };
    struct KeyAxis {
        engine::Action *negative, *positive;
        float Value() const;
    };

    void UpdatePosition(float seconds);
    engine::Vec3 SlideAlong(engine::Vec3 way);  // moves along obstacles, and returns the place that it reaches
    void UpdateRotation(float seconds);
    engine::Task<void> Fly(engine::Vec3 target, float seconds);

    engine::ActionSet input_;
    KeyAxis drive_{}, strafe_{}, lift_{}, roll_{};
    std::optional<Home> home_;
    engine::Routine focus_;
    float maxSpeedMultiplier_ = 1;
    std::optional<SolidScenery> scenery_;  // made when the camera first moves
};

// Turns the drone beside it while the right mouse button, or one finger, is dragged over the level; or by the right stick of
// a pad.
class DroneLookControls final : public engine::Behaviour {
public:
    void OnUpdate() override;

    static constexpr int kOrder = engine::Order::kGrips;
    static void Describe(engine::Type<DroneLookControls>&);

private:
    bool dragging_ = false;
};

// A drone for one purpose, such as placing a camera of the level.
class RuntimeDroneCamera final : public engine::Behaviour {
public:
    engine::Ref<DroneCamera> droneCamera;
    bool editCamera = true;  // false: it hides when other cameras take over

    // the new drone is inactive at first
    static RuntimeDroneCamera& Create(engine::Vec3 position, engine::Quat rotation, float fieldOfView);
    static std::string HowToFly(bool byPad);  // explains the controls to players

    engine::Vec3 Position() const;
    engine::Quat Rotation() const;

    void OnAwake() override;

    static void Describe(engine::Type<RuntimeDroneCamera>&);

private:
    void OnCameraEditMode(bool on);
};

// The box within which cameras that roam a scene stay.
class RoamingCameraBounds final : public engine::Behaviour {
public:
    engine::Bounds worldBounds;
    bool global = true;

    static RoamingCameraBounds* GetActiveBounds(engine::Scene);  // nullptr: the scene has none

    bool Contains(engine::Vec3 point) const { return worldBounds.Contains(point); }
    engine::Vec3 ClosestPoint(engine::Vec3 point) const { return worldBounds.Nearest(point); }

    static void Describe(engine::Type<RoamingCameraBounds>&);
};

}  // namespace game
