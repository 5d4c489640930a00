#pragma once

#include <string>
#include <vector>

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// The licences of the libraries and fonts, one a page: together they are too long to scroll through. In the file a form feed
// begins a page, and its first line is the heading. Left and right turn the page, up and down scroll it.
class ThirdPartyLicensesDialog final : public UXMLDialog {
public:
    static constexpr const char* LicensesResourcePath = "Legal/ThirdPartyLicenses";

    static ThirdPartyLicensesDialog& Open() { return Spawn<ThirdPartyLicensesDialog>(); }

    void OnUpdate() override;
    static void Describe(engine::Type<ThirdPartyLicensesDialog>&);

private:
    int PanelSortingOrder() const override { return 32100; }
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(PanelSortingOrder()); }
    bool WireUI(doc::Element& root) override;

    void Turn(int direction);  // after the last page comes the first

    std::vector<std::string> pages_;
    std::size_t page_ = 0;
    MenuKeys keys_;
};

}  // namespace game
