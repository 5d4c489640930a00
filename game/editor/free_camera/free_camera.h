#pragma once

#include "engine/render/camera.h"
#include "engine/ui/event_system.h"
#include "game/editor/free_camera/free_camera_input.h"

namespace game {

// Flies the camera on or below its object by mouse, keys and fingers, at a steady height over the terrain. FreeCameraInput lists the
// gestures. The object is moved, and the camera is turned.
class FreeCamera final : public engine::Behaviour {
public:
    FreeCameraInput::Settings input;
    bool smoothInput = true;  // input fades over the next frames, by these shares a frame:
    float smoothMovementDamping = 0.1f, smoothRotationDamping = 0.1f;
    float boundsFocusViewportRegion = 0.5f;  // share of the view that a focused box fills
    engine::Vec2 focusLerpTime{0.25f, 1};    // seconds of the shortest and of the longest glide
    float moveSpeed = 1, lookSpeed = 1, orbitSpeed = 1;
    uint32_t terrainLayerMask = 0;
    float terrainCastMaxDistance = 200;  // 0: it does not follow the terrain
    float minGroundClearance = 1;        // the camera keeps this far above the ground. 0: it may go below it

    // Glides there without turning, and takes no input meanwhile.
    void Focus(engine::Vec3 point, float distance);
    void Focus(const engine::Bounds&);
    bool IsFocusing() const { return focusRoutine_.has_value(); }

    void Enable(bool);  // switches the camera's object on or off
    void ZeroInput() { input_.movementInput = {}, input_.rotationInput = {}; }

    // Never beyond 86 degrees up or down. A positive pitch looks up.
    static engine::Quat AddRotation(engine::Quat, float yaw, float pitch);

    void OnEnable() override { keepsKeys_.emplace(); }
    void OnLateUpdate() override;
    void OnDisable() override;

    static void Describe(engine::Type<FreeCamera>&);

private:
    struct Glide {
        engine::Vec3 start, goal;
        float seconds, done = 0;
    };

    engine::Camera& Eye() const { return *engine::Ref(Get<engine::Camera>(engine::Where::Below)); }
    void StepGlide();
    void TryFocusFromDoubleTap(engine::Vec2 screen);
    void Turn();
    void Move();
    void Fade();
    std::optional<float> TryGetTerrainHeight() const;  // the camera's height above the ground

    FreeCameraInput input_;
    // Stops menus from taking the camera's keys: W would move into a search field
    std::optional<engine::ui::NavigationPause> keepsKeys_;
    std::optional<Glide> focusRoutine_;
};

}  // namespace game
