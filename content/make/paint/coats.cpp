// Paint kinds that cover a whole body, or a part with straight edges.

#include "content/make/noise.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

// coat #top #bottom high=1.3 low=0.2: one colour, or two that run into each other
const PaintKind coat{"coat", [](const Node& line) -> Paint {
                         const Colour top = ReadColour(line, 0), bottom = line.plain.size() > 1 ? ReadColour(line, 1) : top;
                         const float high = line.Get("high", 1.3f), low = line.Get("low", 0.2f);
                         return [=](const Spot& at, Colour& c) { c = Lerp(bottom, top, Step(low, high, at.point.y)); };
                     }};

// below 0.46 #colour slope=0.1 wave=0.03 length=1.2 edge=#line: all that lies lower
const PaintKind below{"below", [](const Node& line) -> Paint {
                          const float height = line.At<float>(0), slope = line.Get("slope", 0.f),
                                      wave = line.Get("wave", 0.f);
                          const float turns = 6.2832f / line.Get("length", 1.2f);
                          const Colour colour = ReadColour(line, 1), edge = ReadColour(line, "edge", colour);
                          const float width = line.Find("edge") ? line.Get("width", 0.015f) : 0;
                          return [=](const Spot& at, Colour& c) {
                              const float limit = height + slope * at.point.z + wave * std::sin(at.point.z * turns + 1);
                              Lay(c, edge, at.point.y - limit - width, at.fine);
                              Lay(c, colour, at.point.y - limit, at.fine);
                          };
                      }};

// band 0.5 0.04 #colour slope=0.1: around the body, at a height; the second number is its width
const PaintKind band{"band", [](const Node& line) -> Paint {
                         const float height = line.At<float>(0), half = line.At<float>(1) / 2,
                                     slope = line.Get("slope", 0.f);
                         const float from = line.Get("from", -99.f), to = line.Get("to", 99.f);
                         const Colour colour = ReadColour(line, 2);
                         return [=](const Spot& at, Colour& c) {
                             if (at.normal.y > 0.8f) return;
                             const float across = std::fabs(at.point.y - height - slope * at.point.z) - half;
                             Lay(c, colour, std::max({across, from - at.point.z, at.point.z - to}), at.fine);
                         };
                     }};

// stripe 0.25 0.2 #colour edge=#line: along the truck, over bonnet, roof and tail; metres off the middle, and width
const PaintKind stripe{"stripe", [](const Node& line) -> Paint {
                           const float off = line.At<float>(0), half = line.At<float>(1) / 2;
                           const Colour colour = ReadColour(line, 2), edge = ReadColour(line, "edge", colour);
                           const float gap = line.Find("edge") ? line.Get("gap", 0.02f) : 0,
                                       width = line.Get("width", 0.012f);
                           return [=](const Spot& at, Colour& c) {
                               if (OnSide(at)) return;
                               const float across = std::fabs(std::fabs(at.point.x) - off) - half;
                               Lay(c, colour, across, at.fine);
                               if (gap > 0) Lay(c, edge, std::fabs(across - gap) - width / 2, at.fine);
                           };
                       }};

// checks 0.12 #a #b from=-2 to=-1 low=0.1 high=0.5: a chessboard; the number is the size of its fields
const PaintKind checks{"checks", [](const Node& line) -> Paint {
                           const float size = line.At<float>(0);
                           const Colour one = ReadColour(line, 1), other = ReadColour(line, 2);
                           const float from = line.Get("from", -99.f), to = line.Get("to", 99.f),
                                       low = line.Get("low", -9.f), high = line.Get("high", 9.f);
                           return [=](const Spot& at, Colour& c) {
                               const Vec3 p = at.point;
                               const float inside = std::max({from - p.z, p.z - to, low - p.y, p.y - high});
                               const float v = (OnSide(at) ? p.y : p.x) / size,
                                           u = (std::fabs(at.normal.z) > 0.6f ? p.x : p.z) / size;
                               const bool odd = (int(std::floor(u)) + int(std::floor(v))) & 1;
                               Lay(c, odd ? one : other, inside, at.fine);
                           };
                       }};

// camouflage 0.8 #a #b #c: spots of these colours; the number is their size
const PaintKind camouflage{"camouflage", [](const Node& line) -> Paint {
                               const float size = line.At<float>(0);
                               std::vector<Colour> colours;
                               for (std::size_t i = 1; i < line.plain.size(); i++)
                                   colours.push_back(ReadColour(line, i, 0.3f));
                               return [=](const Spot& at, Colour& c) {
                                   for (std::size_t i = 0; i < colours.size(); i++) {
                                       const float high =
                                           Bumps(at.point * (1 / size) + Vec3::One() * (7.3f * float(i + 1)), 2);
                                       Lay(c, colours[i], (0.54f - high) * size, at.fine);
                                   }
                               };
                           }};

}  // namespace
}  // namespace game::make
