#include "game/shell/prizes.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "game/data/records/championship.h"
#include "game/data/records/level_asset.h"
#include "game/shell/services/game_config.h"

namespace game {

// ---- The career

static constexpr int kEventTimes = 12, kSponsorTimes = 6, kChampionshipTimes = 2;

// The last earnings go to all who come in later.
static int At(const std::array<int, 12>& earnings, int place) {
    return earnings[std::size_t(std::clamp(place, 1, int(earnings.size())) - 1)];
}

Prize Prizes::ForEvent(const LevelAsset& level, int place) { return {At(level.positionEarnings, place), kEventTimes}; }

Prize Prizes::ForChampionship(const ChampionshipInfo& championship, int place) {
    return {At(championship.positionEarnings, place), kChampionshipTimes};
}

Prize Prizes::FreestyleSponsor(const LevelAsset& level, int points, int stuckTricks) {
    constexpr int kMostPoints = 10'000'000;
    constexpr float kMost = 5000;
    const float share = float(std::clamp(points, 0, kMostPoints)) / float(std::max(stuckTricks, 1));
    return {int(std::clamp(level.sponsorshipMultiplier * share, 0.f, kMost)), kSponsorTimes};
}

Prize Prizes::DragSponsor(const LevelAsset& level, DragAwards won) {
    return {won.fastest * level.fastestDragAward + won.longestLead * level.longestLeadAward +
                won.crowdFavourite * level.crowdFavouriteAward,
            kSponsorTimes};
}

// ---- Players' levels and leagues

// For time, and not for points: whoever builds a level can make points as easy as they like.
Prize Prizes::ForPlayersLevel(double seconds) {
    constexpr int kCashPerSecond = 4, kPaidSeconds = 120, kTimes = 12;
    return {kCashPerSecond * std::min(int(seconds), kPaidSeconds), kTimes};
}

int Prizes::ForLeagueRun(bool isFirstRun, int placesGained) {
    constexpr int kRewards[] = {0, 250, 500, 1000};  // by the number of places gained; three or more count alike
    return isFirstRun ? kRewards[3] : kRewards[std::clamp(placesGained, 0, 3)];
}

int LeaguePrizes::ForPlace(int place, int rotationDays) {
    struct Season {
        int days, cash[3];
    };
    static constexpr Season kSeasons[] = {{1, {500'000, 150'000, 50'000}},
                                          {7, {1'000'000, 200'000, 100'000}},
                                          {14, {3'000'000, 500'000, 200'000}},
                                          {30, {5'000'000, 1'000'000, 400'000}}};
    static constexpr const char* kKeys[] = {"LEAGUE_PRIZE_FIRST_{}D", "LEAGUE_PRIZE_SECOND_{}D", "LEAGUE_PRIZE_THIRD_{}D"};
    const auto season = std::ranges::find(kSeasons, rotationDays, &Season::days);
    if (season == std::end(kSeasons) || place < 1 || place > 3) return 0;
    return GameConfig::GetInt(fmt::format(fmt::runtime(kKeys[place - 1]), rotationDays), season->cash[place - 1]);
}

// ---- Matches

std::array<int, 4> MultiplayerCashPrizes::ForField(int competed) {
    std::array prizes{10000, 5000, 2000, 2000};
    const auto field = float(std::clamp(competed, 1, int(prizes.size())));
    for (int& prize : prizes) prize = int(std::nearbyint(float(prize) * field / float(prizes.size())));
    return prizes;
}

}  // namespace game
