#include "game/screens/collection/truck_collection.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/data/store/database.h"
#include "game/data/store/favorites.h"
#include "game/data/store/player.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/platform/krb_analytics.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/drag_scroll_manipulator.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/screens/collection/reward_progression.h"
#include "game/screens/collection/truck_info.h"
#include "game/screens/collection/truck_list_preview_item.h"
#include "game/screens/customisation/inspector_menu.h"
#include "game/screens/garage/tier_stats.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/go_to.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr const char *kSortPreference = "TruckCollectionSort", *kSubArea = "truck_collection";
// in the order of TruckSort
static constexpr std::string_view kSortNames[] = {"Name", "Newest", "Cost", "Owned", "Liveries"};

// The numbers must be the same as for these parts in screens/customisation.
static constexpr RewardPreview kRewards[] = {
    {15, "Flags", "flag", 0.1f},          {35, "Neon Lights", "neon", 0.29f}, {55, "Chassis Colors", "chassis", 0.48f},
    {75, "Custom Tyres", "tyres", 0.67f}, {100, "Tarps", "tarp", 0.86f},
};

TruckCollection& TruckCollection::Create(Options options) {
    TruckCollection& page = Spawn<TruckCollection>();
    const int stored = std::clamp(Preferences::Int(kSortPreference, 0), 0, int(std::size(kSortNames)) - 1);
    page.sort_ = options.initialSort.value_or(TruckSort(stored));
    page.options_ = std::move(options);
    page.seenBefore_ = Version(Database::profile->latestTruckSeenVersion);
    return page;
}

void TruckCollection::MarkAllTrucksSeen() {
    if (!Database::profile || DatabaseAssets::AllTrucks.empty()) return;
    Version latest;
    for (const TruckAsset* truck : DatabaseAssets::AllTrucks)
        if (!truck->isLivery && truck->addedVersion.CompareTo(latest) > 0) latest = truck->addedVersion;
    if (latest.CompareTo(Version::Application()) > 0) latest = Version::Application();
    Database::profile->latestTruckSeenVersion = latest.Full();
}

// ---- The document

doc::PanelSettings* TruckCollection::CreatePanelSettings() { return &FrontEndPanel(PanelSortingOrder()); }

bool TruckCollection::WireUI(doc::Element& root) {
    truckPreviewScroll_ = root.Find<doc::ScrollView>("trucks");
    if (!truckPreviewScroll_) return false;
    LocalizeTree(root);
    DragScrollManipulator().AddTo(*truckPreviewScroll_);
    WireClick(root.Find<doc::Button>("collection-back"), [this] { SoundManager::Play("TAP"), Close(); });
    WireClick(root.Find<doc::Button>("rewardPopupButton"), [this] { OpenRewardInfoPopup(); });
    WireSearchAndSort(root);
    return true;
}

void TruckCollection::WireSearchAndSort(doc::Element& root) {
    const auto search = root.Find<doc::TextField>("searchInput");
    search->placeholder = GarageText("Search");
    WireValueChanged<std::string>(search, [this](doc::Changed<std::string>& typed) {
        searchText_ = Trim(typed.now);
        SortTruckPreviewList();
        truckPreviewScroll_->ScrollTo({});
    });

    const auto dropdown = root.Find<doc::Dropdown>("truckSortDropdown");
    std::vector<std::string> names;
    for (const std::string_view name : kSortNames) names.push_back(GarageText(name));
    dropdown->SetChoices(std::move(names));
    WireValueChanged<std::string>(dropdown, [this, &choices = *dropdown](doc::Changed<std::string>&) {
        sort_ = TruckSort(choices.Index());
        Preferences::Set(kSortPreference, int(sort_));
        SortTruckPreviewList();
        truckPreviewScroll_->ScrollTo({});
    });
}

void TruckCollection::OnWired() {
    UXMLDialog::OnWired();
    KrbAnalytics::EnterSubArea(kSubArea);
    doc::Element& root = *Root();
    if (!options_.title.empty()) WriteText(root, "collectionTitle", GarageText(options_.title));
    ShowElement(root, "rewardsBar", options_.showRewardProgression);
    root.Find<doc::Dropdown>("truckSortDropdown")->SetQuietly(GarageText(kSortNames[int(sort_)]));
    Database::ApplyFavoritesToTrucks();
    SortTruckPreviewList();
    UpdateRewardProgression();
    if (!shown_.empty()) shown_.front()->Focus();
}

