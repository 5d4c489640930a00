#pragma once

#include <array>

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/multiplayer/chat/text_chat.h"

namespace game {

// The last lines of the chat. T, or a click, opens all of them and the field to write in. Return sends; Escape, or a press on
// anything else, closes it. On a pad the right stick opens it, with the keyboard on the screen. What players write in a room
// stays; all else fades after a while. There is no chat while a parent forbids it.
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
    void CloseUnlessWriting();
    void Send();
    bool IsPressedElsewhere() const;
    void ShowLines();
    // Whether the line is still seen so many seconds after it was written
    bool Shows(const MultiplayerTextChat::Line&, double seconds) const;
    static void AddLine(doc::Element& list, const MultiplayerTextChat::Line&);

    engine::Subscription newLine_, runBegins_;
    std::weak_ptr<doc::Element> focusBefore_;
    // byPad_: opened with a controller; inRoom_: opened in a waiting room
    bool open_ = false, byPad_ = false, inRoom_ = false, changed_ = true;
    static constexpr std::size_t kLines = 5;
    std::array<double, kLines> feed_{};  // when each of the visible lines was written; 0: none
};

}  // namespace game
