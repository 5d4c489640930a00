#include "game/framework/core/player_actions.h"

#include "engine/input/action.h"
#include "engine/input/input.h"

namespace game {

// Asked anew each time, because the actions end with the engine and a process may start it again.
engine::Action& PlayerAction::Bound() const { return engine::Input::Named(name); }

float PlayerAction::Value() const { return PlayerActions::Blocked ? 0 : Bound().Value(); }
bool PlayerAction::WasPressed() const { return !PlayerActions::Blocked && Bound().Released(); }
bool PlayerAction::IsPressed() const { return !PlayerActions::Blocked && Bound().Held(); }
bool PlayerAction::IsDown() const { return !PlayerActions::Blocked && Bound().Pressed(); }

bool PlayerAction::HasChanged() {
    const bool before = last;
    last = Bound().Held();
    return !PlayerActions::Blocked && last != before;
}

engine::Vec2 PlayerActions::LeftStick() {
    if (Blocked) return {};
    return {engine::Input::Named("horizontal").Value(), engine::Input::Named("vertical").Value()};
}

}  // namespace game
