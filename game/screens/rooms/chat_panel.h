#pragma once

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// The last lines of the chat. T, or a click, opens all of them and the field to write in; Return sends, Escape closes it. On a
// pad the right stick opens it, with the keyboard on the screen. In a room the lines stay, in a match each fades after a while.
// There is no chat while a parent forbids it.
class MultiplayerChatPanel final : public UXMLController {
public:
    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<MultiplayerChatPanel>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(195); }
    bool WireUI(doc::Element& root) override;

    void Open(bool);
    void Send();
    void ShowLines();
    static void Fill(doc::Element& list, std::size_t count);

    engine::Subscription newLine_;
    std::weak_ptr<doc::Element> focusBefore_;
    bool open_ = false, byPad_ = false, changed_ = true;
    std::size_t shown_ = 0;
};

}  // namespace game
