#pragma once

#include "engine/core/shapes.h"
#include "engine/ui/painter.h"

namespace game::ReplayEditing {

// Fills the rectangle between these edges. Draws nothing if right is before left, or bottom above top.
inline void FillRect(engine::ui::Painter& painter, float left, float right, float top, float bottom, engine::Colour colour) {
    if (right <= left || bottom <= top) return;
    painter.Begin();
    painter.Move({left, top});
    for (engine::Vec2 corner : {engine::Vec2{right, top}, {right, bottom}, {left, bottom}}) painter.Line(corner);
    painter.Close();
    painter.colour = colour;
    painter.Fill();
}

inline void FillTick(engine::ui::Painter& painter, float x, float width, float top, float bottom, engine::Colour colour) {
    FillRect(painter, x - width / 2, x + width / 2, top, bottom, colour);
}

inline void FillCircle(engine::ui::Painter& painter, engine::Vec2 centre, float radius, engine::Colour colour) {
    painter.Begin();
    painter.Arc(centre, radius, 0, 360);
    painter.colour = colour;
    painter.Fill();
}

}  // namespace game::ReplayEditing
