#pragma once

#include <string_view>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "game/framework/core/delayed.h"
#include "game/run/drag/tables.h"

namespace engine::ui::sprite {
class Control;
}

// Screens between two races of the career, and the ways to continue from them.
namespace game {

class UIEndDragQualify;
class UIEndDragRace;
class UIEndDragRound;
class UIEndRoundItem;

// Completes when the player taps the button or presses the select key
engine::Task<> Tapped(engine::Ref<engine::ui::sprite::Control> screenButton);

// These last until the player goes on. The first gives true when they want to drive the race again.
engine::Task<bool> ShowHeatResult(engine::Ref<UIEndDragRace>, HeatResult, bool mayRetry);
engine::Task<> ShowQualifyingTable(engine::Ref<UIEndDragQualify>, QualifyingTable);

// The tree of the knockout rounds. It grows with each round that closes: winners slide on, losers turn grey.
class Bracket {
public:
    static constexpr const char* kGroup = "DragPersist";  // the group of its objects, by which the mode removes them

    Bracket(const Fixture&, int playerTruck);  // begins with the eight who have qualified

    void AddClosedRound(const Fixture&);  // call it once after each knockout round
    void Hurry();                         // finishes all animations at once

    const engine::Ref<UIEndDragRound> endRound;

private:
    UIEndRoundItem& AddItem(int truck, engine::Vec3 position);
    void Advance(const UIEndRoundItem& winner, const engine::Transform& berth);
    void AddKnockout(UIEndRoundItem&);
    engine::Colour ColourOf(int truck) const;  // marks the player's own
    void Announce(const Fixture&, std::string_view next);

    const int playerTruck_;
    std::size_t firstOfRound_ = 0;  // index of the round's first item
    std::vector<Delayed> addKnockoutDelay_;
};

}  // namespace game
