#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "game/framework/ui/uxml_dialog.h"
#include "game/screens/collection/truck_order.h"

namespace engine::ui::doc {
class ScrollView;
}

namespace game {

class TruckListPreviewItem;

// All trucks there are, to be sorted, searched, marked, looked at and bought; or to pick one of the player's from.
//     TruckCollection::Create({.onTruckSelected = [](const TruckAsset& truck) { ... }, .title = "Pick a Truck"});
class TruckCollection final : public UXMLDialog {
public:
    struct Options {
        std::function<bool(const TruckAsset&)> filter = {};  // none: shows all trucks
        std::optional<TruckSort> initialSort = {};           // nothing: the order that the player chose last
        // Called for an owned truck, instead of showing its information
        std::function<void(const TruckAsset&)> onTruckSelected = {};
        std::function<void()> onClose = {};
        std::string title = {};
        bool showRewardProgression = false;
    };
    static TruckCollection& Create(Options);

    static void MarkAllTrucksSeen();  // after this, no truck is marked as new

    void OnUpdate() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<TruckCollection>&);

private:
    using Item = doc::Ptr<TruckListPreviewItem>;

    std::string UxmlResourcePath() const override { return "UI/Collection/TruckCollection"; }
    std::string DialogRootName() const override { return "truck-collection"; }
    int PanelSortingOrder() const override { return 1100; }
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OnUnwire() override;

    void WireSearchAndSort(doc::Element& root);
    void SortTruckPreviewList();
    Item BindItem(const TruckAsset&, bool owned);
    void OpenTruck(int oid);
    void UpdateRewardProgression();
    void OpenRewardInfoPopup();

    Options options_;
    TruckSort sort_ = TruckSort::Name;
    std::string searchText_;
    Version seenBefore_;         // what was new when it opened stays marked while it is open
    std::map<int, Item> items_;  // kept by the truck's OID. Made once, so that their pictures outlive a search
    std::vector<Item> shown_;
    doc::Ptr<doc::ScrollView> truckPreviewScroll_;
};

}  // namespace game
