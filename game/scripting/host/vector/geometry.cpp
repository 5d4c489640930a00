#include "game/scripting/host/vector/geometry.h"

#include <algorithm>

namespace game {

PathCommand PathCommand::Transformed(const Affine& matrix) const {
    if (verb == PathVerb::Close) return *this;
    const Vec2d end = matrix.Point(End());
    if (verb == PathVerb::Cubic) return CubicTo(matrix.Point({x1, y1}), matrix.Point({x2, y2}), end);
    return verb == PathVerb::Move ? MoveTo(end) : LineTo(end);
}

Outline Transformed(std::span<const PathCommand> commands, const Affine& matrix) {
    Outline mapped;
    mapped.reserve(commands.size());
    for (const PathCommand& command : commands) mapped.push_back(command.Transformed(matrix));
    return mapped;
}

bool IsWithin(std::span<const PathCommand> commands, double magnitude) {
    for (const PathCommand& c : commands)
        for (const double value : {c.x1, c.y1, c.x2, c.y2, c.x, c.y})
            if (!(std::abs(value) <= magnitude)) return false;
    return true;
}

OutlineBox::OutlineBox(std::span<const PathCommand> commands) {
    const auto grow = [this](double x, double y) {
        low = {std::min(low.x, x), std::min(low.y, y)};
        high = {std::max(high.x, x), std::max(high.y, y)};
    };
    for (const PathCommand& command : commands) {
        if (command.verb != PathVerb::Close) grow(command.x, command.y);
        if (command.verb == PathVerb::Cubic) grow(command.x1, command.y1), grow(command.x2, command.y2);
    }
}

}  // namespace game
