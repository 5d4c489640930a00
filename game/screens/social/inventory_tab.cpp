#include "game/screens/social/inventory_tab.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/data/store/database.h"
#include "game/data/store/favorites.h"
#include "game/data/store/player.h"
#include "game/framework/ui/drag_scroll_manipulator.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/screens/collection/truck_collection.h"
#include "game/screens/collection/truck_info.h"
#include "game/screens/collection/truck_list_preview_item.h"
#include "game/screens/garage/tier_stats.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr const char* kSortPreference = "TruckCollectionSort";
// in the order of TruckSort
static constexpr std::string_view kSortNames[] = {"Name", "Newest", "Cost", "Owned", "Liveries"};

void InventoryTab::OnWired() {
    list_ = Panel().Find<doc::ScrollView>("inv-list");
    DragScrollManipulator().AddTo(*list_);
    TruckCollection::MarkAllTrucksSeen();
    Database::SaveProfile();
    Database::ApplyFavoritesToTrucks();

    const auto search = Panel().Find<doc::TextField>("inv-search");
    search->placeholder = GarageText("Search");
    search->On<doc::Changed<std::string>>([this](doc::Changed<std::string>& typed) {
        searchText_ = Trim(typed.now);
        Resort();
    });
    const auto sort = Panel().Find<doc::Dropdown>("inv-sort");
    std::vector<std::string> names;
    for (const std::string_view name : kSortNames) names.push_back(GarageText(name));
    sort->SetChoices(std::move(names));
    sort->On<doc::Changed<std::string>>([this, &choices = *sort](doc::Changed<std::string>&) {
        sort_ = TruckSort(choices.Index());
        Preferences::Set(kSortPreference, int(sort_));
        Resort();
    });
}

void InventoryTab::OnShown() {
    sort_ = TruckSort(std::clamp(Preferences::Int(kSortPreference, 0), 0, int(std::size(kSortNames)) - 1));
    Panel().Find<doc::Dropdown>("inv-sort")->SetQuietly(GarageText(kSortNames[int(sort_)]));
    RefreshRewardBar();
    Resort();
}

void InventoryTab::Resort() {
    const Database::TruckAssets owned = Database::UnlockedTrucks();
    for (const Item& item : shown_) item->Remove();
    shown_.clear();
    for (const TruckAsset* truck : SortTrucks(Database::GetTrucks(), sort_, searchText_)) {
        Item& item = items_[truck->oid];
        if (!item) item = MakeItem(*truck, std::ranges::count(owned, truck) > 0);
        list_->Add(shown_.emplace_back(item));
    }
    list_->ScrollTo({});
}

InventoryTab::Item InventoryTab::MakeItem(const TruckAsset& truck, bool owned) {
    const auto item = std::make_shared<TruckListPreviewItem>(truck, owned);
    Menu().WireClickInternal(item, [this, oid = truck.oid] { OpenTruck(oid); });
    item->onTruckFavorite = [this] { Resort(); };
    return item;
}

void InventoryTab::OpenTruck(int oid) {
    const TruckAsset* const truck = Database::Truck(oid);
    if (!truck) return;
    SoundManager::Play("TAP");
    Menu().Hide();  // the truck's page would lie below this menu
    const auto comeBack = [self = Ref(this)] {
        if (self && !self->Menu().IsClosing()) self->Menu().Show();
    };
    UITruckInfo::Create(*truck, {.onUnlock =
                                     [self = Ref(this), oid] {
                                         if (!self) return;
                                         self->items_.at(oid)->SetLockStatus(true);
                                         self->RefreshRewardBar();
                                     },
                                 .onClose = comeBack,
                                 .onSelect =
                                     [self = Ref(this)] {
                                         if (self) self->Menu().Close();
                                     }});
}

void InventoryTab::OnLateUpdate() {
    if (!Menu().IsWired() || UXMLDialog::TopModal() != &Menu() || Panel().Has("hidden")) return;
    TruckListPreviewItem::LoadNear(list_->Viewport().World(), shown_);
}

void InventoryTab::RefreshRewardBar() const {
    const std::size_t owned = Database::UnlockedTrucks().size(), all = DatabaseAssets::AllTrucks.size();
    WriteText(Panel(), "inv-reward-count", fmt::format("{}/{}", owned, all));
    Panel().Find("inv-reward-fill")->Inline().Width(doc::Percent(all ? 100.f * float(owned) / float(all) : 0));
}

void InventoryTab::Describe(Type<InventoryTab>& t) { t.Name("InventoryTab").Base<ProfileMenuTab>(); }

}  // namespace game
