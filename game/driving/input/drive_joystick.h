#pragma once

#include "engine/ui/doc/element.h"

namespace game {

// A joystick on the screen: a zone that takes a finger, and a thumb that follows it.
class DriveJoystick {
public:
    using Element = engine::ui::doc::Element;

    float axisX = 0, axisY = 0;   // -1 to 1; y is up
    bool square = false;          // each axis reaches its end by itself, not only on the circle
    bool horizontalOnly = false;  // a slider, as long as the zone is wide

    void Attach(engine::ui::doc::Ptr<Element> zone, engine::ui::doc::Ptr<Element> thumb);
    void Unwire();
    void Hide(bool);  // hiding it also releases the stick
    void Recenter();  // lets go of the stick
    const engine::ui::doc::Ptr<Element>& Zone() const { return zone_; }

private:
    void Track(engine::Vec2 local);
    void MoveThumb(engine::Vec2 by);

    engine::ui::doc::Ptr<Element> zone_, thumb_;
    std::vector<engine::ui::doc::Listener> listeners_;
    int pointerId_ = -1;
    bool hidden_ = false, hiddenExplicit_ = false;
};

}  // namespace game
