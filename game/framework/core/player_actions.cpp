#include "game/framework/core/player_actions.h"

#include "engine/core/lifecycle.h"
#include "engine/core/time.h"
#include "engine/input/action.h"
#include "engine/input/input.h"
#include "game/framework/core/taken_actions.h"

namespace game {

static int64_t takenIn = -2;  // the frame in which the player actions were last taken
static const engine::StartupHook untaken{engine::Startup::Earliest, [] { takenIn = -2; }};

void TakenActions::Take() { takenIn = engine::Time::Frame(); }
bool TakenActions::Any() { return engine::Time::Frame() - takenIn <= 1 && !areRead_; }
static bool AreIdle() { return PlayerActions::blocked || TakenActions::Any(); }

// Asked anew each time, because the actions end with the engine and a process may start it again.
engine::Action& PlayerAction::Bound() const { return engine::Input::Named(name_); }

float PlayerAction::Value() const { return AreIdle() ? 0 : Bound().Value(); }
bool PlayerAction::WasPressed() const { return !AreIdle() && Bound().Released(); }
bool PlayerAction::IsPressed() const { return !AreIdle() && Bound().Held(); }
bool PlayerAction::IsDown() const { return !AreIdle() && Bound().Pressed(); }

bool PlayerAction::HasChanged() {
    const bool before = last_;
    last_ = Bound().Held();
    return !AreIdle() && last_ != before;
}

engine::Vec2 PlayerActions::LeftStick() {
    if (AreIdle()) return {};
    return {engine::Input::Named("horizontal").Value(), engine::Input::Named("vertical").Value()};
}

}  // namespace game
