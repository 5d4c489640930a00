#pragma once

#include <string_view>

// Shows testers, one by one, what they should still see working, and celebrates with them when they have seen it.
namespace game::SnagwireGoalHud {

bool IsEnabled();
void SetEnabled(bool);

// What the buttons do: "next", "prev", "skip", "speed" (1x, 2x, 4x), "report" (a goal that was missed), "show".
void HandleAction(std::string_view action);

}  // namespace game::SnagwireGoalHud
