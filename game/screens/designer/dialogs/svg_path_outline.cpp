#include "game/screens/designer/dialogs/svg_path_outline.h"

#include <algorithm>

#include "engine/ui/painter.h"
#include "game/scripting/host/vector/path_builder.h"

using namespace engine;

namespace game {

void SvgPathOutline::Paint(ui::Painter& painter, Vec2 room, std::string_view path, Vec2 viewBox, Colour colour,
                           float width) {
    const auto segments = SvgSyntax::ParsePath(path);
    if (!segments || segments->empty() || !(std::min({room.x, room.y, viewBox.x, viewBox.y}) > 0)) return;
    Outline outline;
    PathBuilder::Segments(outline, *segments);
    const float scale = std::min(room.x / viewBox.x, room.y / viewBox.y);
    const Vec2 corner = (room - viewBox * scale) * 0.5f;
    const auto at = [&](double x, double y) { return corner + Vec2{float(x), float(y)} * scale; };
    painter.width = width;
    painter.colour = colour;
    painter.cap = ui::Cap::Round;
    painter.join = ui::Join::Round;
    painter.Begin();
    for (const PathCommand& step : outline) {
        switch (step.verb) {
            case PathVerb::Move: painter.Move(at(step.x, step.y)); break;
            case PathVerb::Line: painter.Line(at(step.x, step.y)); break;
            case PathVerb::Cubic: painter.Cubic(at(step.x1, step.y1), at(step.x2, step.y2), at(step.x, step.y)); break;
            case PathVerb::Close: painter.Close(); break;
        }
    }
    painter.Stroke();
}

}  // namespace game
