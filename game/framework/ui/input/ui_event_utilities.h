#pragma once

#include "engine/core/maths.h"
#include "engine/core/task.h"

namespace engine::ui {
class EventSystem;
}

// If no event system is given, these use the current one. If there is none, they do nothing and return false.
namespace game::UIEventUtilities {

// Nothing on the screen reacts until all such tasks have ended, however they end. Main thread only.
void DisableUntilTaskCompletes(engine::ui::EventSystem*, engine::Awaited task);
void DisableUntilTaskCompletes(engine::Awaited task);

bool IsAnyGuiObjectUnderScreenPosition(engine::Vec2 screen);
bool IsInputFieldFocused(const engine::ui::EventSystem*);  // a text field of a canvas
bool IsInputFieldFocused();

}  // namespace game::UIEventUtilities
