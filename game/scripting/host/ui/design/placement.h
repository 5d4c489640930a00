#pragma once

#include "engine/ui/doc/element.h"
#include "game/scripting/host/ui/design/markup_text.h"

namespace game {

// What an element's own style must say so that it lies there, in the units of its parent. A piece that lies on the page itself
// keeps its distance to the nearest sides, so that it stays in its corner on any screen.
StyleChanges PlacedAt(engine::ui::doc::Element&, const engine::Rect& wanted);

}  // namespace game
