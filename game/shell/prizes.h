#pragma once

#include <array>

namespace game::GameEntities {
struct ChampionshipInfo;
}

// What players are paid in cash. Whoever pays a prize or shows one asks here, and multiplies nothing.
namespace game {

struct LevelAsset;

struct Prize {
    int amount = 0, times = 1;  // some screens show both, as "6x $500"

    int Cash() const { return amount * times; }
};

// An event of the career. The player gets both.
struct Winnings {
    Prize place, sponsor;
};

namespace Prizes {

// Places begin at 1, which is the winner's.
Prize ForEvent(const LevelAsset&, int place);
Prize ForChampionship(const GameEntities::ChampionshipInfo&, int place);

// What sponsors add to a career event. In a freestyle, tricks that the truck was stuck in lower it.
Prize FreestyleSponsor(const LevelAsset&, int points, int stuckTricks);
struct DragAwards {
    bool fastest = false, longestLead = false, crowdFavourite = false;
};
Prize DragSponsor(const LevelAsset&, DragAwards);

Prize ForPlayersLevel(double seconds);                // a run of so many seconds in a level that somebody has built
int ForLeagueRun(bool isFirstRun, int placesGained);  // one run in a league, whatever the player's place in the end

}  // namespace Prizes

namespace LeaguePrizes {
int ForPlace(int place, int rotationDays);  // at the end of a league's season; 0: none
}
namespace MultiplayerCashPrizes {
std::array<int, 4> ForField(int competed);  // for a match with so many drivers: lower if there are few
}

}  // namespace game
