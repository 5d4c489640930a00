#pragma once

#include "engine/ui/doc/element.h"
#include "game/framework/names.h"

namespace VYRFramework {

// Documents carry keys where their texts go, and mark those elements with the class "loc". This puts the texts there, once:
// they don't follow a later change of the language.
void LocalizeTree(engine::ui::doc::Element& root);

}  // namespace VYRFramework
