#pragma once

#include "engine/types/value.h"
#include "engine/ui/doc/element.h"

// The text and the value of an element, whatever its kind. Where it has none, or the value does not fit, nothing happens.
namespace game {

std::string TextOf(const engine::ui::doc::Element&);
void SetText(engine::ui::doc::Element&, std::string_view, int mostUnits);

engine::Value ValueOf(const engine::ui::doc::Element&);
// Raises no event. A label shows the value as its text
void SetValue(engine::ui::doc::Element&, const engine::Value&, int mostUnits);

}  // namespace game
