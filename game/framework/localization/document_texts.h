#pragma once

#include "engine/ui/doc/element.h"

namespace game {

// Documents carry keys where their texts go, and mark those elements with the class "loc". This puts the texts there, once.
// The root has the class "from-right" in a language that is written so.
void LocalizeTree(engine::ui::doc::Element& root);
void RelocalizeTree(engine::ui::doc::Element& root);  // labels and buttons again, after a change of the language

}  // namespace game
