#pragma once

namespace game {

class GameModeBase;
class InputiPhone;
class TruckRoot;

// What may be so for a moment in any tour, but not for two seconds:
//     const LastingRule panel{&PanelRemains, "The event is over, but its panel is still shown"};
struct LastingRule {
    // Ten a second of the game, and not seconds: a slow machine may take that long for a single frame
    static constexpr int kLooks = 20;

    LastingRule(bool (*isThere)(), const char* says, int looksAllowed = kLooks);
};

// Most rules are about these.
const GameModeBase* ModeNow();  // nullptr: one is being opened or closed
const TruckRoot* OwnTruck();    // nullptr: the player has none here
const InputiPhone* Driver();    // nullptr: the player sits in no truck
bool IsDriving();               // and nothing lies over the game

}  // namespace game
