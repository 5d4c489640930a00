// Lettering on the sides, readable from both, and behind.

#include "content/make/lettering.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

// Thickens the strokes by this share of a letter's height, since names are read from far away
constexpr float kBolder = 0.018f;

// name -0.7,0.5 0.4 "BIG AIR" #top #bottom edge=#line shadow=#colour slant=0.2 rise=0.05
// Its middle lies at z,y; the number is the letters' height.
// behind=1.4: on the tail instead, with its middle at x,y, and never wider than that.
const PaintKind name{
    "name", [](const Node& line) -> Paint {
        const Vec2 middle = line.At<Vec2>(0);
        const float slant = line.Get("slant", 0.18f), rise = line.Get("rise", 0.f);
        const Lettering letters(line.At<std::string>(2));
        const float behind = line.Get("behind", 0.f);
        const float height = behind > 0 ? std::min(line.At<float>(1), behind / letters.Width()) : line.At<float>(1);
        const Colour top = ReadColour(line, 3), bottom = line.plain.size() > 4 ? ReadColour(line, 4) : top;
        const Colour edge = ReadColour(line, "edge", Colour{0.02f, 0.02f, 0.03f, 0.9f}),
                     shadow = ReadColour(line, "shadow", edge);
        const float rim = line.Get("rim", 0.05f), depth = line.Find("shadow") ? 0.07f : 0.f;
        return [=](const Spot& at, Colour& c) {
            if (at.part == Solid::Use::Hollow || (behind > 0 ? at.normal.z > -0.4f : std::fabs(at.normal.x) < 0.45f)) return;
            Vec2 p = behind > 0 ? Vec2{at.point.x, at.point.y} - middle : Reading(at, middle);
            p.y -= rise * p.x;
            p = p / height + Vec2{letters.Width() / 2, 0.5f};
            p.x -= slant * (p.y - 0.5f);
            if (p.x < -0.2f || p.x > letters.Width() + 0.2f || p.y < -0.3f || p.y > 1.3f) return;
            const float d = (letters.Distance(p) - kBolder) * height;
            if (depth > 0)
                // A shadow in two steps, so that the letters seem to stand out a little
                for (const float share : {1.f, 0.5f})
                    Lay(c, shadow, letters.Distance(p + Vec2{-depth, depth} * share) * height - rim * height, at.fine);
            Lay(c, edge, d - rim * height, at.fine);
            Lay(c, Lerp(bottom, top, p.y), d, at.fine);
        };
    }};

}  // namespace
}  // namespace game::make
