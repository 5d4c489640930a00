#pragma once

#include "game/online/levels/leagues/level_group.h"
#include "game/online/levels/leagues/level_group_leaderboards.h"
#include "game/screens/leagues/standings_entrance.h"

namespace game {
struct TruckIcon;

// A league's standings: the bar with the player's place, the podium with the trucks of the first three, and the list of all
// others.
class LeagueStandings {
public:
    explicit LeagueStandings(doc::Ptr<doc::Element> root) : root_(root), entrance_(root) {}

    void Show(const LevelGroupLeaderboards::Standings&, const LevelGroup&);
    void ShowBar();     // call it when the bar's tab was opened
    void ShowPodium();  // call it when the podium's tab was opened
    void Hide();

private:
    using Entry = LevelGroupLeaderboards::OverallEntry;
    void AddSpot(std::size_t place, const Entry*, int leaderPoints, int prize);
    static engine::Task<> LoadIcons(LeagueStandings*, std::vector<Entry> first);

    doc::Ptr<doc::Element> root_;
    StandingsEntrance entrance_;
    std::optional<LevelGroupLeaderboards::Standings> standings_;
    std::vector<std::shared_ptr<TruckIcon>> icons_;
    engine::Task<> loading_;  // stopped with this object
};

}  // namespace game
