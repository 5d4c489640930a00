#pragma once

#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "game/framework/core/delayed.h"
#include "game/modes/career/knockout/fixture.h"

// Where an event stands between two races.
namespace game {

class GameModeBase;
class UIEndDragQualify;
class UIEndDragRound;
class UIEndRoundItem;

void ShowQualifyingTable(UIEndDragQualify&, const Fixture&,
                         int playerTruck);  // of a fixture whose qualifying has just closed

// The tree of the knockout rounds. It grows with each round that closes: winners slide on, losers turn grey.
class Bracket {
public:
    static constexpr const char* kGroup = "DragPersist";  // of its objects, for the mode to clear

    Bracket(GameModeBase& mode, const Fixture&, int playerTruck);  // with the eight who have qualified

    void ShowClosedRound();  // once after each knockout round
    void Hurry();            // ends all that is on its way

    const engine::Ref<UIEndDragRound> endRound;

private:
    UIEndRoundItem& AddItem(int truck, engine::Vec3 position);
    void Advance(const UIEndRoundItem& winner, const engine::Transform& berth);
    void AddKnockout(UIEndRoundItem&);
    void Announce(std::string_view next);

    GameModeBase& mode;
    const Fixture& fixture;
    const int playerTruck;
    std::size_t firstOfRound = 0;  // among the items
    std::vector<Delayed> addKnockoutDelay;
};

}  // namespace game
