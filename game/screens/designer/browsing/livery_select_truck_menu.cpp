#include "game/screens/designer/browsing/livery_select_truck_menu.h"

#include <tuple>

#include "engine/assets/preferences.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/store/database.h"
#include "game/data/store/favorites.h"
#include "game/data/store/trucks.h"
#include "game/framework/localization/name_order.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/framework/ui/drag_scroll_manipulator.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/account.h"
#include "game/screens/collection/truck_list_preview_item.h"
#include "game/screens/collection/truck_order.h"
#include "game/shell/go_to.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Menu = LiverySelectTruckMenu;

static constexpr const char *kInfoSeen = "LiverySelectInfoSeen", *kSeenVersion = "LATEST_LIVERY_SEEN_VERSION",
                            *kOwnedSort = "LiverySelectOwnedSort";

static const LanguageKey kNothingFound{"Nothing found. Try another word.", "Nothing found. Try another word."};

// ---- Which bodies are new to the player

static Database::TruckAssets ListedBodies() {
    Database::TruckAssets bodies = DatabaseAssets::AllLiveryTemplates;
    std::erase_if(bodies, [](const TruckAsset* body) { return body->alphaOnly && !ParseAccountAPI::HasAlphaAccess(); });
    return SortedBy(bodies, [](const TruckAsset& body) {
        const Version& added = body.addedVersion;
        return std::tuple(-added.major, -added.minor, -added.build, -added.revision);
    });
}

static Version NewestLiveryVersion() {
    const auto bodies = ListedBodies();
    return bodies.empty() ? Version("0.0.0.0", "main") : bodies.front()->addedVersion;
}

bool Menu::CanPaint() { return HasBackend() || ParseAccountAPI::User(); }

bool Menu::HasUnseenLiveries() {
    return NewestLiveryVersion().CompareTo(Version(Preferences::Text(kSeenVersion, "0.0.0.0"))) > 0;
}

// ---- The page

Menu& Menu::Create(std::function<void()> onClose) {
    auto& menu = Spawn<Menu>();
    menu.onClose_ = std::move(onClose);
    return menu;
}

void Menu::Fill() {
    ownedSort_ = Preferences::Int(kOwnedSort) == int(OwnedSort::Name) ? OwnedSort::Name : OwnedSort::Recent;
    UpdateOwnedSortLabel();
    OnClick("close-menu", [this] { Close(); });
    OnClick("sort", [this] { ToggleOwnedSort(); });
    OnClick("sign-in", [this] { SignIn().Forget(); });
    OnClick("info-btn", &Menu::ShowInfoPopup);
    for (const char* list : {"my-trucks", "bodies"}) DragScrollManipulator().AddTo(Part<doc::ScrollView>(list));
    WireValueChanged<std::string>(FindElement("search-mine"), [this](doc::Changed<std::string>& typed) {
        ownedSearchText_ = Trim(typed.now);
        PopulateOwnedTrucks();
    });
    WireValueChanged<std::string>(FindElement("search-bodies"), [this](doc::Changed<std::string>& typed) {
        searchText_ = Trim(typed.now);
        ListBodies();
    });
    login_ = ParseAccountAPI::OnLogin.Add([this] { RefreshView(); });
    collection_ = Database::OnLiveryCollectionChanged.Add([this] { RefreshView(); });
    RefreshView();
    Root()->After(0, [this] {
        if (!items_.empty() && TopModal() == this) items_.front()->Focus();
    });
    if (!Preferences::Int(kInfoSeen)) ShowInfoPopup();
}

void Menu::OnUnwire() {
    login_.End();
    collection_.End();
    Preferences::Set(kSeenVersion, NewestLiveryVersion().Full());
    items_.clear();
    ownedItems_.clear();
    StoreDialog::OnUnwire();
    if (IsClosing() && onClose_) onClose_();
}

void Menu::ShowInfoPopup() {
    PopupDialog::Show(
        {.title = {"livery_select_title", "YOUR OWN DESIGN"},
         .message =
             {"livery_select_info",
              "Choose a body under NEW TRUCK, and say what it should look like. It is painted for you, and joins your "
              "trucks.\n\nUnder MY TRUCKS you can go on with one that you have designed before."},
         .buttons = {{.label = CommonKeys::Ok, .primary = true, .name = "info-ok"}},
         .backButton = 0});
    Preferences::Set(kInfoSeen, 1);
}

