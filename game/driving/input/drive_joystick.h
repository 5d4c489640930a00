#pragma once

#include "engine/ui/doc/element.h"

namespace game {

// A joystick on the screen: a zone that takes a finger, and a thumb that follows it.
class DriveJoystick {
public:
    using Element = engine::ui::doc::Element;

    float AxisX = 0, AxisY = 0;   // -1 to 1; y is up
    bool Square = false;          // each axis reaches its end by itself, not only on the circle
    bool HorizontalOnly = false;  // a slider, as long as the zone is wide

    void Attach(engine::ui::doc::Ptr<Element> zone, engine::ui::doc::Ptr<Element> thumb);
    void Unwire();
    void Hide(bool);  // and lets go
    void Recenter();  // lets go
    const engine::ui::doc::Ptr<Element>& Zone() const { return zone; }

private:
    void Track(engine::Vec2 local);
    void MoveThumb(engine::Vec2 by);

    engine::ui::doc::Ptr<Element> zone, thumb;
    std::vector<engine::ui::doc::Listener> listeners;
    int pointerId = -1;
    bool hidden = false, hiddenExplicit = false;
};

}  // namespace game
