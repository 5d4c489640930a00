#pragma once

#include "engine/core/event.h"

// What players hear on their way through menus, whether by mouse, keys or controller. The SoundManager plays it.
namespace game::MenuSounds {

inline constinit engine::Event<> OnStep;  // another button has the focus
inline constinit engine::Event<> OnTap;   // a button was pressed, or Escape or B stood for it

}  // namespace game::MenuSounds
