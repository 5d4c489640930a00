#include "game/screens/levels/leaderboards/leaderboard_list.h"

#include "game/framework/localization/language.h"

using namespace engine;

namespace game {
namespace {

constexpr int kLayoutMs = 50;  // milliseconds after which new rows have been laid out

// One after the other, since a picture that is not in the cache must be rendered first.
Task<> LoadIcons(std::vector<doc::Ptr<LevelLeaderboardUIItem>> items) {
    for (const auto& item : items) co_await item->LoadIcon();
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
    loading_ = LoadIcons(view_->FindAll<LevelLeaderboardUIItem>());
}

void LeaderboardList::AddRow(const BoardRow& row, std::string_view board) {
    auto& item = LevelLeaderboardUIItem::Create(*view_, row, board);
    if (logIn && row.isUser && row.name.empty()) item.EnableLogin(logIn);
    if (watch && !row.replayUrl.empty()) item.EnableReplay([call = watch, row] { call(row); });
}

void LeaderboardList::ScrollToUser() {
    view_->After(kLayoutMs, [view = view_.get()] {
        if (const auto own = view->Find({}, "is-user"))
            view->ScrollTo({0, own->Layout().Centre().y - view->Viewport().Layout().height / 2});
    });
}

}  // namespace game
