#include "game/screens/leagues/league_standings_view.h"

#include <fmt/format.h>

#include "engine/ui/doc/scroll_view.h"
#include "game/data/store/trucks.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/menu_keys.h"
#include "game/online/backend/account.h"
#include "game/screens/collection/truck_icons.h"
#include "game/screens/leagues/league_facts.h"
#include "game/screens/levels/level_views.h"
#include "game/shell/prizes.h"

using namespace engine;

namespace game {
namespace {

using Language::GetTranslation;

constexpr std::size_t kPodium = 3;
constexpr int kLayoutMs = 32;  // new rows have their places by then

std::string StandingStatus(int points, int leaderPoints, bool isLeader) {
    const int gap = leaderPoints - points;
    if (isLeader) return GetTranslation({"LEADER"});
    if (gap < 1) return GetTranslation({"TIED"});
    return GetTranslation(gap == 1 ? LanguageKey("1 PT BACK")
                                   : LanguageKey("pts_back", "{0} PTS BACK").With(NumberText(gap)));
}

void AddLeaderboardRow(doc::Element& list, int rank, std::string_view name, int points, bool isUser) {
    doc::Element& row = AddBox(list, "row entry league-row");
    row.Class("chosen", isUser);
    AddLabel(row, rank < 1 ? "-" : ToLocalizedOrdinal(rank), "number");
    AddLabel(row, name.empty() ? "—" : name, "grow line");
    AddLabel(row, PointsText(points), "");
}

}  // namespace

void LeagueStandings::AddSpot(std::size_t place, const Entry* entry, int leaderPoints, int prize) {
    doc::Element& spot = AddBox(*root_->Find("leaderboard-podium"), "podium-spot");
    const std::string name = fmt::format("podium-{}", place + 1);
    spot.SetName(name);
    spot.Class(fmt::format("place-{}", place + 1).c_str());
    spot.Class("is-user", entry && ParseAccountAPI::MatchUserID(entry->userId));
    const auto truck = spot.AddNew<doc::Image>();
    truck->SetName(name + "-avatar");
    truck->SetClasses("avatar");
    AddLabel(spot, entry && !entry->displayName.empty() ? entry->displayName : "—", "heading line");
    AddLabel(spot, PointsText(entry ? entry->points : 0), "").SetName(name + "-points");
    AddLabel(spot, entry ? StandingStatus(entry->points, leaderPoints, place == 0) : "", "small muted");
    doc::Element& step = AddBox(spot, "step");
    AddLabel(step, ToLocalizedOrdinal(int(place) + 1), "title");
    if (prize) AddLabel(step, CashText(prize), "good");
}

void LeagueStandings::Show(const LevelGroupLeaderboards::Standings& standings, const LevelGroup& league) {
    entrance_.StopBar(), entrance_.StopPodium();
    standings_ = standings;
    const auto& user = standings.user;
    const bool ranked = user && user->rank > 0;
    const auto number = [&](int value) { return ranked ? std::to_string(value) : "—"; };
    WriteText(*root_, "stat-points", std::to_string(user ? user->points : 0));
    WriteText(*root_, "stat-rank-total", ranked ? "/" + NumberText(user->total) : "");
    WriteText(*root_, "stat-gap-first", number(ranked ? user->gapToFirst : 0));
    WriteText(*root_, "stat-gap-next", number(ranked ? user->gapToNext : 0));

    const auto& all = standings.leaderboard;
    const LanguageKey reset =
        league.neverResets ? LanguageKey("league_standings_no_reset", "Standings do not reset")
        : league.rotationPeriodDays > 1
            ? LanguageKey("league_standings_reset_days", "Standings reset every {0} days").With(league.rotationPeriodDays)
            : LanguageKey("league_standings_reset_daily", "Standings reset daily at 12:00 AM UTC");
    const LanguageKey noPrize("league_prizes_need_rival", "Nobody wins a prize alone");
    const bool needsRival = !league.neverResets && all.size() < 2;
    WriteText(*root_, "leaderboard-reset-note", GetTranslation(needsRival ? Compose("{0}  ·  {1}", reset, noPrize) : reset));
    root_->Find("leaderboard-podium")->Clear(), root_->Find("leaderboard-list")->Clear();
    const int days =
        LevelGroup::RotationDaysAt(league.neverResets, league.rotationPeriodDays, league.rotationAnchor, DateTime::Now());
    for (const std::size_t place : {1, 0, 2})  // second, first, third: the winner stands in the middle
        AddSpot(place, place < all.size() ? &all[place] : nullptr, all.empty() ? 0 : all[0].points,
                LeaguePrizes::ForPlace(int(place) + 1, days));
    bool shown = false;
    for (std::size_t i = 0; i < all.size(); i++) {
        const bool isUser = ParseAccountAPI::MatchUserID(all[i].userId);
        shown |= isUser;
        if (i >= kPodium)
            AddLeaderboardRow(*root_->Find("leaderboard-list"), all[i].rank, all[i].displayName, all[i].points, isUser);
    }
    if (!shown && ParseAccountAPI::User())
        AddLeaderboardRow(*root_->Find("leaderboard-list"), user ? user->rank : 0, ParseAccountAPI::Username(),
                          user ? user->points : 0, true);
    if (all.empty() && !ParseAccountAPI::User())
        AddLabel(*root_->Find("leaderboard-list"),
                 GetTranslation({"league_no_standings", "Nobody has raced in this season yet."}), "note");
    loading_ = LoadIcons(this, {all.begin(), all.begin() + std::ptrdiff_t(std::min(kPodium, all.size()))});
}

// One after the other, since a picture that is not in the cache must be rendered first.
Task<> LeagueStandings::LoadIcons(LeagueStandings* self, std::vector<Entry> first) {
    self->icons_.clear();
    for (std::size_t i = 0; i < first.size(); i++) {
        std::shared_ptr<TruckIcon> icon;
        if (!first[i].liveryIconUrl.empty()) icon = co_await TruckIcons::AcquireIconByUrlAsync(first[i].liveryIconUrl);
        if (const TruckAsset* const truck = icon ? nullptr : Database::Truck(first[i].truckOID))
            icon = co_await TruckIcons::AcquireIconAsync(*truck, {});
        if (!icon) continue;
        self->root_->Find<doc::Image>(fmt::format("podium-{}-avatar", i + 1))->Set(doc::Picture(icon->texture));
        self->icons_.push_back(std::move(icon));
    }
}

void LeagueStandings::ShowBar() {
    entrance_.StopPodium();
    if (standings_) entrance_.PlayBar(standings_->user ? standings_->user->rank : 0);
}

void LeagueStandings::ShowPodium() {
    entrance_.StopBar();
    if (!standings_) return;
    std::array<std::optional<int>, kPodium> points;
    for (std::size_t i = 0; i < std::min(kPodium, standings_->leaderboard.size()); i++)
        points[i] = standings_->leaderboard[i].points;
    entrance_.PlayPodium(points);
    const auto list = root_->Find<doc::ScrollView>("leaderboard-list");
    list->After(kLayoutMs, [list = list.get()] {
        if (const auto own = list->Find({}, "chosen"))
            list->ScrollTo({0, own->Layout().Centre().y - list->Viewport().Layout().height / 2});
    });
}

void LeagueStandings::Hide() { entrance_.StopBar(), entrance_.StopPodium(); }

}  // namespace game
