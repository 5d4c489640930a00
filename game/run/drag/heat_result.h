#pragma once

#include "game/run/drag/fixture.h"

namespace game {

struct LevelAsset;

// What is known when a race is called off. A split that is 0 was not driven.
struct HeatFacts {
    struct Lane {
        Splits splits{};
        bool finished = false;
        float reactionTime = 0;  // below 0: started too early
    };
    Lane player, competitor;
    bool forfeit = false;
    Splits invented{};        // stand in for the opponent's that are missing
    float estimatedTime = 0;  // of the opponent's lane, by its length and speeds
};

// Who has won, and the times that are shown for it.
struct HeatResult {
    enum class Outcome { Timed, DNF, Forfeit };
    struct Side {
        Outcome outcome = Outcome::Timed;
        Splits splits{};
        float total = 0, reactionTime = 0;
        std::string displayName = {};  // of the truck
    };
    Side player, competitor;
    Splits competitorLine{};  // the opponent's splits as the fixture gets them, if they have finished

    HeatResult(const HeatFacts&, const LevelAsset&);
    bool Won() const { return player.total < competitor.total; }
};

}  // namespace game
