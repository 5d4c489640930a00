#pragma once

#include <functional>

#include "game/driving/hud/drive_hud.h"
#include "game/driving/hud/stuck_driver.h"
#include "game/driving/input/touch_input.h"
#include "game/framework/ui/menu.h"

namespace game {

class TruckRoot;

// The controls that a player drives with on the screen, and the game's rules for them: which are shown, and how they look.
// Source files: drive_controls.cpp, repair_offer.cpp.
class UIButtonDrive final : public Menu {
public:
    static UIButtonDrive* Instance();  // nullptr: there is none
    static bool Visible() { return instance_ && instance_->Visibility(); }
    static void SetVisible(bool visible) {
        if (instance_) instance_->SetVisibility(visible);
    }
    static void SetControls(InputMode steering, InputMode throttle);
    static bool FingersDrive() { return !padsFaded_; }  // true: the pads lie along the lower edge

    // True: the left joystick drives, the right one turns the rear wheels. This lasts until the program ends.
    static inline bool rearSteerJoystickMode = false;

    engine::Ref<TruckRoot> truck;  // the player's truck

    UIButtonDriveHud& Hud() const { return *hud_; }  // the on-screen controls: pads, joysticks, buttons and their events

    // shows only these controls, and of the pads and joysticks only those that the input modes need
    void ShowOnly(DriveControl);
    void ShowRearSteer(bool show) { hud_->SetVisible(DriveControl::RearSteer, show); }
    void CallForRespawn(bool calls) { missedGate_ = calls; }   // the racer has missed a gate, and respawns before it
    void SetCombosCount(bool count) { combosCount_ = count; }  // for modes without `UITrick`, which says so by itself
    void SetTCSState(bool enabled) { hud_->EnableClass(DriveControl::Tcs, "tcs-off", !enabled); }
    // Called when the player takes a screenshot. Replaces the last handler
    void SetScreenshot(std::function<void()> handler);

    // Lists the damage of the player's truck and pauses; a yes replaces it with a sound one. For modes that can reload it.
    void ShowRepairOffer();

    // Points to a place while the view has looked elsewhere for a while. Hidden by the modes without a course.
    void InitialiseArrow(engine::SceneObject& view, engine::Vec3 target);
    void DeinitialiseArrow();
    void ArrowPosition(engine::Vec3 target) { flatPointPosition_ = target; }
    void ChangeForwardObject(engine::SceneObject& view);
    void SetArrowAlwaysOn();

    void SetVisibility(bool) override;
    void OnPause() override { hud_->SetPaused(true); }
    void OnUnpause() override;
    void OnUpdateLanguage() override { AdviseToRespawn(Plight::None); }  // the next frame says it again
    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<UIButtonDrive>&);

private:
    void ChangeControlsUI();
    void ApplyHudVisibility();
    void ToggleRearSteer();
    void FadePads();
    void NameButtons(bool ofPad);
    enum class Plight { None, Stuck, StuckInCombo, MissedGate };  // why the player may want to respawn
    void CallAttentionToRespawn();
    void AdviseToRespawn(Plight);
    void ShowArrow(bool);
    void UpdateArrow();

    void TickRepairButton();
    void RefreshRepairButton();
    void OnRepairTapped();
    void CloseRepairOffer();
    void RepairPlayerTruck();

    static inline engine::Ref<UIButtonDrive> instance_;
    static inline bool padsFaded_ = true;  // static, since it must survive from run to run

    engine::Ref<UIButtonDriveHud> hud_;
    engine::Subscription rearSteer_, screenshot_, repair_, steppingAside_;
    InputMode steeringMode_ = InputMode::Tap, throttleMode_ = InputMode::Tap;
    engine::Ref<engine::Mesh> arrowMesh_;
    engine::Ref<engine::Material> arrowMaterial_;
    engine::Ref<engine::SceneObject> forwardObject_;
    engine::Vec3 flatPointPosition_;
    StuckDriver stuck_;
    double rightDirection_ = 0, wrongDirection_ = 0;  // when the view last looked towards the place; when the arrow appeared
    bool pointArrow_ = false, arrowShown_ = false, arrowAlwaysOn_ = false;
    bool padsShownFaded_ = true, padDrives_ = false;
    bool missedGate_ = false, respawnHelper_ = false;  // respawnHelper_: the respawn button calls for attention
    bool combosCount_ = false;
    float onRoof_ = 0;  // how long the truck has lain on its roof, seconds
    Plight advised_ = Plight::None;
    bool repairOfferOpen_ = false, repairPauseHeld_ = false;
    double nextRepairGate_ = 0;
};

}  // namespace game