void Menu::OnLateUpdate() {
    StoreDialog::OnLateUpdate();
    if (!IsWired()) return;
    TruckListPreviewItem::LoadNear(Part<doc::ScrollView>("my-trucks").Viewport().World(), ownedItems_);
    TruckListPreviewItem::LoadNear(Part<doc::ScrollView>("bodies").Viewport().World(), items_);
}

// ---- The lists

void Menu::RefreshView() {
    const bool signedIn = ParseAccountAPI::User() != nullptr;
    ShowPart("sign-in-prompt", !signedIn);
    ShowPart("mine", signedIn);
    ListBodies();
    PopulateOwnedTrucks();
}

void Menu::ListBodies() {
    auto& list = Part<doc::ScrollView>("bodies");
    list.Clear();
    items_.clear();
    const Version newest = NewestLiveryVersion();
    const bool unseen = HasUnseenLiveries();
    for (const TruckAsset* body : ListedBodies()) {
        if (!MatchesSearch(*body, searchText_)) continue;
        const auto& item = items_.emplace_back(std::make_shared<TruckListPreviewItem>(*body, false));
        item->SetNewBadge(unseen && body->addedVersion.CompareTo(newest) >= 0);
        WireClick(item, [this, body] { StartRoutine(Choose(body)); });
        list.Add(item);
    }
    ShowPart("no-bodies", items_.empty());
}

static Database::TruckAssets OwnedTrucks(std::string_view search, bool byName) {
    Database::ApplyFavoritesToTrucks();
    Database::TruckAssets trucks = Database::GetTrucks();
    std::erase_if(trucks, [&](const TruckAsset* truck) {
        return !truck->isLivery || !truck->unlocked || !MatchesSearch(*truck, search);
    });
    return SortedBy(trucks, [&](const TruckAsset& truck) {
        const std::string name = NameOrder(Database::GetTruckNameOverride(truck.oid).value_or(truck.displayName));
        const bool isChosen = truck.oid == Database::profile->truck;
        return byName
                   ? std::tuple(!truck.isFavorite, false, int64_t(0), name)
                   : std::tuple(!truck.isFavorite, !isChosen, -Database::GetLiveryModified(truck.oid).ticks, std::string());
    });
}

void Menu::PopulateOwnedTrucks() {
    auto& list = Part<doc::ScrollView>("my-trucks");
    list.Clear();
    ownedItems_.clear();
    if (!ParseAccountAPI::User()) return;
    for (const TruckAsset* truck : OwnedTrucks(ownedSearchText_, ownedSort_ == OwnedSort::Name)) {
        const auto& item = ownedItems_.emplace_back(std::make_shared<TruckListPreviewItem>(*truck, true));
        item->Class("is-taken-down", Database::GetLiveryModerationStatus(truck->oid) == "deleted");
        item->onTruckFavorite = [this] { RefreshView(); };
        WireClick(item, [this, truck] { Design(*truck); });
        list.Add(item);
    }
    ShowPart("no-trucks", ownedItems_.empty());
    Write("no-trucks", ownedSearchText_.empty()
                           ? LanguageKey("Your painted trucks will stand here.", "Your painted trucks will stand here.")
                           : kNothingFound);
}

void Menu::ToggleOwnedSort() {
    ownedSort_ = ownedSort_ == OwnedSort::Recent ? OwnedSort::Name : OwnedSort::Recent;
    Preferences::Set(kOwnedSort, int(ownedSort_));
    UpdateOwnedSortLabel();
    PopulateOwnedTrucks();
}
void Menu::UpdateOwnedSortLabel() const {
    Write("sort", ownedSort_ == OwnedSort::Name ? LanguageKey("NAME", "NAME") : LanguageKey("livery_sort_recent", "RECENT"));
}

// ---- On to the designer

Task<> Menu::Choose(const TruckAsset* body) {
    SoundManager::Play("TAP");
    if (!ParseAccountAPI::User()) {
        if (const bool signedIn = co_await SignIn(); !signedIn || IsGone()) co_return;
    }
    if (const TruckAsset* const made = Database::Truck(Database::SetUnlockedLivery(*body, {}, false))) Design(*made);
}

void Menu::Design(const TruckAsset& truck) {
    SoundManager::Play("TAP");
    GoTo::LiveryDesigner(&truck);
    Close();
}

void Menu::Describe(Type<Menu>& t) { t.Name("LiverySelectTruckMenu").Base<StoreDialog>(); }

}  // namespace game
