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

// In a match, others read what is typed into a script's fields, and the script shows it to them: that is a chat. So whoever may
// not chat types nothing there, and neither does anybody else into the fields of a script that runs on this machine.
inline bool isTypingForbidden = false;
bool IsTypedInto(const engine::ui::doc::Element&);  // a field for texts or numbers

void IgnorePointer(engine::ui::doc::Element& root);  // with all below it

struct ControlRights {
    const IScriptUiArea* area;
    float largestShare;  // of the screen
    bool enabled = true, takesPointer = true;
};
// What is typed into is disabled while that is forbidden. False: it is too large or lies on a control of the game, and is disabled.
bool GuardControl(engine::ui::doc::Element& control, const ControlRights&);

}  // namespace game
