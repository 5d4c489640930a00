#pragma once

#include <optional>

#include "engine/input/action.h"
#include "engine/render/camera.h"
#include "engine/scene/scenes.h"
#include "game/editor/level_names.h"

namespace KRB::RuntimeEditor {

// A camera that flies: by W, A, S and D, up and down by Z and X, or by what controls write into its inputs. This object is
// moved, and the camera, its child, is turned. It works while game time stands still.
class DroneCamera final : public engine::Behaviour {
public:
    engine::Ref<engine::Camera> droneCam;
    float minAngle = -75, maxAngle = 75;                                            // of the pitch
    float forwardSpeed = 7, backwardSpeed = 5, m_strafeSpeed = 5, m_liftSpeed = 5;  // m/s
    float turnSensitivtyY = 1, turnSensitivtyX = 1, turnSensitivtyZ = 1;
    float m_boundsFocusViewportRegion = 0.5f;
    engine::Vec2 m_focusLerpTime{0.25f, 1};  // seconds of the shortest and the longest flight
    engine::Bounds m_cameraBounds{{}, {1000, 1000, 1000}};

    float DriveInput = 0, StrafeInput = 0, LiftInput = 0, PitchInput = 0, YawInput = 0, RollInput = 0;  // -1 to 1
    float LookSensitivity = 1, SpeedScale = 1;
    float RollAngle = 0;
    engine::Ref<engine::SceneObject> LookAt;  // takes the place of all turning

    static constexpr float kDegreesPerSecond = 200;  // of pitch and yaw at full input

    void SetRotationPosition(engine::Vec3 position, engine::Quat rotation);
    void SetHomePosition(engine::Vec3 position, engine::Quat rotation, float fov) { m_home = {position, rotation, fov}; }
    void ClearHomePosition() { m_home.reset(); }
    void ResetRotation();  // goes home; without one it looks level
    void AdjustFOV(float degrees) { droneCam->SetFieldOfView(degrees); }
    void MatchRenderSettings(const engine::Camera* reference);
    bool IsUpright() const;
    float FOVSpeedMultiplier() const;  // 1 at 60 degrees, more in a narrow view

    void Focus(const engine::Bounds&);  // flies to where it sees all of the box, without turning
    bool IsFocusRoutineActive() const { return focus_.Running(); }

    void OnAwake() override;
    void OnUpdate() override;

    static void Describe(engine::Type<DroneCamera>&);

private:
    struct Home {
        engine::Vec3 position;
        engine::Quat rotation;
        float fov;  // 0: it stays
    };
    struct KeyAxis {
        engine::Action *negative, *positive;
        float Value() const;
    };

    void UpdatePosition(float seconds);
    void UpdateRotation(float seconds);
    engine::Task<void> Fly(engine::Vec3 target, float seconds);

    engine::ActionSet m_input;
    KeyAxis drive_{}, strafe_{}, lift_{};
    std::optional<Home> m_home;
    engine::Routine focus_;
    float maxSpeedMultiplier = 1;
};

// Turns the drone beside it while the right mouse button, or one finger, is dragged over the level.
class DroneLookControls final : public engine::Behaviour {
public:
    void OnUpdate() override;

    static constexpr int kOrder = -1;
    static void Describe(engine::Type<DroneLookControls>&);

private:
    bool dragging_ = false;
};

// A drone for one purpose, such as placing a camera of the level.
class RuntimeDroneCamera final : public engine::Behaviour {
public:
    engine::Ref<DroneCamera> m_droneCamera;
    bool editCamera = true;  // false: it hides when other cameras take over

    static RuntimeDroneCamera& Create(engine::Vec3 position, engine::Quat rotation, float fieldOfView);  // inactive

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
    engine::Bounds m_worldBounds;
    bool m_global = true;

    static RoamingCameraBounds* GetActiveBounds(engine::Scene);  // nullptr: it has none

    bool Contains(engine::Vec3 point) const { return m_worldBounds.Contains(point); }
    engine::Vec3 ClosestPoint(engine::Vec3 point) const { return m_worldBounds.Nearest(point); }

    static void Describe(engine::Type<RoamingCameraBounds>&);
};

}  // namespace KRB::RuntimeEditor
