#pragma once

#include <functional>

#include "game/driving/hud/drive_hud.h"
#include "game/driving/input/touch_input.h"
#include "game/framework/ui/menu.h"

namespace game {

class CarController;

// The controls that a player drives with on the screen, and the game's rules for them: which are shown, and how they look.
// Source files: drive_controls.cpp, repair_offer.cpp.
class UIButtonDrive final : public Menu {
public:
    static UIButtonDrive* Instance();  // nullptr: there is none
    static bool Visible() { return instance && instance->Visibility(); }
    static void SetVisible(bool visible) {
        if (instance) instance->SetVisibility(visible);
    }
    static void SetControls(InputMode steering, InputMode throttle);

    // The left joystick drives, the right one turns the rear wheels. Holds until the program ends.
    static inline bool RearSteerJoystickMode = false;

    engine::Ref<CarController> truck;  // the player's

    UIButtonDriveHud& Hud() const { return *hud; }  // its pads, joysticks, buttons and events

    void ShowOnly(DriveControl);  // of pads and joysticks, those that the input modes want
    void ShowRearSteer(bool show) { hud->SetVisible(DriveControl::RearSteer, show); }
    void SetTCSState(bool enabled) { hud->EnableClass(DriveControl::Tcs, "tcs-off", !enabled); }
    void SetScreenshot(std::function<void()> handler);  // in place of the last one

    // Lists the damage of the player's truck and pauses; a yes gives him a sound one. For modes that can reload it.
    void ShowRepairOffer();

    // Points to a place while the view has looked elsewhere for a while. Hidden by the modes without a course.
    void InitialiseArrow(engine::SceneObject& view, engine::Vec3 target);
    void DeinitialiseArrow();
    void ArrowPosition(engine::Vec3 target) { flatPointPosition = target; }
    void ChangeForwardObject(engine::SceneObject& view);
    void SetArrowAlwaysOn();
    void HideArrow(bool);

    void SetVisibility(bool) override;
    void OnPause() override { hud->SetPaused(true); }
    void OnUnpause() override { hud->SetPaused(false); }
    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<UIButtonDrive>&);

private:
    void ChangeControlsUI();
    void ApplyHudVisibility();
    void ToggleRearSteer();
    void WarnOfRoof();
    void ShowArrow(bool);
    void UpdateArrow();

    void TickRepairButton();
    void RefreshRepairButton();
    void OnRepairTapped();
    void CloseRepairOffer();
    void RepairPlayerTruck();

    static inline engine::Ref<UIButtonDrive> instance;

    engine::Ref<UIButtonDriveHud> hud;
    engine::Subscription rearSteer, screenshot, repair, steppingAside;
    InputMode steeringMode = InputMode::Tap, throttleMode = InputMode::Tap;
    engine::Ref<engine::Mesh> arrowMesh;
    engine::Ref<engine::Material> arrowMaterial;
    engine::Ref<engine::SceneObject> forwardObject;
    engine::Vec3 flatPointPosition;
    double rightDirection = 0, wrongDirection = 0;  // when the view last looked there; when the arrow came
    bool pointArrow = false, arrowHidden = false, arrowShown = false, arrowAlwaysOn = false;
    bool respawnHelper = false;  // the respawn button calls for attention
    bool repairOfferOpen = false, repairPauseHeld = false;
    double nextRepairGate = 0;
};

}  // namespace game
