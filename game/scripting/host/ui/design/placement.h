#pragma once

#include "engine/ui/doc/element.h"
#include "game/scripting/host/ui/design/markup_text.h"

namespace game {

// The inline style that puts an element at this place, in the units of its parent. An element directly on the page keeps its
// distance to the nearest sides, so that it stays in its corner on any screen.
StyleChanges PlacedAt(engine::ui::doc::Element&, const engine::Rect& wanted);

}  // namespace game
