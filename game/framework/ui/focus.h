#pragma once

#include "engine/ui/doc/element.h"

namespace game {

// Takes the arrow keys, Tab, and the cross and left stick of a pad, and moves the focus below the root to what lies that way.
// A slider, a list or an open dropdown keeps the steps that it has a use for. Call it in each frame.
// The keys are consumed, so nothing beneath moves too.
void MoveFocusByKeys(engine::ui::doc::Element& root);

}  // namespace game
