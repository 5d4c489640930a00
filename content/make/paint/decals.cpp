// Paint kinds that a race team puts on a truck.

#include <algorithm>

#include "content/make/lettering.h"
#include "content/make/noise.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

constexpr Colour kWhite{0.95f, 0.95f, 0.93f, 0.8f}, kBlack{0.07f, 0.08f, 0.1f, 0.8f};

// Advertisers on the arenas' boards. None of them exists.
constexpr struct {
    const char* name;
    Colour ground, ink;
} kSponsors[] = {
    {"IRONJACK", kBlack, {1, 0.76f, 0.1f, 0.8f}},     {"SCARVALE", kWhite, {0.77f, 0.1f, 0.06f, 0.8f}},
    {"MUDHOUND", {0.97f, 0.71f, 0, 0.8f}, kBlack},    {"98.6", {0.05f, 0.25f, 0.55f, 0.8f}, kWhite},
    {"ROOSTER", {0.12f, 0.42f, 0.17f, 0.8f}, kWhite}, {"COLA", {0.77f, 0.1f, 0.06f, 0.8f}, kWhite},
};

// stickers 0,0.18 4: so many of sponsors in a row on the sides, around z,y
Paint Stickers(const Node& line) {
    constexpr float kApart = 0.44f, kHalfHigh = 0.055f;
    const Vec2 middle = line.At<Vec2>(0);
    const int count = line.At<int>(1);
    std::vector<Lettering> names;
    for (const auto& sponsor : kSponsors) names.emplace_back(sponsor.name);
    return [=](const Spot& at, Colour& c) {
        Vec2 p = Reading(at, middle);
        const float place = std::floor(p.x / kApart + float(count) / 2);
        if (!OnSide(at) || at.part == Solid::Use::Hollow || std::fabs(p.y) > 2 * kHalfHigh || place < 0 ||
            place >= float(count))
            return;
        p.x -= (place + 0.5f - float(count) / 2) * kApart;
        const std::size_t which = (std::size_t(place) + std::size_t(line.line)) % names.size();
        const Lettering& name = names[which];
        const float height = std::min(0.07f, 0.33f / name.Width());
        const float border = std::max(std::fabs(p.x) - name.Width() * height / 2 - 0.03f, std::fabs(p.y) - kHalfHigh);
        Lay(c, kWhite, border - 0.007f, at.fine);
        Lay(c, kSponsors[which].ground, border, at.fine);
        Lay(c, kSponsors[which].ink, name.Distance(p / height + Vec2{name.Width() / 2, 0.5f}) * height, at.fine);
    };
}

// sweep #wide #thin rise=0.9: two blades that leave the front wheel as points, and widen as they rise to the tail
Paint Sweep(const Node& line) {
    const Colour wide = ReadColour(line, 0), thin = ReadColour(line, 1);
    const float rise = line.Get("rise", 0.9f);
    return [=](const Spot& at, Colour& c) {
        const float back = Clamp01((2.7f - at.point.z) / 5.2f);
        const float above = at.point.y - 0.62f + 0.5f * Step(0, 0.55f, back) - rise * back * back * back;
        Lay(c, wide, std::fabs(above + 0.2f * back) - 0.03f - 0.22f * back, at.fine);
        Lay(c, thin, std::fabs(above - 0.07f - 0.08f * back) - 0.012f - 0.04f * back, at.fine);
    };
}

// Five points, the first upwards; 1 from its middle to each.
float Star(Vec2 p) {
    constexpr float kFifth = 1.256637f;
    const float angle = std::fabs(std::remainder(std::atan2(p.x, p.y), kFifth));
    return Length(p) * (0.951f * std::sin(angle) + 0.309f * std::cos(angle)) - 0.309f;
}

// stars 0.3 #colour from=1 to=2.6 low=0.5: so far apart, on the sides and on top, from z to z and above a height
Paint Stars(const Node& line) {
    const float apart = line.At<float>(0), from = line.Get("from", -9.f), to = line.Get("to", 9.f),
                low = line.Get("low", 0.f);
    const Colour colour = ReadColour(line, 1);
    return [=](const Spot& at, Colour& c) {
        const bool onTop = at.normal.y > 0.8f;
        if (!onTop && !OnSide(at)) return;
        const Vec2 q = (onTop ? Vec2{at.point.z, at.point.x} : Vec2{at.point.z, at.point.y}) / apart;
        const float row = std::round(q.y), shift = int(row) & 1 ? 0.5f : 0, column = std::round(q.x - shift) + shift;
        if (column * apart < from || column * apart > to || (!onTop && row * apart < low)) return;
        Lay(c, colour, Star((q - Vec2{column, row}) / 0.36f) * 0.36f * apart, at.fine);
    };
}

// web 0.3,0.9 #colour: a spider's, around z,y
Paint Web(const Node& line) {
    // The angle between two threads, a fourteenth of a turn; metres between two rings
    constexpr float kSector = 0.4488f, kRing = 0.27f;
    const Vec2 middle = line.At<Vec2>(0);
    const Colour colour = ReadColour(line, 1);
    return [=](const Spot& at, Colour& c) {
        const Vec2 p = Vec2{at.point.z, at.point.y + 1 - std::fabs(at.point.x)} - middle;
        const float out = Length(p), off = std::remainder(std::atan2(p.y, p.x), kSector);
        const float sag = 1 + 0.09f * std::cos(3.1416f * (std::fabs(off) / kSector - 0.5f));
        if (out < 1.9f)
            Lay(c, colour, std::min(out * std::fabs(off), std::fabs(std::remainder(out * sag, kRing))) - 0.008f, at.fine);
    };
}

const PaintKind stickers{"stickers", Stickers}, sweep{"sweep", Sweep}, stars{"stars", Stars}, web{"web", Web};

}  // namespace
}  // namespace game::make
