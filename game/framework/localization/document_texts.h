#pragma once

#include "engine/ui/doc/element.h"

namespace game {

// Documents carry keys where their texts go, and mark those elements with the class "loc". This puts the texts there. They
// follow the language for as long as they stand: what code has written over one of them stays.
// The root has the class "from-right" in a language that is written so.
void LocalizeTree(engine::ui::doc::Element& root);

}  // namespace game
