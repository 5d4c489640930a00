#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/layers.h"
#include "game/driving/cameras/settings_game.h"

namespace engine {
class Body;
}

namespace game {

// Starting values of cameras that follow a truck. SettingsGame gives each of its cameras another distance and height.
// Metres, degrees and seconds.
struct SettingsCamera {
    bool lerpToTarget = false;
    float lerpTargetDamping = 1;
    float distance = 10, height = 2, heightDamping = 32, lookAtHeight = 0;
    engine::Ref<engine::Body> parentRigidbody;
    bool freeRotation = false;
    float rotationSnapTime = 0.3f;
    float distanceSnapTimeIn = 0.1f, distanceSnapTimeOut = 0.5f, distanceMultiplier = 0.05f;
    float fieldOfViewSnapTimeIn = 0.3f, fieldOfViewSnapTimeOut = 0.3f, fieldOfViewStart = 30, fieldOfViewEnd = 36;
    float velocityRotationThreshold = 15;  // m/s backwards from which the camera swings round

    static void Describe(engine::Type<SettingsCamera>&);
};

// Where the sprite menus of the main menu stand, for each class of screens.
struct SettingsUI {
    template <class T> using ByDevice = std::array<T, 3>;

    ByDevice<engine::Vec3> truckSelectionPosition{
        {{-0.1472377f, -1.006035f, 1}, {-0.0613565f, -1.006035f, 1}, {-0.3078442f, -1.006035f, 1}}};
    ByDevice<engine::Quat> truckSelectionRotation{HalfTurn(), HalfTurn(), HalfTurn()};
    ByDevice<engine::Vec3> truckDriveButtonPosition{kDriveButton, kDriveButton, kDriveButton};

    static int Device();  // depends on the width of the screen
    engine::Vec3 TruckSelectionPosition() const { return truckSelectionPosition[std::size_t(Device())]; }

private:
    static constexpr engine::Vec3 kDriveButton{0.1005344f, 0, 1.764461f};
    static engine::Quat HalfTurn() { return engine::Quat::Euler({0, 180, 0}); }
};

// Nothing reads the next three groups. What counts is with the trucks (see how they are tuned: tests/game/driving/handling) and,
// for grounds, in driving/surfaces.
struct SettingsTruck {
    float angleUpdateTime = 0.7f, angleStart = 0.2f;
    uint32_t wheelCollisionMask = engine::Layers::Mask({"Wheel", "Axle"});
    engine::Vec3 inertiaTensorChassis{37.7f, 35.9f, 10.8f};
    engine::Quat inertiaTensorRotationChassis;
    engine::Vec3 centerOfMassChassis{0, 0.8f, -0.7f};
};

struct SettingsTrack {
    std::array<float, 40> layerSurfaceSpeed{};
};

struct SettingsAssets {
    std::string baseUrl;
};

// What cameras begin with, and where menus stand. What the player chooses is in the options menu.
class Settings final : public engine::Behaviour {
public:
    static Settings& Instance();  // creates one if the scene has none

    SettingsGame game;
    SettingsTruck trucks;
    SettingsTrack track;
    SettingsAssets assets;
    SettingsCamera cameras;
    SettingsUI ui;
    bool useKeyboard = true;

    static void InitializeQualitySettings();  // applies what is stored; at the first start it stores these:
    static void ApplyPlatformDefaults();

    static std::vector<std::string> GetTextList(std::string_view path);  // the lines of a text of the content

    static void Describe(engine::Type<Settings>&);
};

}  // namespace game
