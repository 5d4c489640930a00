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

// In a match, a script can show others what a player types into its fields, so that counts as chat. Players who may not chat
// can't type there, and nobody else can type into fields of scripts that run on this machine.
inline bool isTypingForbidden = false;
bool IsTypedInto(const engine::ui::doc::Element&);  // whether it is a field for texts or numbers

void IgnorePointer(engine::ui::doc::Element& root);  // lets pointers pass through the element and everything below it

struct ControlRights {
    const IScriptUiArea* area;
    float largestShare;  // the largest share of the screen that a control may cover
    bool enabled = true, takesPointer = true;
};
// Disables a control that accepts typing while that is forbidden. False: the control is too large, or covers one of the
// game's, and is disabled for that reason.
bool GuardControl(engine::ui::doc::Element& control, const ControlRights&);

}  // namespace game
