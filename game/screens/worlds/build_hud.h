#pragma once

#include <functional>
#include <string>

#include "game/framework/ui/uxml_controller.h"

namespace game {

// Buttons that a world adds to the displays of free roam: for its editor and its settings.
class BuildHud final : public UXMLController {
public:
    std::function<void()> onBuild, onAdmin;

    void SetEditToggle(bool available) { mayBuild_ = available, Refresh(); }
    void SetAdminEntry(bool available) { mayManage_ = available, Refresh(); }
    void SetEditing(bool editing) { editing_ = editing, Refresh(); }  // true: the editor takes up the screen
    void SetBuildLockedNotice(bool locked, std::string schedule) {
        locked_ = locked, schedule_ = std::move(schedule);
        Refresh();
    }
    // Tells players who may usually build here that they can't at the moment
    void SetHaltedNotice(bool shown) { isHalted_ = shown, Refresh(); }
    void SetVisitorNotice(bool shown) { isVisitor_ = shown, Refresh(); }  // tells visitors how they can get to build here

    // Tells builders that what they build isn't stored at the moment, and what they can do. Empty: it is
    void SetUnsavedNotice(std::string why) { unsaved_ = std::move(why), Refresh(); }

    void TellNothingLeft();  // for a moment: the step that the player has just taken back is others' by now

    void OnUpdate() override;
    static void Describe(engine::Type<BuildHud>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &UIPanelSettingsFactory::CreateHud(81); }
    bool WireUI(doc::Element& root) override;
    void Refresh();

    bool mayBuild_ = false, mayManage_ = false, editing_ = false, locked_ = false, isHalted_ = false, isVisitor_ = false;
    std::string schedule_, unsaved_;
    double leftUntil_ = 0;  // when TellNothingLeft's moment is over
};

}  // namespace game
