#pragma once

#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "game/framework/core/delayed.h"
#include "game/run/drag/tables.h"

namespace engine::ui::sprite {
class Control;
}

// What is shown between two races of the career, and how one gets on from there.
namespace game {

class UIEndDragQualify;
class UIEndDragRace;
class UIEndDragRound;
class UIEndRoundItem;

engine::Task<> Tapped(engine::Ref<engine::ui::sprite::Control> screenButton);  // or the select key

// These last until the player goes on. The first gives true when they want to drive the race again.
engine::Task<bool> ShowHeatResult(engine::Ref<UIEndDragRace>, HeatResult, bool mayRetry);
engine::Task<> ShowQualifyingTable(engine::Ref<UIEndDragQualify>, QualifyingTable);

// The tree of the knockout rounds. It grows with each round that closes: winners slide on, losers turn grey.
class Bracket {
public:
    static constexpr const char* kGroup = "DragPersist";  // of its objects, for the mode to clear

    Bracket(const Fixture&, int playerTruck);  // with the eight who have qualified

    void AddClosedRound(const Fixture&);  // once after each knockout round
    void Hurry();                         // ends all that is on its way

    const engine::Ref<UIEndDragRound> endRound;

private:
    UIEndRoundItem& AddItem(int truck, engine::Vec3 position);
    void Advance(const UIEndRoundItem& winner, const engine::Transform& berth);
    void AddKnockout(UIEndRoundItem&);
    void Announce(const Fixture&, std::string_view next);

    const int playerTruck_;
    std::size_t firstOfRound_ = 0;  // among the items
    std::vector<Delayed> addKnockoutDelay_;
};

}  // namespace game
