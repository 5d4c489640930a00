#include "game/screens/levels/leaderboards/level_leaderboard_ui_item.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/ui/doc/markup.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/store/trucks.h"
#include "game/data/store/upgrades.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/screens/collection/truck_icons.h"
#include "game/screens/collection/truck_info.h"

using namespace engine;

namespace game {
namespace {

using Item = LevelLeaderboardUIItem;

const TruckAsset* TruckOf(const BoardRow& row) {
    return Database::Truck(Database::LeaderboardTemplateOID(row.truckOID, row.liveryPrefabName));
}

// The player's own painted truck is here, whether or not the server has its icon.
const TruckAsset* PaintedTruckOf(const BoardRow& row) {
    if (!row.isUser || row.liveryId.empty()) return nullptr;
    const auto liveries = Database::LiveriesUnlocked();
    const auto own = std::ranges::find(liveries, row.liveryId, &LiveryUnlocked::eventObjectId);
    return own == liveries.end() ? nullptr : Database::Truck(own->truck);
}

void OnTruckIconClicked(const BoardRow& row) {
    const TruckAsset* const known = TruckOf(row);
    // a truck that only a later version of the game has
    const TruckAsset truck = known ? *known : TruckAsset{.displayName = "Unknown Truck"};
    UITruckInfo::CreatePreview(truck, {.displayName = truck.displayName,
                                       .username = row.name,
                                       .horsepower = row.horsepower,
                                       .maxHorsepower = known ? Database::FindTruckMaxHorsePower(known) : row.horsepower,
                                       .liveryId = row.liveryId});
}

}  // namespace

Item& Item::Create(doc::Element& parent, BoardRow row, std::string_view board) {
    Item& item = *parent.AddNew<Item>();
    Assets::Load<doc::Markup>("UI/Components/UserInfoLeaderboardItem")->CloneInto(item);
    LocalizeTree(item);
    item.Set(std::move(row), board);
    item.Offer("truck-btn", [&item] { OnTruckIconClicked(item.row_); });
    return item;
}

void Item::Set(BoardRow row, std::string_view board) {
    MarkPlace(*this, row.rank);
    Class("is-user", row.isUser);
    Class("is-full-power", TruckOf(row) && row.horsepower == Database::FindTruckMaxHorsePower(TruckOf(row)));
    WriteText(*this, "placement", ToLocalizedOrdinal(row.rank));
    WriteText(*this, "username", EscapeRichText(row.name));
    WriteText(*this, "horsepower", row.horsepower == 0 ? "-----" : std::to_string(row.horsepower));
    WriteText(*this, "score", Leaderboards::FormatScore(board, row.score));
    row_ = std::move(row);
}

void Item::EnableLogin(std::function<void()> call) { Offer("row-login-btn", std::move(call)); }
void Item::EnableReplay(std::function<void()> call) { Offer("row-watch-btn", std::move(call)); }

void Item::Offer(std::string_view button, std::function<void()> call) {
    ShowElement(*this, button, true);
    Find<doc::Button>(button)->clicked.Add(std::move(call)).Forget();
}

Task<> Item::LoadIcon() {
    if (!row_.liveryIconUrl.empty()) icon_ = co_await TruckIcons::AcquireIconByUrlAsync(row_.liveryIconUrl);
    const TruckAsset* const painted = PaintedTruckOf(row_);
    if (const TruckAsset* const truck = icon_ ? nullptr : painted ? painted : TruckOf(row_))
        icon_ = co_await TruckIcons::AcquireIconAsync(*truck, {});
    if (icon_) Find<doc::Image>("truck-icon")->Set(doc::Picture(icon_->texture));
}

void Item::MarkPlace(doc::Element& element, int rank) {
    for (int place = 1; const char* style : {"is-first", "is-second", "is-third"}) element.Class(style, rank == place++);
}

}  // namespace game
