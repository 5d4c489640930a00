// Plates of painted metal: what buttons and panels are made of.

#include <algorithm>
#include <cmath>

#include "content/make/noise.h"
#include "content/make/paint/paint.h"
#include "content/make/picture/canvas.h"

namespace game::make {
namespace {

// A rectangle without its corners. Lengths are pixels.
struct Face {
    Vec2 low, high;
    float cut;

    float Distance(Vec2 p) const {
        const float straight = std::max({low.x - p.x, p.x - high.x, low.y - p.y, p.y - high.y});
        const Vec2 fromCorner{std::min(p.x - low.x, high.x - p.x), std::min(p.y - low.y, high.y - p.y)};
        return std::max(straight, (cut - fromCorner.x - fromCorner.y) * 0.70710678f);
    }
    Vec2 Outwards(Vec2 p) const {
        const float e = 0.5f;
        return Normalise(
            Vec2{Distance(p + Vec2{e, 0}) - Distance(p - Vec2{e, 0}), Distance(p + Vec2{0, e}) - Distance(p - Vec2{0, e})});
    }
};

Colour Lit(Colour c, float by) {  // `by`: below 1 darker, above 1 nearer to white
    return by <= 1 ? Shaded(c, by) : Lerp(c, Colour{1, 0.96f, 0.88f, c.a}, by - 1);
}

}  // namespace

bool LayPlate(const Node& line, Canvas& canvas) {
    if (line.word != "plate") return false;
    const Colour paint = ReadColour(line, 0, 1), metal{0.66f, 0.6f, 0.54f};
    const auto inset = line.Get("inset", engine::Vec4{2, 2, 2, 2});
    const float bevel = line.Get("bevel", 4.f), lip = line.Get("lip", 0.f), worn = line.Get("worn", 0.f),
                rivets = line.Get("rivets", 0.f), opacity = line.Get("opacity", 1.f);
    const bool sunk = line.Get("sunk", false);
    const float rim = line.Get("rim", 0.f);
    const Colour glow = ReadColour(line, "glow", {1, 0.78f, 0.24f, 1});
    const Vec2 size{float(canvas.width), float(canvas.height)};
    const Face face{{inset.x, inset.y + lip}, {size.x - inset.z, size.y - inset.w}, line.Get("cut", 0.f)};
    const Vec2 light = Normalise(Vec2{-0.35f, sunk ? -1.f : 1.f});

    if (lip > 0)  // draws the visible side of its edge
        for (float down = lip; down > 0; down -= 1)
            canvas.Draw(Shaded(paint, down > lip - 2 ? 0.22f : 0.42f).WithAlpha(opacity),
                        [&](Vec2 p) { return face.Distance(p + Vec2{0, down}); });

    canvas.ForAll([&](Vec2 place, Colour& c) {
        const Vec2 p = place * size;
        const float distance = face.Distance(p), cover = Clamp01(0.5f - distance) * opacity;
        if (cover <= 0) return;
        Colour here = paint;

        // Paint comes off at the corners, which are never stretched.
        const Vec2 toSide{std::min(place.x, 1 - place.x), std::min(place.y, 1 - place.y)};
        const float wear = worn * Step(0.26f, 0.1f, toSide.x) * Step(0.26f, 0.1f, toSide.y);
        const float scars = Bumps(p * 0.16f, 3, 3), rub = std::exp(distance / (bevel * 1.2f));
        here = Lerp(here, metal, Step(0.34f, 0.44f, scars * wear + 0.45f * rub * wear) * 0.7f);

        const float height = (place.y * size.y - face.low.y) / (face.high.y - face.low.y);
        float shine = sunk ? 1 : engine::Lerp(0.86f, 1.1f, Clamp01(height));
        const float edge = Clamp01(1 + distance / bevel);  // 0 inside, rising to 1 at the border
        if (edge > 0) shine += Dot(face.Outwards(p), light) * 0.42f * Step(0, 0.6f, edge);
        here = Lit(here, std::max(shine, 0.f));
        if (rim > 0) here = Lerp(here, glow, Clamp01(distance + rim + 0.5f));

        if (rivets > 0) {
            const Vec2 corner{std::min(p.x - face.low.x, face.high.x - p.x), std::min(p.y - face.low.y, face.high.y - p.y)};
            const Vec2 from = corner - Vec2::One() * rivets;
            const float radius = rivets * 0.3f, away = Length(from);
            if (away < radius * 1.5f) here = Shaded(here, 1 - 0.5f * Clamp01(1.5f - away / radius));
            const bool left = p.x < size.x / 2, low = p.y < size.y / 2;
            const Vec2 slope = Vec2{left ? from.x : -from.x, low ? from.y : -from.y} * (1 / radius);
            const float cap = Clamp01(radius - away + 0.5f);
            here = Lerp(here, Lit(metal, 0.75f + 0.5f * Dot(slope, light)), cap);
        }
        const float whole = cover + c.a * (1 - cover);
        c = Lerp(c, here, cover / whole).WithAlpha(whole);
    });
    return true;
}

}  // namespace game::make
