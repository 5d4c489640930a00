#pragma once

#include "engine/ui/doc/element.h"

namespace game {

// Takes the arrow keys, Tab, and the cross and left stick of a pad, and moves the focus below the root to what lies that way.
// A slider, a list or an open dropdown keeps the steps that it has a use for. Call it in each frame.
// What is switched off while it has the focus keeps that, so that Return never presses a neighbour that nobody chose. The next
// step begins there.
// The keys are consumed, so nothing beneath moves too. While something of the class "keeps-focus" is open, they don't lead out of it.
void MoveFocusByKeys(engine::ui::doc::Element& root);

void FocusBeside(engine::ui::doc::Element& root, engine::Vec2 place);  // focuses the element that lies nearest to this place

bool HasUsableFocus(const engine::ui::doc::Element& root);  // false: players do not see where they are

// Takes the focus away from the element that has it, and returns that element. Only one element on the whole screen may have
// the focus, or keys would reach what lies beneath.
std::weak_ptr<engine::ui::doc::Element> TakeFocus();

// For the back key, before it closes the screen. False: no dropdown's list was open.
bool CloseOpenList(engine::ui::doc::Element& root);

}  // namespace game
