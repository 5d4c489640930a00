#pragma once

#include <map>
#include <string>
#include <vector>

#include "game/screens/collection/truck_order.h"
#include "game/screens/social/profile_menu.h"

namespace engine::ui::doc {
class ScrollView;
}

namespace game {

class TruckListPreviewItem;

// All trucks, with those that are the player's marked; to be searched, sorted and looked at.
class InventoryTab final : public ProfileMenuTab {
public:
    void OnWired() override;
    void OnShown() override;
    void OnLateUpdate() override;  // loads the pictures of trucks that can be seen, and releases others
    static void Describe(engine::Type<InventoryTab>&);

private:
    using Item = doc::Ptr<TruckListPreviewItem>;

    void Resort();
    Item MakeItem(const TruckAsset&, bool owned);
    void OpenTruck(int oid);
    void RefreshRewardBar() const;

    TruckSort sort_ = TruckSort::Name;
    std::string searchText_;
    std::map<int, Item> items_;  // kept by truck; made once, so that their pictures outlive a search
    std::vector<Item> shown_;
    doc::Ptr<doc::ScrollView> list_;
};

}  // namespace game
