// Patterns along a body. They are the same on all trucks that wear them.

#include <algorithm>

#include "content/make/noise.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

// Rises from 0 to 1 and falls back, once in each unit.
float Saw(float x) { return std::fabs(2 * (x - std::floor(x)) - 1); }

// peaks 0.45 #colour: all below a ridge of mountains, whose feet lie at this height
const PaintKind peaks{"peaks", [](const Node& line) -> Paint {
                          const float height = line.At<float>(0);
                          const Colour colour = ReadColour(line, 1);
                          return [=](const Spot& at, Colour& c) {
                              const float z = at.point.z, ridge = 0.30f * Saw(z * 0.62f + 0.2f) + 0.14f * Saw(z * 1.7f) +
                                                                  0.05f * Saw(z * 4.3f);
                              const float d = at.point.y - height + 0.14f - ridge * 0.8f;
                              Lay(c, Shaded(colour, 0.75f), d, at.fine);
                              Lay(c, colour, std::max(d, 0.09f * Saw(z * 3.1f) + d + 0.03f), at.fine);
                          };
                      }};

// zigzag 0.5 0.13 #colour width=0.07: a bolt around the body, at a height, so high
const PaintKind zigzag{
    "zigzag", [](const Node& line) -> Paint {
        const float height = line.At<float>(0), high = line.At<float>(1), half = line.Get("width", 0.07f) / 2;
        const Colour colour = ReadColour(line, 2);
        return [=](const Spot& at, Colour& c) {
            const float along = (std::fabs(at.normal.z) > 0.7f ? std::fabs(at.point.x) : at.point.z) / 0.42f;
            const float bolt = height + high * (2 * Saw(along) - 1), slope = 4 * high / 0.42f;
            const float d = std::fabs(at.point.y - bolt) / std::sqrt(1 + slope * slope) - half * 0.8f;
            Lay(c, Shaded(colour, 0.3f), d - 0.014f, at.fine);
            Lay(c, colour, d, at.fine);
        };
    }};

// uprights 0.3 #colour: upright bars with this distance between them
const PaintKind uprights{"uprights", [](const Node& line) -> Paint {
                             const float apart = line.At<float>(0);
                             const Colour colour = ReadColour(line, 1);
                             return [=](const Spot& at, Colour& c) {
                                 const float along = (std::fabs(at.normal.z) > 0.7f ? at.point.x : at.point.z) / apart;
                                 Lay(c, colour, (0.5f - Saw(along)) * apart / 2, at.fine);
                             };
                         }};

// hazard 0.2 #colour low=0.06 high=0.26: slanting bars between two heights
const PaintKind hazard{
    "hazard", [](const Node& line) -> Paint {
        const float apart = line.At<float>(0), low = line.Get("low", 0.f), high = line.Get("high", 9.f);
        const Colour colour = ReadColour(line, 1);
        return [=](const Spot& at, Colour& c) {
            const float along = ((std::fabs(at.normal.z) > 0.7f ? at.point.x : at.point.z) + at.point.y) / apart;
            Lay(c, colour, std::max({(0.5f - Saw(along)) * apart / 3, low - at.point.y, at.point.y - high}), at.fine);
        };
    }};

// slashes 0.1,0.5 0.9 #colour: four claws went over the flank; their middle at z,y, and their length
const PaintKind slashes{
    "slashes", [](const Node& line) -> Paint {
        const Vec2 middle = line.At<Vec2>(0);
        const float length = line.At<float>(1);
        const Colour colour = ReadColour(line, 2);
        return [=](const Spot& at, Colour& c) {
            if (!OnSide(at)) return;
            const Vec2 p{at.point.z - middle.x, at.point.y - middle.y};
            for (int i = 0; i < 4; i++) {
                const float along = (0.8f * p.x + 0.6f * p.y) / length * 2, bow = 0.05f * (1 - along * along);
                const float across = 0.8f * p.y - 0.6f * p.x - 0.15f * (float(i) - 1.5f) - bow;
                const float half = 0.035f * std::max(0.f, 1 - along * along) * (i == 1 || i == 2 ? 1.2f : 0.8f);
                Lay(c, {0.02f, 0.02f, 0.03f, 0.4f}, std::max(std::fabs(across) - half - 0.012f, std::fabs(along) - 1),
                    at.fine);
                Lay(c, colour, std::max(std::fabs(across) - half, std::fabs(along) - 1), at.fine);
            }
        };
    }};

// rainbow 0.34 0.72: six bands between two heights, in a gentle wave
const PaintKind rainbow{"rainbow", [](const Node& line) -> Paint {
                            const float low = line.At<float>(0), high = line.At<float>(1);
                            return [=](const Spot& at, Colour& c) {
                                const float y = (at.point.y - 0.05f * std::sin(at.point.z * 2.2f) - low) / (high - low);
                                if (y < 0 || y >= 1) return;
                                c = Colour::FromHsv(std::floor(y * 6) / 7.5f, 0.72f, 1).WithAlpha(0.9f);
                            };
                        }};

// panel -1.1 1.0 0.2 0.8 #colour: on the sides, from z to z, and from one height to another
const PaintKind panel{
    "panel", [](const Node& line) -> Paint {
        const float from = line.At<float>(0), to = line.At<float>(1), low = line.At<float>(2), high = line.At<float>(3);
        const Colour colour = ReadColour(line, 4);
        return [=](const Spot& at, Colour& c) {
            if (OnSide(at))
                Lay(c, colour, std::max({from - at.point.z, at.point.z - to, low - at.point.y, at.point.y - high}), at.fine);
        };
    }};

}  // namespace
}  // namespace game::make
