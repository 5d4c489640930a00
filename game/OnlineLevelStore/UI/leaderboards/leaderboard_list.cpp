#include "game/OnlineLevelStore/UI/leaderboards/leaderboard_list.h"

#include "engine/assets/assets.h"
#include "engine/ui/doc/markup.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/store/trucks.h"
#include "game/data/store/upgrades.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/util/words.h"
#include "game/ui/collection/truck_icons.h"
#include "game/ui/collection/truck_info.h"
#include "game/ui/menus/menu_keys.h"

using namespace engine;

namespace KRB::OnlineLevelStore {
namespace {

constexpr int kLayoutMs = 50;  // new rows have their places by then

const TruckAsset* TruckOf(const BoardRow& row) {
    return Database::Truck(Database::LeaderboardTemplateOID(row.truckOID, row.liveryPrefabName));
}

void PreviewTruck(const BoardRow& row) {
    if (const TruckAsset* truck = TruckOf(row))
        UITruckInfo::CreatePreview(*truck,
                                   {truck->displayName, row.name, row.horsepower, Database::FindTruckMaxHorsePower(truck)});
}

// One after the other: a picture that is not in the cache has to be taken.
Task<> LoadIcons(doc::Ptr<doc::ScrollView> view, BoardRows rows) {
    for (std::size_t index = 0; index < rows.size(); index++) {
        const TruckAsset* const truck = TruckOf(rows[index]);
        if (!truck) continue;
        const std::shared_ptr<TruckIcon> icon = co_await TruckIcons::AcquireIconAsync(*truck, {});
        if (!icon) continue;
        doc::Image& image = *view->Children()[index]->Find<doc::Image>("truck-icon");
        image.Set(doc::Picture(icon->texture));
        image.data = icon;  // it lasts as long as the row
    }
}

}  // namespace

LeaderboardList::LeaderboardList(doc::Element& root)
    : view_(root.Find<doc::ScrollView>("rows")), note_(root.Find<doc::Label>("rows-note")) {}

void LeaderboardList::Say(const LanguageKey& text) {
    loading_.Stop();
    view_->Clear();
    note_->Set(Language::GetTranslation(text));
    note_->Class("hidden", false);
}

void LeaderboardList::Show(const BoardRows& rows, std::string_view board) {
    Say({"lb_empty", "Nobody has set a score here yet."});
    note_->Class("hidden", !rows.empty());
    for (const BoardRow& row : rows) AddRow(row, board);
    view_->ScrollTo({});
    loading_ = LoadIcons(view_, rows);
}

void LeaderboardList::AddRow(const BoardRow& row, std::string_view board) {
    doc::Element& item = *view_->AddNew();
    Assets::Load<doc::Markup>("UI/store/LeaderboardRow")->CloneInto(item);
    LocalizeTree(item);
    MarkPlace(item, row.rank);
    item.Class("is-user", row.isUser);
    item.Class("is-full-power", TruckOf(row) && row.horsepower == Database::FindTruckMaxHorsePower(TruckOf(row)));
    WriteText(item, "placement", ToFormattedOrdinal(row.rank));
    WriteText(item, "username", EscapeRichText(row.name));
    WriteText(item, "horsepower", row.horsepower == 0 ? "-----" : std::to_string(row.horsepower));
    WriteText(item, "score", Leaderboards::FormatScore(board, row.score));
    ShowElement(item, "row-login-btn", logIn && row.isUser && row.name.empty());
    ShowElement(item, "row-watch-btn", watch && !row.replayUrl.empty());

    item.Find<doc::Button>("truck-btn")->clicked.Add([row] { PreviewTruck(row); }).Forget();
    item.Find<doc::Button>("row-login-btn")->clicked.Add([call = logIn] { call(); }).Forget();
    item.Find<doc::Button>("row-watch-btn")->clicked.Add([call = watch, row] { call(row); }).Forget();
}

void LeaderboardList::ScrollToUser() {
    view_->After(kLayoutMs, [view = view_.get()] {
        if (const auto own = view->Find({}, "is-user"))
            view->ScrollTo({0, own->Layout().Centre().y - view->Viewport().Layout().height / 2});
    });
}

void LeaderboardList::MarkPlace(doc::Element& element, int rank) {
    for (int place = 1; const char* style : {"is-first", "is-second", "is-third"}) element.Class(style, rank == place++);
}

}  // namespace KRB::OnlineLevelStore
