#include "game/screens/collection/livery_browser.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/random.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/records/truck_asset.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/drag_scroll_manipulator.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/screens/collection/truck_icons.h"
#include "game/screens/collection/truck_info.h"
#include "game/screens/garage/tier_stats.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

void LiveryBrowser::Create() {
    if (ParseAccountAPI::UserHasAdminPrivileges()) Spawn<LiveryBrowser>();
}

doc::PanelSettings* LiveryBrowser::CreatePanelSettings() { return &FrontEndPanel(PanelSortingOrder()); }

bool LiveryBrowser::WireUI(doc::Element& root) {
    const auto list = root.Find<doc::ScrollView>("trucks");
    if (!list) return false;
    LocalizeTree(root);
    DragScrollManipulator().AddTo(*list);
    WireClick(root.Find<doc::Button>("browser-back"), [this] { SoundManager::Play("TAP"), Close(); });
    WireClick(root.Find<doc::Button>("shuffle"), [this] { SoundManager::Play("TAP"), refresh_ = RefreshRows(); });
    const auto search = root.Find<doc::TextField>("searchInput");
    search->placeholder = GarageText("Search liveries");
    WireValueChanged<std::string>(search, [this](doc::Changed<std::string>& typed) {
        searchText_ = Trim(typed.now);
        refresh_ = RefreshRows();
    });
    return true;
}

void LiveryBrowser::OnWired() {
    UXMLDialog::OnWired();
    ShowElement(*Root(), "no-trucks", false);
    refresh_ = RefreshRows();
}

void LiveryBrowser::OnUnwire() {
    refresh_ = {};
    icons_.clear();
    UXMLDialog::OnUnwire();
}

// ---- The grid

Task<LiveryBrowser::Rows> LiveryBrowser::Fetch(std::string searchText) {
    using namespace ZOZizizaModerationClient;
    constexpr int kMost = 200;
    const bool searches = !searchText.empty();
    LiveryPage page = searches ? co_await SearchAsync({.query = searchText, .status = "complete", .limit = kMost})
                               : co_await BrowseUsedLiveriesAsync(kMost, 0, true);
    std::erase_if(page.Rows, [](const Row& row) { return !Database::LiveryTemplateByEventName(row.TruckModelName); });
    for (std::size_t left = searches ? 0 : page.Rows.size(); left > 1; left--)
        std::swap(page.Rows[left - 1], page.Rows[std::size_t(Random::Shared().Range(0, int(left)))]);
    co_return std::move(page.Rows);
}

Task<> LiveryBrowser::RefreshRows() {
    co_await RealSeconds(0.4);  // until the player has stopped typing
    const Rows rows = co_await Fetch(searchText_);
    const auto list = Root()->Find<doc::ScrollView>("trucks");
    list->Clear();
    list->ScrollTo({});
    icons_.clear();
    ShowElement(*Root(), "no-trucks", rows.empty());
    std::vector<Picture> pictures;
    for (const Row& row : rows) pictures.push_back(AddCell(row));
    for (const auto& [image, url] : pictures) {
        const auto icon = url.empty() ? nullptr : co_await TruckIcons::AcquireIconByUrlAsync(url);
        if (!icon) continue;
        image->Set(doc::Picture(icon->texture));
        image->Parent()->Class("has-picture", true);
        icons_.push_back(icon);
    }
}

LiveryBrowser::Picture LiveryBrowser::AddCell(const Row& row) {
    const auto cell = Root()->Find<doc::ScrollView>("trucks")->AddNew<doc::Button>();
    cell->SetClasses("truckcell");
    cell->Class("is-new", !row.ModerationStatus.empty());
    const auto image = cell->AddNew<doc::Image>();
    image->SetClasses("truckcell__picture");
    const auto label = [&](std::string_view classes, std::string_view text) {
        const auto made = cell->AddNew<doc::Label>(InCapitals(text));
        made->SetClasses(classes);
        made->SetMarkup(false);  // players' own texts
    };
    const std::string name(Trim(row.TruckName).empty() ? row.Username : row.TruckName);
    label("truckcell__title", row.PlayCount > 0 ? fmt::format("{}  [{}]", name, row.PlayCount) : name);
    label("truckcell__new", row.ModerationStatus);
    WireClick(cell, [row] { SoundManager::Play("TAP"), Inspect(row).Forget(); });
    return {image, row.ThumbUrl};
}

Task<> LiveryBrowser::Inspect(Row row) {
    const TruckAsset* const body = Database::LiveryTemplateByEventName(row.TruckModelName);
    if (!body) co_return;
    const Ref<UITruckInfo> panel = &UITruckInfo::CreatePreview(
        *body, {.displayName = row.TruckName, .username = row.Username, .liveryId = row.EventId});
    if (!row.HasReward) co_return;
    std::string customisation = co_await ZOZizizaModerationClient::GetLiveryRewardAsync(row.UserLiveryTruckId);
    if (panel && !customisation.empty()) panel->ApplyPreviewReward(std::move(customisation));
}

void LiveryBrowser::Describe(Type<LiveryBrowser>& t) { t.Name("LiveryBrowser").Base<UXMLDialog>(); }

}  // namespace game
