#pragma once

#include "game/framework/ui/uxml_controller.h"

namespace game {

// Says that the team has written, and leads to the chat.
class SnagwireChatBanner final : public UXMLController {
public:
    static void Show(int unread);
    static void Hide();

    static void Describe(engine::Type<SnagwireChatBanner>&);

private:
    doc::Document* ResolveDocument() override;
    doc::PanelSettings* CreatePanelSettings() override;
    void ConfigureDocument(doc::Document&) override;
    bool WireUI(doc::Element& root) override;

    int unread_ = 0;
};

}  // namespace game
