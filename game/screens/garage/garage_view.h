#pragma once

#include <optional>
#include <vector>

#include "engine/core/object.h"
#include "engine/core/shapes.h"
#include "game/data/records/unlocks.h"

namespace engine {
class Camera;
class Renderer;
class SceneObject;
}  // namespace engine

namespace game {

class CameraRotate;
class TruckRoot;
class TruckUpgrade;

std::optional<engine::Bounds> SolidBounds(const engine::SceneObject&);  // the box around all visible meshes, in the world
float TruckViewLookAtHeight(const TruckRoot&);                          // height of the truck's middle above its origin

// How players see their truck in the garage: as a whole, or one part through a body that has faded away. It steers the
// current camera if that is one that orbits, and does nothing without the player's truck.
class GarageView {
public:
    static constexpr float SnapBackDelay = 1.2f;                         // seconds after a drag until the camera turns back
    static constexpr float SnapBackSpeed = 2.5f, FramingEaseSpeed = 11;  // how fast the view moves, as rates per second

    void FocusPart(UpgradeType, const TruckUpgrade* mount);
    void RestoreTruckCamera();
    void StopSnapBack() { snapBack_ = false; }

    void SetBodyFade(bool faded, bool ghostChassis = false, bool ghostWheels = false);
    void Ghost(bool wheels);  // makes the chassis transparent, and the wheels too if told so, until the next SetBodyFade

    // While on, what the camera looks at is seen in the middle of the room that panels leave.
    void EnableOffsetFraming();
    void DisableOffsetFraming();

    // Call it each frame. `freeSpaceCenter`: shares of the screen from its upper left.
    void Update(engine::Vec2 freeSpaceCenter, float seconds);

    void TurnByKeys(float seconds);  // call it in OnUpdate, since later the dialog has no keys

private:
    void SnapBackTick(float seconds);

    engine::Vec2 focus_;  // yaw and pitch that the camera returns to
    bool snapBack_ = false;
    double lastDragTime_ = 0;
    engine::Ref<engine::Camera> framedCamera_;
    engine::Vec2 framingShift_;  // in halves of the picture's size
    std::vector<engine::Ref<engine::Renderer>> hiddenBodyRenderers_;
};

}  // namespace game
