// Paint kinds that every car has: gaps between panels, seals around the glass, and signs of age.

#include "content/make/noise.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

float DistanceToLine(const Outline& line, Vec2 p) {
    float nearest = engine::kInfinity;
    for (std::size_t i = 0; i + 1 < line.size(); i++) {
        const Vec2 edge = line[i + 1] - line[i], to = p - line[i];
        nearest = std::min(nearest, Length(to - edge * Clamp01(Dot(to, edge) / (Dot(edge, edge) + 1e-9f))));
    }
    return nearest;
}

// A gap is dark, and the edge above it catches the light.
void LayGap(const Spot& at, Colour& c, float d, float above) {
    c = Shaded(c, 1 - 0.3f * Step(0.03f, 0.004f, d));
    if (above > 0) c = Lerp(c, Colour{1, 1, 1, c.a}, 0.16f * Step(0.007f, 0, std::fabs(d - 0.01f)));
    Lay(c, {0.02f, 0.02f, 0.02f, 0.2f}, d - 0.0045f, std::max(at.fine, 0.004f));
}

// gap 0.95,0.1 0.95,0.7 0.9,0.78: a line on both sides, through points z,y
const PaintKind gap{"gap", [](const Node& line) -> Paint {
                        Outline points;
                        for (std::size_t i = 0; i < line.plain.size(); i++) points.push_back(line.At<Vec2>(i));
                        return [=](const Spot& at, Colour& c) {
                            if (!OnSide(at)) return;
                            const Vec2 p{at.point.z, at.point.y};
                            const float d = DistanceToLine(points, p);
                            if (d < 0.04f) LayGap(at, c, d, DistanceToLine(points, p + Vec2{0, 0.004f}) - d);
                        };
                    }};

// lid 0.9,0.84 2.5,0.78: a gap like that of `gap`, but on top, through points z,x
const PaintKind lid{"lid", [](const Node& line) -> Paint {
                        Outline points;
                        for (std::size_t i = 0; i < line.plain.size(); i++) points.push_back(line.At<Vec2>(i));
                        return [=](const Spot& at, Colour& c) {
                            if (at.normal.y < 0.5f) return;
                            const float d = DistanceToLine(points, {at.point.z, std::fabs(at.point.x)});
                            if (d < 0.04f) LayGap(at, c, d, 0);
                        };
                    }};

// seals #colour width=0.03: around all windows
const PaintKind seals{
    "seals", [](const Node& line) -> Paint {
        const Colour colour = line.plain.empty() ? Colour{0.03f, 0.03f, 0.035f, 0.35f} : ReadColour(line, 0);
        const float width = line.Get("width", 0.03f);
        return [=](const Spot& at, Colour& c) { Lay(c, colour, at.shape.Windows(at.point) - width, at.fine); };
    }};

// liner #colour: the inside of a bed
const PaintKind liner{"liner", [](const Node& line) -> Paint {
                          const Colour colour = ReadColour(line, 0, 0.15f);
                          return [=](const Spot& at, Colour& c) {
                              if (at.part != Solid::Use::Hollow) return;
                              const float rib = std::fabs(at.point.z / 0.14f - std::floor(at.point.z / 0.14f) - 0.5f);
                              c = Shaded(colour, 0.75f + 0.25f * Step(0.2f, 0.3f, rib));
                          };
                      }};

// rust 0.4: from below and out of the creases; 1 leaves hardly any paint
const PaintKind rust{
    "rust", [](const Node& line) -> Paint {
        const float share = line.At<float>(0);
        return [=](const Spot& at, Colour& c) {
            const float patch = Bumps(at.point * 3.1f, 4) + 0.25f * (1 - at.openness) + 0.12f * Step(0.5f, 0, at.point.y);
            const float grain = Bumps(at.point * 30, 3), d = 0.84f - 0.5f * share - patch;
            Lay(c, Shaded(c, 0.7f), d - 0.03f, 0.04f, 0.7f);
            Lay(c, Lerp(Colour{0.24f, 0.1f, 0.05f, 0.05f}, Colour{0.56f, 0.28f, 0.12f, 0.05f}, grain), d, 0.02f);
        };
    }};

// dirt 0.5 #colour: dust that the wheels have thrown up
const PaintKind dirt{
    "dirt", [](const Node& line) -> Paint {
        const float share = line.At<float>(0);
        const Colour colour = line.plain.size() > 1 ? ReadColour(line, 1, 0.05f) : Colour{0.45f, 0.34f, 0.23f, 0.05f};
        return [=](const Spot& at, Colour& c) {
            const float height = Step(0.75f, 0, at.point.y), splash = Bumps(at.point * 6, 4),
                        speck = Bumps(at.point * 45, 2);
            c = Lerp(c, colour,
                     share * Clamp01(0.9f * height * (0.35f + splash) + 0.5f * height * Step(0.62f, 0.7f, speck)));
        };
    }};

}  // namespace
}  // namespace game::make
