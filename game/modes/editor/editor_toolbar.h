#pragma once

#include <optional>
#include <string>

#include "game/framework/localization/language_key.h"
#include "game/framework/ui/back_key.h"
#include "game/framework/ui/input/stick_pointer.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// The bar at the top of the editor: files, history, what can be done to the selection, cameras, and the test drive.
class EditorToolbar final : public UXMLController {
public:
    void OnUpdate() override;
    void OnDisable() override;

    static void Describe(engine::Type<EditorToolbar>&);

private:
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void ShowTitle();
    void GoBack() const;

    std::vector<doc::Ptr<doc::Button>> buttons_;  // in the order of the table in the source file
    doc::Ptr<doc::Label> title_;
    doc::Ptr<doc::Element> bar_;
    LanguageKey shownTitle_;
    float titleWidth_ = 0;   // in one line of large letters
    double savedUntil_ = 0;  // the real time until which the bar says that the level was saved
    engine::Subscription saved_;
    BackKey back_;
    // a pointer that a controller moves, since the rest of the editor needs a mouse or a finger
    std::optional<StickPointer> pointer_;
};

}  // namespace game
