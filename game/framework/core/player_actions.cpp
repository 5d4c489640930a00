#include "game/framework/core/player_actions.h"

#include "engine/input/action.h"
#include "engine/input/input.h"

namespace game {

// Asked anew each time, because the actions end with the engine and a process may start it again.
engine::Action& PlayerAction::Bound() const { return engine::Input::Named(name_); }

float PlayerAction::Value() const { return PlayerActions::blocked ? 0 : Bound().Value(); }
bool PlayerAction::WasPressed() const { return !PlayerActions::blocked && Bound().Released(); }
bool PlayerAction::IsPressed() const { return !PlayerActions::blocked && Bound().Held(); }
bool PlayerAction::IsDown() const { return !PlayerActions::blocked && Bound().Pressed(); }

bool PlayerAction::HasChanged() {
    const bool before = last_;
    last_ = Bound().Held();
    return !PlayerActions::blocked && last_ != before;
}

engine::Vec2 PlayerActions::LeftStick() {
    if (blocked) return {};
    return {engine::Input::Named("horizontal").Value(), engine::Input::Named("vertical").Value()};
}

}  // namespace game
