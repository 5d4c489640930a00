// Paint kinds for bodies that look like animals.

#include "content/make/noise.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

// scales 0.1 #edge: rows of them, darker at their lower ends
const PaintKind scales{"scales", [](const Node& line) -> Paint {
                           const float size = line.At<float>(0);
                           const Colour edge = ReadColour(line, 1, 0.6f);
                           return [=](const Spot& at, Colour& c) {
                               float u = at.point.z / size;
                               const float v = (at.point.y - 0.9f * std::fabs(at.point.x)) / size, row = std::floor(v);
                               if (int(row) & 1) u += 0.5f;
                               const float x = u - std::floor(u) - 0.5f, y = v - row;
                               c = Lerp(c, edge, 0.75f * Step(0.55f, 0.95f, std::sqrt(1.2f * x * x + y * y)));
                           };
                       }};

// spots 0.5 #colour share=0.4: the number is their size
const PaintKind spots{"spots", [](const Node& line) -> Paint {
                          const float size = line.At<float>(0), limit = 1 - line.Get("share", 0.4f);
                          const Colour colour = ReadColour(line, 1);
                          return [=](const Spot& at, Colour& c) {
                              const Vec3 p{std::fabs(at.point.x), at.point.y, at.point.z};
                              Lay(c, colour, (limit - Bumps(p * (1 / size) + Vec3{3, 0, 0}, 2)) * size,
                                  std::max(at.fine, 0.012f));
                          };
                      }};

// teeth 1.35 2.7 0.42 gape=0.17 width=0.12: a painted mouth from the corner to the nose, at a height; `smile` lifts the corner
const PaintKind teeth{
    "teeth", [](const Node& line) -> Paint {
        const float corner = line.At<float>(0), nose = line.At<float>(1), height = line.At<float>(2);
        const float gape = line.Get("gape", 0.17f), width = line.Get("width", 0.12f), smile = line.Get("smile", 0.1f);
        const Colour throat = ReadColour(line, "throat", Colour{0.45f, 0.03f, 0.04f, 0.8f});
        return [=](const Spot& at, Colour& c) {
            if (at.point.z < corner) return;
            const float t = Clamp01((at.point.z - corner) / (nose - corner));
            const float middle = height + smile * (1 - t) * (1 - t), open = gape * std::sqrt(t);
            const float off = std::fabs(at.point.y - middle), inside = off - open;
            Lay(c, {0.03f, 0.03f, 0.03f, 0.8f}, inside - 0.025f, at.fine);
            Lay(c, throat, inside, at.fine);
            // The distance along the body also grows towards its middle, so that the row of teeth goes on around the nose
            // without a jump.
            const float along = (at.point.z + 0.6f * std::fabs(at.point.x)) / width;
            const float point = std::fabs(along - std::floor(along) - 0.5f) * 2;  // 0 in the middle of a tooth
            Lay(c, {0.95f, 0.93f, 0.86f, 0.9f}, std::max(inside, (open * (0.08f + 0.95f * point) - off) * 0.5f), at.fine);
        };
    }};

// throat 0.15 0.72 #flesh from=1.1: the inside of an open mouth, between two heights
const PaintKind throat{"throat", [](const Node& line) -> Paint {
                           const float low = line.At<float>(0), high = line.At<float>(1), from = line.Get("from", 1.1f);
                           const Colour flesh = ReadColour(line, 2, 0.85f);
                           return [=](const Spot& at, Colour& c) {
                               // Above 0 for faces that look towards the middle of the mouth
                               const float inwards = at.normal.y * ((low + high) / 2 - at.point.y);
                               if (inwards < 0.02f || std::fabs(at.normal.y) < 0.35f) return;
                               const float ridge = 0.75f + 0.25f * std::sin(at.point.z * 60 + 6 * std::fabs(at.point.x));
                               Lay(c, Shaded(flesh, ridge),
                                   std::max({low - at.point.y, at.point.y - high, from - at.point.z}), 0.03f);
                           };
                       }};

// eye 1.95,0.86 0.1 #iris: at z,y, with a slit
const PaintKind eye{"eye", [](const Node& line) -> Paint {
                        const Vec2 place = line.At<Vec2>(0);
                        const float radius = line.At<float>(1), tilt = line.Get("tilt", -0.35f);
                        const Colour iris = ReadColour(line, 2, 1);
                        return [=](const Spot& at, Colour& c) {
                            if (std::fabs(at.normal.x) < 0.2f) return;
                            const Vec2 p{at.point.z - place.x, at.point.y - place.y};
                            const float d = Length(Vec2{p.x, p.y * 1.15f}) - radius;
                            // The slanting upper lid makes the eye look angry
                            const float lid = p.y + tilt * p.x - radius * 0.55f;
                            const Colour dark{0.02f, 0.02f, 0.02f, 0.9f};
                            Lay(c, dark, std::max(d - 0.03f, lid - 0.03f), at.fine);
                            const Colour glow = Lerp(iris, Colour{1, 1, 0.85f, 1}, Step(0, -radius, d) * 0.6f);
                            Lay(c, glow, std::max(d, lid), at.fine);
                            Lay(c, dark, std::max(Length(Vec2{p.x * 3.2f, p.y}) - radius * 0.9f, lid), at.fine);
                            Lay(c, {1, 1, 1, 1}, Length(p - Vec2{radius * 0.35f, radius * 0.2f}) - radius * 0.14f, at.fine);
                        };
                    }};

// bones 0.1 0.75 #colour from=-2.2 to=1.4: ribs between two heights
const PaintKind bones{"bones", [](const Node& line) -> Paint {
                          const float low = line.At<float>(0), high = line.At<float>(1), from = line.Get("from", -2.f),
                                      to = line.Get("to", 1.4f);
                          const Colour colour = ReadColour(line, 2, 0.7f);
                          return [=](const Spot& at, Colour& c) {
                              if (!OnSide(at)) return;
                              const float y = (at.point.y - low) / (high - low);
                              const float along = at.point.z / 0.24f + 0.6f * y * y;
                              const float thick = 0.062f * (1 - 0.5f * std::fabs(y - 0.5f)) + 0.02f * Step(0.85f, 1, y);
                              const float rib = std::fabs(along - std::floor(along) - 0.5f) * 0.24f - thick;
                              const float spine = std::fabs(at.point.y - high) - 0.05f - 0.012f * std::sin(at.point.z * 52);
                              const float d = std::max({std::min(std::max(rib, std::max(-y, y - 1) * 0.3f), spine),
                                                        from - at.point.z, at.point.z - to});
                              Lay(c, {0.05f, 0.04f, 0.04f, 0.6f}, d - 0.014f, at.fine);
                              Lay(c, Shaded(colour, 0.72f + 0.28f * Step(0, -0.045f, d)), d, at.fine);
                          };
                      }};

}  // namespace
}  // namespace game::make
