#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "game/run/drag/heat.h"

namespace game {

// A drag event: up to twelve trucks drive for eight places, and those eight race in pairs until one is left. The player
// drives their own races, and all others are drawn by lot.
//     knockout = std::make_shared<Knockout>(*this, std::move(fixture), level, truck);
//     co_await knockout->Play(true);  // then the places stand in knockout->fixture
class Knockout final : public std::enable_shared_from_this<Knockout> {
public:
    // The parts that differ between the career and players' levels.
    class Host {
    public:
        virtual engine::Task<> ResetLevel() = 0;  // puts back what the last race has knocked over
        virtual Heat::Setting NextHeat(const Fixture::Pair&, bool look) = 0;  // with `look`, cameras show both trucks first

        // These return when the player goes on.
        virtual engine::Task<bool> ShowHeat(Heat&, bool mayRetry) = 0;  // true: the player wants to drive the race again
        virtual engine::Task<> ShowQualifying(const Fixture&) = 0;
        virtual engine::Task<> ShowBracket() = 0;

        virtual void OnRaced(const Fixture&) {}          // called after each race, with its times in the fixture
        virtual void OnRoundClosed(const Fixture&) = 0;  // the bracket grows, first by the eight who have qualified
        virtual void OnJudged(bool goesOn) = 0;          // `goesOn`: the player has reached the next round
        virtual void OnDecided(const Fixture&) = 0;      // all places are known. Here what the player has won is kept:
                                                         // they may close the game while the last results are shown

    protected:
        ~Host() = default;
    };

    Knockout(Host&, Fixture, const LevelAsset&, const TruckAsset& player);

    engine::Task<> Play(bool look);  // starts with the present round of the fixture
    void ManualUpdate();
    void ManualFixedUpdate();

    // What players would lose by a choice in the pause menu: rounds that they have won, a race that they have just finished and, if
    // the event can be driven only once, any race.
    PauseLoss WouldLose(PauseMenuAction, bool onlyOnce) const;

    Fixture fixture;
    std::optional<Heat> heat;  // the latest race; it stays visible behind all that is shown until the next one

private:
    engine::Task<std::vector<Fixture>> Race(Fixture::Pair, bool look);
    std::vector<Fixture> CloseRounds();
    void ClearHeat();

    Host& host_;
    const LevelAsset& level_;
    const int player_;  // the player's truck
};

}  // namespace game