void TruckCollection::OnUnwire() {
    KrbAnalytics::ExitSubArea(kSubArea);
    MarkAllTrucksSeen();
    Database::Save();
    shown_.clear();
    items_.clear();
    UXMLDialog::OnUnwire();
    if (IsClosing() && options_.onClose) options_.onClose();  // not called if the dialog only goes because the program ends
}

// ---- The grid

void TruckCollection::SortTruckPreviewList() {
    Database::TruckAssets trucks = Database::GetTrucks();
    if (options_.filter) std::erase_if(trucks, [this](const TruckAsset* truck) { return !options_.filter(*truck); });
    const Database::TruckAssets owned = Database::UnlockedTrucks();

    for (const Item& item : shown_) item->Remove();
    shown_.clear();
    for (TruckAsset* truck : SortTrucks(std::move(trucks), sort_, searchText_)) {
        Item& item = items_[truck->oid];
        if (!item) item = BindItem(*truck, std::ranges::count(owned, truck) > 0);
        item->SetNewBadge(sort_ == TruckSort::Newest && truck->IsNew(seenBefore_));
        truckPreviewScroll_->Add(shown_.emplace_back(item));
    }
    ShowElement(*Root(), "no-trucks", shown_.empty());
}

TruckCollection::Item TruckCollection::BindItem(const TruckAsset& truck, bool owned) {
    const auto item = std::make_shared<TruckListPreviewItem>(truck, owned);
    WireClick(item, [this, oid = truck.oid] { OpenTruck(oid); });
    item->onTruckFavorite = [this, &marked = *item] {
        SortTruckPreviewList();
        marked.Focus();
        // when the list has put it into its new place
        marked.After(30, [this, &marked] { truckPreviewScroll_->Reveal(marked); });
    };
    return item;
}

void TruckCollection::OpenTruck(int oid) {
    const TruckAsset* const truck = Database::Truck(oid);
    if (!truck) return;
    SoundManager::Play("TAP");
    if (options_.onTruckSelected && Database::IsTruckUnlocked(oid)) return options_.onTruckSelected(*truck), Close();

    const Ref<TruckCollection> page = this;
    UITruckInfo::Create(*truck, {.onUnlock =
                                     [page, oid] {
                                         if (!page) return;
                                         page->items_.at(oid)->SetLockStatus(true);
                                         page->UpdateRewardProgression();
                                     },
                                 .onSelect =
                                     [page] {
                                         if (page) page->Close();
                                     }});
}

void TruckCollection::OnUpdate() {
    if (TopModal() == this) {
        ShowKeyHints(*DialogRoot());
        const auto focused = std::ranges::find_if(shown_, &doc::Element::Focused);
        if (focused != shown_.end() && (Input::Pressed(Key::F) || Input::Pressed(Key::PadY)))
            Item(*focused)->SetAsFavoriteTruck();
    }
    UXMLDialog::OnUpdate();
}

void TruckCollection::OnLateUpdate() {
    if (!IsWired() || TopModal() != this) return;
    TruckListPreviewItem::LoadNear(truckPreviewScroll_->Viewport().World(), shown_);
}

// ---- Rewards for owning many trucks

void TruckCollection::UpdateRewardProgression() {
    const std::size_t owned = Database::UnlockedTrucks().size(), all = DatabaseAssets::AllTrucks.size();
    const RewardProgression bar{kRewards};
    bar.UpdateRewardProgressionBar(*FindElement("rewards"), bar.CalculateSliderValue(float(owned), float(all)));
    WriteText(*Root(), "collectionCount", fmt::format("{0}/{1}", owned, all));
    Reward_InspectorMenu::Refresh();
}

void TruckCollection::OpenRewardInfoPopup() {
    SoundManager::Play("TAP");
    const bool hasTruck = !Database::UnlockedTrucks().empty();
    const auto go = [page = Ref(this), hasTruck] {
        if (page) page->Close();
        if (hasTruck) GoTo::Garage();
    };
    DialogUtil::ShowConfirmationDialog(
        {"truck_rewards_info",
         "The more trucks you own, the more you can change on each of them: under CUSTOMIZE in the garage."},
        go,
        hasTruck ? LanguageKey("truck_rewards_lets_go", "LET'S GO!")
                 : LanguageKey("truck_rewards_buy_first_truck", "BUY FIRST TRUCK"));
}

void TruckCollection::Describe(Type<TruckCollection>& t) { t.Name("TruckCollection").Base<UXMLDialog>(); }

}  // namespace game
