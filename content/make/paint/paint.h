#pragma once

#include <functional>
#include <string_view>

#include "content/make/body/shape.h"
#include "engine/core/colour.h"

// Paint on a truck. It goes by places on the body, not on the texture, so it runs across all seams.
namespace game::make {

using engine::Colour;

struct Spot {
    Vec3 point, normal;
    float openness = 1;   // how much light reaches the place: 0 in creases, 1 in the open
    float fine = 0.005f;  // metres: as wide as a texel. Nothing is sharper
    Solid::Use part{};    // Hollow: the inside of a bed
    const Shape& shape;
    Vec2 texel = {};  // its place on the texture, 0 to 1
};

// Paints over the colour that is there. The alpha of a colour is its gloss.
using Paint = std::function<void(const Spot&, Colour&)>;

// Enters a kind of paint, by the word that begins its line in a recipe:
//     static const PaintKind band{"band", [](const Node& line) -> Paint { ... }};
class PaintKind {
public:
    using Reader = Paint (*)(const Node& line);

    PaintKind(std::string_view word, Reader);

    static Paint Read(const Node& line);  // an empty function: no paint has this name

private:
    std::string_view word_;
    Reader read_;
    const PaintKind* next_;
};

// The colour at a plain place of a line, with the line's gloss; and that of a named value, with the gloss of `otherwise`.
Colour ReadColour(const Node& line, std::size_t place, float gloss = 0.9f);
Colour ReadColour(const Node& line, std::string_view field, Colour otherwise);

// Lays `colour` over what is there, within `distance` < 0. `share`: 0 to 1
inline void Lay(Colour& ground, Colour colour, float distance, float fine, float share = 1) {
    const float cover = engine::Clamp01(0.5f - distance / fine) * share;
    if (cover > 0) ground = Lerp(ground, colour, cover);
}
inline Colour Shaded(Colour c, float by) { return {c.r * by, c.g * by, c.b * by, c.a}; }

inline bool OnSide(const Spot& at) { return std::fabs(at.normal.x) > 0.6f; }

// Where a place is for lettering around `from` on the sides: x runs to the right for whoever looks at that side. `from` is
// z,y on the right side.
inline Vec2 Reading(const Spot& at, Vec2 from) {
    return {at.point.x > 0 ? at.point.z - from.x : from.x - at.point.z, at.point.y - from.y};
}

}  // namespace game::make
