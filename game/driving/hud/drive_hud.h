#pragma once

#include <map>
#include <string>

#include "engine/core/event.h"
#include "game/driving/hud/drive_control.h"
#include "game/driving/input/drive_joystick.h"
#include "game/framework/ui/uxml_controller.h"

namespace engine {
class Camera;
class Material;
class Mesh;
class RenderTexture;
class Texture;
}  // namespace engine

namespace game {

class SplitPad;

// The document with which a truck is driven by touch: pads, joysticks and buttons. It can be told everything at any time,
// and looks so whenever its document stands.
class UIButtonDriveHud final : public UXMLController {
public:
    // Units. In narrower windows, the upper corners have no room for buttons beside the score: they are a column at the right.
    static constexpr float kRoomBesideScore = 1240;

    DriveJoystick joystickLeft, joystickRight;

    engine::Event<int> steerChanged, throttleChanged;  // the new value: -1, 0 or 1
    engine::Event<> cameraTapped, respawnTapped, rearSteerTapped, repairTapped, fireTapped, exhaustTapped, patrolLightTapped,
        pauseTapped, screenshotTapped;

    // Scripts hear of all taps except Pause, and can keep them from the game.
    static inline constinit engine::Event<DriveControl> tapped;
    static DriveControl BlockedTaps() { return blockedTaps_; }
    static void SetBlockedTaps(DriveControl);

    int Steer() const;
    int Throttle() const;
    // The element that shows this control; null: there is none, or the document hasn't loaded
    doc::Ptr<doc::Element> Element(DriveControl) const;

    void SetVisible(DriveControl, bool);
    void ShowOnly(DriveControl);
    std::vector<engine::Rect> ButtonsCover() const;  // shares of the screen, from its upper left corner
    bool IsVisible(DriveControl control) const { return (hiddenControls_ & control) == DriveControl::None; }
    bool Works(DriveControl) const;  // false: it is hidden or off, or a script has taken its taps for itself
    void Advise(std::string);        // says what the respawn button is for, where drivers look. Nothing: no longer
    void SetHudVisible(bool);
    void SetInputEnabled(DriveControl pads, bool);
    void SetTruckActions(DriveControl supported);  // the actions that the truck has. Buttons of other actions can't be shown
    void SetIcon(DriveControl, engine::Texture*);
    void EnableClass(DriveControl, std::string cls, bool);
    void SetPaused(bool);
    void SetArrowModel(engine::Mesh*, engine::Material*);  // without a mesh and a material, no arrow is shown
    void SetArrowVisible(bool);                            // the arrow fades in or out
    void SetArrowBearing(float yaw);                       // degrees to the right
    void ReleaseAll();

    static void Describe(engine::Type<UIButtonDriveHud>&);

private:
    doc::Document* ResolveDocument() override;
    doc::PanelSettings* CreatePanelSettings() override;
    void ConfigureDocument(doc::Document&) override;
    bool WireUI(doc::Element& root) override;
    void OnUnwire() override;

    void WireArrow();
    void ApplyArrow();
    void BuildArrow();
    void WirePad(const doc::Ptr<SplitPad>&, engine::Event<int>& changed);
    void ApplyAll();
    void ApplyVisible(DriveControl);

    static inline constinit DriveControl blockedTaps_ = DriveControl::None;

    engine::Ref<engine::SceneObject> docHost_;
    doc::Ptr<doc::Element> hud_;
    doc::Ptr<SplitPad> steering_, throttle_;
    DriveControl hiddenControls_ = DriveControl::None, inputDisabledControls_ = DriveControl::None;
    DriveControl truckActions_ = DriveControl::None;
    bool hudVisible_ = true, paused_ = false;
    std::map<DriveControl, engine::Ref<engine::Texture>> icons_;

    // The arrow stands in a corner of the world that only its own camera sees. That draws the picture of an element.
    doc::Ptr<doc::Element> arrow_;
    engine::Ref<engine::Mesh> arrowMesh_;
    engine::Ref<engine::Material> arrowMaterial_;
    engine::Ref<engine::SceneObject> arrowModel_;
    engine::Ref<engine::Camera> arrowCamera_;
    engine::Ref<engine::RenderTexture> arrowTexture_;
    bool arrowVisible_ = false;
    float arrowYaw_ = 0;
    std::string advice_;
    std::map<DriveControl, std::map<std::string, bool>> stateClasses_;
};

}  // namespace game
