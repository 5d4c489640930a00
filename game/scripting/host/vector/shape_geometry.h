#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "game/scripting/host/vector/geometry.h"

namespace game {

struct ShapeOutline {
    Outline commands;  // relative to the upper left of the element
    bool evenOdd = false;
    bool filled = true;  // false: it is only stroked
};

// Values that aren't given have defaults, which depend on the kind. Angles are degrees, clockwise from 12 o'clock.
struct ShapeAttributes {
    std::optional<double> strokeWidth{}, points{}, innerRadius{}, cornerRadius{}, startAngle{}, endAngle{}, thickness{},
        value{};
    std::string direction{};
};

// Shapes that a document can show without a file. They fill their box, with the stroke inside it.
namespace ShapeGeometry {

constexpr std::array<std::string_view, 15> Kinds = {"rect",     "rounded-rect",  "ellipse", "line",  "arrow",
                                                    "triangle", "polygon",       "star",    "ring",  "arc",
                                                    "chevron",  "speech-bubble", "pill",    "ticks", "needle"};
constexpr std::array<std::string_view, 4> Directions = {"right", "left", "up", "down"};
constexpr std::array<std::string_view, 8> NumberAttributes = {"stroke-width", "points",    "inner-radius", "corner-radius",
                                                              "start-angle",  "end-angle", "thickness",    "value"};

// Replaces the outline. For an unknown kind, or without enough room, the outline is empty.
void Build(ShapeOutline&, std::string_view kind, const ShapeAttributes&, double width, double height);

}  // namespace ShapeGeometry
}  // namespace game
