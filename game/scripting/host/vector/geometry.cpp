#include "game/scripting/host/vector/geometry.h"

#include <algorithm>

namespace VYRGames::Scripting::Ui {

PathCommand PathCommand::Transformed(const Affine& matrix) const {
    if (Verb == PathVerb::Close) return *this;
    const Vec2 end = matrix.Point(End());
    if (Verb == PathVerb::Cubic) return CubicTo(matrix.Point({X1, Y1}), matrix.Point({X2, Y2}), end);
    return Verb == PathVerb::Move ? MoveTo(end) : LineTo(end);
}

Outline Transformed(std::span<const PathCommand> commands, const Affine& matrix) {
    Outline mapped;
    mapped.reserve(commands.size());
    for (const PathCommand& command : commands) mapped.push_back(command.Transformed(matrix));
    return mapped;
}

bool IsWithin(std::span<const PathCommand> commands, double magnitude) {
    for (const PathCommand& c : commands)
        for (const double value : {c.X1, c.Y1, c.X2, c.Y2, c.X, c.Y})
            if (!(std::abs(value) <= magnitude)) return false;
    return true;
}

OutlineBox::OutlineBox(std::span<const PathCommand> commands) {
    const auto grow = [this](double x, double y) {
        Low = {std::min(Low.X, x), std::min(Low.Y, y)};
        High = {std::max(High.X, x), std::max(High.Y, y)};
    };
    for (const PathCommand& command : commands) {
        if (command.Verb != PathVerb::Close) grow(command.X, command.Y);
        if (command.Verb == PathVerb::Cubic) grow(command.X1, command.Y1), grow(command.X2, command.Y2);
    }
}

}  // namespace VYRGames::Scripting::Ui
