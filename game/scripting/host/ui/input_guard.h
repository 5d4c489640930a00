#pragma once

#include "engine/ui/doc/element.h"

// Keeps what strangers show from taking the pointer that the game needs. In each frame: IgnorePointer on all of it, then
// GuardControl on each control.
namespace game {

class IScriptUiArea {
public:
    virtual ~IScriptUiArea() = default;

    // Where the game's own controls lie, in fractions of the screen from its upper left.
    virtual std::span<const engine::Rect> Reserved() const = 0;
};

void IgnorePointer(engine::ui::doc::Element& root);  // with all below it

struct ControlRights {
    const IScriptUiArea* area;
    float largestShare;  // of the screen
    bool enabled = true, takesPointer = true;
};
// False: it is too large or lies on a control of the game, and is disabled.
bool GuardControl(engine::ui::doc::Element& control, const ControlRights&);

}  // namespace game
