#pragma once

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/screens/settings/option_list.h"

namespace game {

// The rolling credits, the version, and the way to the legal texts. The options step aside while it is open.
class UIInfo final : public UXMLDialog {
public:
    static UIInfo& Create();  // if it is open already, the credits begin anew

    float scrollSpeed = 100;  // panel units a second

    void OnUpdate() override;
    static void Describe(engine::Type<UIInfo>&);

private:
    std::string UxmlResourcePath() const override { return "UI/ui_info"; }
    int PanelSortingOrder() const override { return 2100; }
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(PanelSortingOrder()); }
    bool WireUI(doc::Element& root) override;
    void OnUnwire() override;

    void Roll();

    doc::Ptr<doc::Element> credits_;
    float risen_ = 0;  // how far the credits have risen above the place that the sheet gives them
    MenuKeys keys_;
};

// The tab of the options that opens the credits.
class UICreditsRoll final : public UIOptionTab {
public:
    void Fill(OptionList&) override;
};

}  // namespace game
