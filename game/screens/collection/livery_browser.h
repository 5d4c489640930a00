#pragma once

#include <memory>
#include <string>
#include <vector>

#include "game/framework/ui/uxml_dialog.h"
#include "game/online/generation/moderation_client.h"

namespace engine::ui::doc {
class Image;
}

namespace game {

struct TruckIcon;

// For administrators: how players have had their trucks painted, at random or by a word. A click shows the truck.
class LiveryBrowser final : public UXMLDialog {
public:
    static void Create();  // does nothing for players who are no administrators

    static void Describe(engine::Type<LiveryBrowser>&);

private:
    using Row = ZOZizizaModerationClient::LiveryRow;
    using Rows = std::vector<Row>;
    using Picture = std::pair<std::shared_ptr<engine::ui::doc::Image>, std::string>;  // a picture and its address

    std::string UxmlResourcePath() const override { return "UI/Collection/LiveryBrowser"; }
    std::string DialogRootName() const override { return "livery-browser"; }
    int PanelSortingOrder() const override { return 1100; }
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OnUnwire() override;

    engine::Task<> RefreshRows();
    static engine::Task<Rows> Fetch(std::string searchText);
    Picture AddCell(const Row&);
    static engine::Task<> Inspect(Row);

    std::string searchText_;
    std::vector<std::shared_ptr<TruckIcon>> icons_;
    engine::Task<> refresh_;  // the running refresh; a new one ends it
};

}  // namespace game
