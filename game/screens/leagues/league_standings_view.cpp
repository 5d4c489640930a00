#include "game/screens/leagues/league_standings_view.h"

#include <fmt/format.h>

#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/menu_keys.h"
#include "game/online/backend/account.h"
#include "game/screens/leagues/league_facts.h"
#include "game/screens/levels/level_views.h"

using namespace engine;

namespace game {
namespace {

using Language::GetTranslation;
using Entry = LevelGroupLeaderboards::OverallEntry;

constexpr std::size_t kPodium = 3;

std::string StandingStatus(int points, int leaderPoints, bool isLeader) {
    const int gap = leaderPoints - points;
    if (isLeader) return GetTranslation({"LEADER"});
    if (gap < 1) return GetTranslation({"TIED"});
    return GetTranslation(gap == 1 ? LanguageKey("1 PT BACK") : LanguageKey("pts_back", "{0} PTS BACK").With(gap));
}

void BindPodiumSpot(doc::Element& podium, std::size_t place, const Entry* entry, int leaderPoints, int prize) {
    doc::Element& spot = AddBox(podium, "podium-spot");
    spot.Class(fmt::format("place-{}", place + 1).c_str());
    spot.Class("is-user", entry && ParseAccountAPI::MatchUserID(entry->userId));
    AddLabel(spot, ToLocalizedOrdinal(int(place) + 1), "title");
    AddLabel(spot, entry && !entry->displayName.empty() ? entry->displayName : "—", "heading line");
    AddLabel(spot, GetTranslation(LanguageKey("points_value", "{0} PTS").With(entry ? entry->points : 0)), "");
    AddLabel(spot, entry ? StandingStatus(entry->points, leaderPoints, place == 0) : "", "small muted");
    AddLabel(spot, prize ? CashText(prize) : "", "good");
}

void AddLeaderboardRow(doc::Element& list, int rank, std::string_view name, int points, bool isUser) {
    doc::Element& row = AddBox(list, "row entry league-row");
    row.Class("chosen", isUser);
    AddLabel(row, rank < 1 ? "-" : ToLocalizedOrdinal(rank), "number");
    AddLabel(row, name.empty() ? "—" : name, "grow line");
    AddLabel(row, GetTranslation(LanguageKey("points_value", "{0} PTS").With(points)), "");
}

}  // namespace

void ShowStandings(doc::Element& root, const LevelGroupLeaderboards::Standings& standings, const LevelGroup& league) {
    const auto& user = standings.user;
    const bool ranked = user && user->rank > 0;
    const auto number = [&](int value) { return ranked ? std::to_string(value) : "—"; };
    WriteText(root, "stat-points", std::to_string(user ? user->points : 0));
    WriteText(root, "stat-rank", ranked ? fmt::format("{}/{}", user->rank, user->total) : "—");
    WriteText(root, "stat-gap-first", number(ranked ? user->gapToFirst : 0));
    WriteText(root, "stat-gap-next", number(ranked ? user->gapToNext : 0));

    doc::Element &podium = *root.Find("leaderboard-podium"), &list = *root.Find("leaderboard-list");
    podium.Clear(), list.Clear();
    const auto& all = standings.leaderboard;
    const int days =
        LevelGroup::RotationDaysAt(league.neverResets, league.rotationPeriodDays, league.rotationAnchor, DateTime::Now());
    for (std::size_t place = 0; place < kPodium; place++)
        BindPodiumSpot(podium, place, place < all.size() ? &all[place] : nullptr, all.empty() ? 0 : all[0].points,
                       LeaguePrizes::ForPlace(int(place) + 1, days));
    bool shown = false;
    for (std::size_t i = 0; i < all.size(); i++) {
        const bool isUser = ParseAccountAPI::MatchUserID(all[i].userId);
        shown |= isUser;
        if (i >= kPodium) AddLeaderboardRow(list, all[i].rank, all[i].displayName, all[i].points, isUser);
    }
    if (!shown && ParseAccountAPI::User())
        AddLeaderboardRow(list, user ? user->rank : 0, ParseAccountAPI::Username(), user ? user->points : 0, true);
}

}  // namespace game
