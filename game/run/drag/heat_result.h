#pragma once

#include "game/run/drag/fixture.h"

namespace game {

struct LevelAsset;

// What is known when a race ends. A split that is 0 was not driven.
struct HeatFacts {
    struct Lane {
        Splits splits{};
        bool finished = false;
        float reactionTime = 0;  // below 0: started too early
        float progress = 0;      // share of the lane that was driven
    };
    Lane player, competitor;
    bool forfeit = false;
    Splits invented{};        // used in place of split times that the opponent lacks
    float estimatedTime = 0;  // the time that the opponent's lane should take, by its length and speeds
};

// The winner of a heat, and the times that are shown. It doesn't change any more, whatever the opponent does while players
// look at it.
class HeatResult {
public:
    enum class Outcome { Timed, DNF, Forfeit };
    struct Side {
        Outcome outcome = Outcome::Timed;
        Splits splits{};
        float total = 0, reactionTime = 0;
        std::string displayName = {};  // name of the truck
    };

    HeatResult(const HeatFacts&, const LevelAsset&);
    bool Won() const { return won_; }
    // By their times alone, in seconds. On equal times the player wins, since a knockout needs a winner
    static bool IsFirst(float player, float competitor);

    // Times for the fixture, which ranks by them: the loser's is always slower, even if neither has a time.
    Splits PlayerRanked() const { return won_ ? Ranked(player) : Behind(Ranked(player), Ranked(competitor)); }
    Splits CompetitorRanked() const { return won_ ? Behind(Ranked(competitor), Ranked(player)) : Ranked(competitor); }

    Side player, competitor;

private:
    Splits Ranked(const Side&) const;
    static Splits Behind(Splits, const Splits& winner);

    int allowedTime_;  // seconds
    bool won_;
};

}  // namespace game
