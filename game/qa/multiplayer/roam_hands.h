#pragma once

#include <memory>

#include "game/modes/roam/bot_pilot.h"

namespace engine {
class Keyboard;
}  // namespace engine

namespace game {

// Drives as a player's hands do: with a keyboard of its own, or a controller. The event's own button is struck again and again.
class RoamHands {
public:
    explicit RoamHands(bool controller);
    ~RoamHands();
    void Do(const BotPilot::Pedals&, bool inEvent, float seconds);

private:
    std::shared_ptr<engine::Keyboard> keyboard_;  // nullptr: a controller
    float sinceAction_ = 0;
};

}  // namespace game
