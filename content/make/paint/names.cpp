// Lettering on the sides, readable from both.

#include "content/make/lettering.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

// name -0.7,0.5 0.4 "BIG AIR" #top #bottom edge=#line shadow=#colour slant=0.2 rise=0.05
// Its middle lies at z,y; the number is the letters' height. `roof` paints it on top, readable from behind.
const PaintKind name{
    "name", [](const Node& line) -> Paint {
        const Vec2 middle = line.At<Vec2>(0);
        const float height = line.At<float>(1), slant = line.Get("slant", 0.18f), rise = line.Get("rise", 0.f);
        const Lettering letters(line.At<std::string>(2));
        const Colour top = ReadColour(line, 3), bottom = line.plain.size() > 4 ? ReadColour(line, 4) : top;
        const Colour edge = ReadColour(line, "edge", Colour{0.02f, 0.02f, 0.03f, 0.9f}),
                     shadow = ReadColour(line, "shadow", edge);
        const float rim = line.Get("rim", 0.05f), depth = line.Find("shadow") ? 0.07f : 0.f;
        return [=](const Spot& at, Colour& c) {
            if (std::fabs(at.normal.x) < 0.45f) return;
            Vec2 p = Reading(at, middle);
            p.y -= rise * p.x;
            p = p / height + Vec2{letters.Width() / 2, 0.5f};
            p.x -= slant * (p.y - 0.5f);
            if (p.x < -0.2f || p.x > letters.Width() + 0.2f || p.y < -0.3f || p.y > 1.3f) return;
            const float d = letters.Distance(p) * height;
            if (depth > 0)
                for (const float share : {1.f, 0.5f})  // the letters stand out a little
                    Lay(c, shadow, letters.Distance(p + Vec2{-depth, depth} * share) * height - rim * height, at.fine);
            Lay(c, edge, d - rim * height, at.fine);
            Lay(c, Lerp(bottom, top, p.y), d, at.fine);
        };
    }};

}  // namespace
}  // namespace game::make
