// Kinds of paint that only the painter uses, in addition to those of truck recipes. A flat picture is painted like a truck's
// side.

#include <algorithm>
#include <memory>
#include <vector>

#include "content/make/lettering.h"
#include "content/make/noise.h"
#include "content/make/paint/paint.h"
#include "engine/assets/files.h"
#include "engine/render/image.h"
#include "server/painter/emblems.h"
#include "server/painter/face.h"
#include "server/painter/prompt.h"

namespace game::painter {
namespace {

using namespace make;

constexpr Colour kBlack{0.03f, 0.03f, 0.035f, 0.85f};

Colour Of(const Colour& inner, const Colour& outer, float share) { return Lerp(outer, inner, Clamp01(share)); }

// Coordinates on the body as if its sides were unfolded, so that patterns continue over its edges.
Vec2 Unrolled(const Spot& at) { return {at.point.z, at.point.y - 0.9f * std::fabs(at.point.x)}; }

// emblem wolf 0.2,0.5 0.8 #top #bottom edge=#line rim=0.03 glow=#colour on=top: a silhouette with its middle and its height,
// see face.h. On both sides it looks forward.
const PaintKind emblem{
    "emblem", [](const Node& line) -> Paint {
        const Emblem& shape = Emblem::Of(line.At<std::string>(0));
        const Vec2 middle = line.At<Vec2>(1);
        const float height = line.At<float>(2), rim = line.Get("rim", 0.03f) * height;
        const Colour top = ReadColour(line, 3), bottom = line.plain.size() > 4 ? ReadColour(line, 4) : top;
        const Colour edge = ReadColour(line, "edge", kBlack), glow = ReadColour(line, "glow", edge);
        const float halo = line.Find("glow") ? 0.16f * height : 0;
        const Face face = FaceNamed(line.Get("on", std::string()));
        return [=, &shape](const Spot& at, Colour& c) {
            if (at.part == Solid::Use::Hollow || !Shows(face, at.normal)) return;
            const Vec2 p =
                (face == Face::Sides ? PlaceOn(face, at.point) - middle : ReadingOn(face, at.point, middle)) / height;
            if (std::max(std::fabs(p.x), std::fabs(p.y)) > 0.75f) return;
            const float d = shape.Distance(p) * height;
            if (halo > 0) c = Lerp(c, glow.WithAlpha(c.a), 0.8f * Step(halo + rim, rim, d));
            Lay(c, edge, d - rim, at.fine);
            // A light edge on one side makes it look raised.
            const float light = Step(-0.01f, -0.05f, shape.Distance(p + Vec2{-0.012f, 0.016f}));
            Lay(c, Shaded(Lerp(bottom, top, p.y + 0.5f), 0.82f + 0.18f * light), d, at.fine);
        };
    }};

// Some bonnets are higher than the fenders beside them, and the fenders have a top of their own.
bool IsAboveFender(const Spot& at) {  // the side of such a bonnet
    const auto isFartherOut = [&](float down) {
        return at.shape.Skin({std::fabs(at.point.x) + 0.15f, at.point.y - down, at.point.z}) < 0;
    };
    return isFartherOut(0.1f) || isFartherOut(0.3f) || isFartherOut(0.5f);
}
bool IsBelowBonnet(const Spot& at) { return at.shape.Skin({0, at.point.y + 0.2f, at.point.z}) < 0; }

// The mesh is uneven along its edges, which shows where two colours meet. So normals there are smoothed.
Vec3 SmoothNormal(const Spot& at) {
    const Vec3 n = at.normal;
    const bool isOnEdge = std::max({std::fabs(n.x), std::fabs(n.y), std::fabs(n.z)}) < 0.97f;
    return isOnEdge ? at.shape.Normal(at.point) : n;
}

// part bonnet #colour back=-0.9 front=0.9 high=0.92: one part of the truck in this colour: bonnet, roof, doors, sides,
// sills, fenders, front or tail. The numbers are the ends and the height of the doors
const PaintKind part{
    "part", [](const Node& line) -> Paint {
        const std::string what = line.At<std::string>(0);
        const Colour colour = ReadColour(line, 1);
        const float back = line.Get("back", -0.9f), front = line.Get("front", 0.9f), high = line.Get("high", 0.92f);
        constexpr float kRoof = 1.2f;   // all bonnets are lower than this
        constexpr float kFlat = 0.75f;  // the least y of a bonnet's normal. Windscreens are steeper
        constexpr float kSills = 0.32f, kBelt = 1.05f;
        return [=](const Spot& at, Colour& c) {
            if (at.part == Solid::Use::Hollow) return;
            const Vec3 p = at.point, normal = SmoothNormal(at);
            const Face face = FaceOf(normal);
            const bool isAside = face == Face::Sides;
            const auto isBonnet = [&] { return isAside ? IsAboveFender(at) : face == Face::Top && !IsBelowBonnet(at); };
            const bool isBeforeCab = p.z > front && (isAside || face == Face::Top);
            bool isOn = false;
            if (what == "roof") isOn = normal.y > kFlat && p.y > kRoof;
            else if (what == "doors") isOn = isAside && p.z > back && p.z < front && p.y < high;
            else if (what == "sides") isOn = isAside && p.y < high;
            else if (what == "sills") isOn = p.y < kSills;
            else if (what == "front") isOn = face == Face::Front && p.y < kBelt;
            else if (what == "tail") isOn = face == Face::Tail && p.y < high;
            // Without a bonnet, the truck's face counts as one, and the area above the wheels as fenders.
            else if (front == Wish::Doors::kNoBonnet)
                isOn = what == "bonnet" ? face == Face::Front && p.y < kBelt : isAside && p.z > back && p.y < kSills;
            else if (what == "bonnet") isOn = isBeforeCab && p.y < kRoof && isBonnet();
            else isOn = isBeforeCab && p.y < high && !isBonnet();  // fenders
            if (isOn) c = colour;
        };
    }};

// title 1.75,0 0.4 "NAME" #top #bottom edge=#line rim=0.08 on=front: letters on the bonnet or the roof, or as `on` says
const PaintKind title{"title", [](const Node& line) -> Paint {
                          const Vec2 middle = line.At<Vec2>(0);
                          const float height = line.At<float>(1), rim = line.Get("rim", 0.05f) * height;
                          const Lettering letters(line.At<std::string>(2));
                          const Colour top = ReadColour(line, 3), bottom = ReadColour(line, 4),
                                       edge = ReadColour(line, "edge", kBlack);
                          const Face face = FaceNamed(line.Get("on", std::string("top")));
                          return [=](const Spot& at, Colour& c) {
                              if (at.part == Solid::Use::Hollow || !Shows(face, at.normal)) return;
                              const Vec2 p = ReadingOn(face, at.point, middle) / height + Vec2{letters.Width() / 2, 0.5f};
                              if (p.x < -0.2f || p.x > letters.Width() + 0.2f || p.y < -0.3f || p.y > 1.3f) return;
                              const float d = letters.Distance(p) * height;
                              Lay(c, edge, d - rim, at.fine);
                              Lay(c, Lerp(bottom, top, Clamp01(p.y)), d, at.fine);
                          };
                      }};

// scatter star 0.4 #colour share=0.8 seed=1: small silhouettes all over the truck, each turned differently. The number is
// their distance
const PaintKind scatter{
    "scatter", [](const Node& line) -> Paint {
        const Emblem& shape = Emblem::Of(line.At<std::string>(0));
        const float apart = line.At<float>(1), share = line.Get("share", 0.75f), size = line.Get("size", 0.62f);
        std::vector<Colour> colours;
        for (std::size_t i = 2; i < line.plain.size(); i++) colours.push_back(ReadColour(line, i));
        const int seed = line.Get("seed", 1);
        return [=, &shape](const Spot& at, Colour& c) {
            const Vec2 q = Unrolled(at) / apart;
            const int i = int(std::floor(q.x)), j = int(std::floor(q.y));
            if (Dice(i, j, seed) > share) return;
            const float turn = (Dice(i, j, seed + 1) - 0.5f) * 1.1f, large = size * (0.7f + 0.5f * Dice(i, j, seed + 2));
            const Vec2 off{0.24f * (Dice(i, j, seed + 3) - 0.5f), 0.24f * (Dice(i, j, seed + 4) - 0.5f)};
            const Vec2 p = (q - Vec2{float(i) + 0.5f, float(j) + 0.5f} - off) / large;
            const Vec2 r{p.x * std::cos(turn) - p.y * std::sin(turn), p.x * std::sin(turn) + p.y * std::cos(turn)};
            if (std::max(std::fabs(r.x), std::fabs(r.y)) > 0.6f) return;
            const float d = shape.Distance(r) * large * apart;
            const Colour& colour = colours[std::size_t(Dice(i, j, seed + 5) * float(colours.size()))];
            Lay(c, Shaded(c, 0.35f), d - 0.012f, at.fine);
            Lay(c, colour, d, at.fine);
        };
    }};

// bolts #colour #glow count=3 seed=1: lightning along the sides. Each bolt has branches, and is thickest in its middle
const PaintKind bolts{
    "bolts", [](const Node& line) -> Paint {
        const Colour core = ReadColour(line, 0), glow = ReadColour(line, 1);
        const int count = line.Get("count", 3), seed = line.Get("seed", 1);
        struct Stretch {
            Vec2 from, to;
            float wide, narrow;
        };
        std::vector<Stretch> stretches;
        for (int bolt = 0; bolt < count; bolt++) {
            const auto dice = [&](int k) { return Dice(k, bolt, seed); };
            constexpr int kCorners = 13;
            Vec2 at{2.7f - 0.5f * dice(90), -0.65f + 1.25f * (float(bolt) + 0.5f * dice(91)) / float(count)};
            for (int k = 0; k < kCorners; k++) {
                const bool back = k % 3 == 2;  // each bolt goes two steps backwards along the truck, then one forwards
                const Vec2 next = at + (back ? Vec2{0.1f + 0.12f * dice(k), -0.16f - 0.12f * dice(k + 20)}
                                             : Vec2{-0.34f - 0.32f * dice(k), 0.03f + 0.16f * dice(k + 20)});
                const auto width = [](int i) { return 0.042f * std::sin(3.14159f * (float(i) + 0.2f) / (kCorners + 0.4f)); };
                stretches.push_back({at, next, width(k), width(k + 1)});
                if (dice(k + 40) < 0.45f)
                    stretches.push_back({next,
                                         next + Vec2{-0.2f - 0.3f * dice(k + 50), dice(k + 60) < 0.5f ? 0.22f : -0.22f},
                                         0.6f * width(k + 1), 0});
                at = next;
            }
        }
        return [=](const Spot& at, Colour& c) {
            const Vec2 p = Unrolled(at);
            float nearest = 9;
            for (const Stretch& s : stretches) {
                const Vec2 edge = s.to - s.from, to = p - s.from;
                const float t = Clamp01(Dot(to, edge) / Dot(edge, edge));
                nearest = std::min(nearest, Length(to - edge * t) - engine::Lerp(s.wide, s.narrow, t));
            }
            c = Lerp(c, glow.WithAlpha(c.a), 0.8f * Step(0.1f, 0, nearest));
            Lay(c, core, nearest, at.fine);
        };
    }};

// drips 0.75 #colour edge=#line length=0.5 seed=1: paint that runs down from this height
const PaintKind drips{
    "drips", [](const Node& line) -> Paint {
        const float height = line.At<float>(0), length = line.Get("length", 0.5f);
        const Colour colour = ReadColour(line, 1), edge = ReadColour(line, "edge", Shaded(colour, 0.45f));
        const int seed = line.Get("seed", 1);
        return [=](const Spot& at, Colour& c) {
            const float along = std::fabs(at.normal.z) > 0.7f ? at.point.x : at.point.z, wide = 0.17f;
            float d = height + 0.035f * std::sin(along * 7) - at.point.y;
            const int i = int(std::floor(along / wide));
            for (int k = i - 1; k <= i + 1; k++) {
                const float reach = length * Dice(k, seed, 7) * Dice(k, seed, 8) + 0.03f,
                            radius = wide * (0.2f + 0.18f * Dice(k, seed, 9));
                const Vec2 p{along - (float(k) + 0.3f + 0.4f * Dice(k, seed, 10)) * wide, at.point.y - height};
                const float beside = std::fabs(p.x), below = std::max(-reach - p.y, 0.f);
                const float run = Length(Vec2{beside, below}) - radius * (0.75f + 0.4f * Clamp01(-p.y / reach));
                const float soft = std::max(0.f, 0.07f - std::fabs(d - run)) / 0.07f;
                d = std::min(d, run) - soft * soft * 0.018f;
            }
            Lay(c, edge, d - 0.014f, at.fine);
            Lay(c, Of({1, 1, 1, colour.a}, colour, 0.35f * Step(-0.012f, -0.024f, d) * Step(-0.04f, -0.028f, d)), d,
                at.fine);
        };
    }};

// splats 0.7 #a #b #c seed=1: thrown paint; the number is the size of the largest
const PaintKind splats{
    "splats", [](const Node& line) -> Paint {
        const float size = line.At<float>(0);
        std::vector<Colour> colours;
        for (std::size_t i = 1; i < line.plain.size(); i++) colours.push_back(ReadColour(line, i));
        const int seed = line.Get("seed", 1);
        return [=](const Spot& at, Colour& c) {
            const Vec2 place = Unrolled(at);
            for (int layer = 0; layer < 3; layer++) {
                const float cell = size / (1 + float(layer) * 1.3f);
                const Vec2 q = place / cell;
                for (int j = int(std::floor(q.y)) - 1; j <= int(std::floor(q.y)) + 1; j++)
                    for (int i = int(std::floor(q.x)) - 1; i <= int(std::floor(q.x)) + 1; i++) {
                        const int key = seed + layer * 17;
                        if (Dice(i, j, key) > 0.55f) continue;
                        const Vec2 p = q - Vec2{float(i) + Dice(i, j, key + 1), float(j) + Dice(i, j, key + 2)};
                        const float angle = std::atan2(p.y, p.x), out = Length(p);
                        const float size = 0.13f + 0.17f * Dice(i, j, key + 3);
                        if (out > 2.2f * size) continue;
                        const Colour& colour = colours[std::size_t(Dice(i, j, key + 4) * float(colours.size()))];
                        const float around = Bumps(Vec3{2 * std::cos(angle), 2 * std::sin(angle), float(i * 7 + j * 13)}, 2);
                        // A round blot with thin arms. Each arm ends in a drop
                        const int arms = 9 + int(6 * Dice(i, j, key + 5));
                        const float turn = (angle / 6.2832f + 0.5f) * float(arms);
                        const int arm = int(turn) % arms;
                        // The angle from the arm's middle line.
                        const float off = (turn - std::floor(turn) - 0.5f) / float(arms) * 6.2832f;
                        const float far = size * (0.95f + 0.75f * Dice(arm, i * 31 + j, key + 6));
                        const float aside = std::fabs(out * std::sin(off)), along = out * std::cos(off);
                        const float thick = size * (0.05f + 0.1f * std::max(0.f, 1 - along / far));
                        const float ray = std::max(aside - thick, along - far * 0.9f);
                        const float drop = Length(Vec2{along - far * 1.12f, aside}) - size * 0.1f;
                        const float blob = out - size * (0.62f + 0.3f * around);
                        Lay(c, colour, std::min({blob, ray, drop}) * cell, at.fine);
                    }
            }
        };
    }};

// pelt 0.3 #colour wild=1 seed=1: stripes like those of a tiger or a zebra. The number is their distance
const PaintKind pelt{
    "pelt", [](const Node& line) -> Paint {
        const float apart = line.At<float>(0), wild = line.Get("wild", 1.f);
        const Colour colour = ReadColour(line, 1);
        const float seed = float(line.Get("seed", 1)) * 5;
        return [=](const Spot& at, Colour& c) {
            const Vec2 p = Unrolled(at);
            const float bent = p.x + 0.35f * p.y + wild * 0.5f * (Bumps(p * 1.9f, seed, 2) - 0.5f);
            const float t = bent / apart, stripe = std::fabs(t - std::floor(t) - 0.5f) * 2;  // 0 in the stripe's middle
            const float tip = Step(0.15f, 0.75f, Bumps(Vec2{std::floor(t) * 3.7f, p.y * 1.7f}, seed + 2, 2));
            Lay(c, colour, (stripe - 0.62f * tip) * apart / 2, std::max(at.fine, 0.008f));
        };
    }};

// dots 0.3 #colour: dots in rows. The number is their distance
const PaintKind dots{"dots", [](const Node& line) -> Paint {
                         const float apart = line.At<float>(0);
                         const Colour colour = ReadColour(line, 1);
                         return [=](const Spot& at, Colour& c) {
                             Vec2 p = Unrolled(at) / apart;
                             if (int(std::floor(p.y)) & 1) p.x += 0.5f;
                             const Vec2 off{p.x - std::floor(p.x) - 0.5f, p.y - std::floor(p.y) - 0.5f};
                             Lay(c, colour, (Length(off) - 0.27f) * apart, at.fine);
                         };
                     }};

// comb 0.14 #colour from=-3 to=1: honeycomb that fades towards `to`
const PaintKind comb{
    "comb", [](const Node& line) -> Paint {
        const float size = line.At<float>(0), from = line.Get("from", -3.f), to = line.Get("to", 2.f);
        const Colour colour = ReadColour(line, 1);
        return [=](const Spot& at, Colour& c) {
            const Vec2 p = Unrolled(at) / size;
            constexpr Vec2 kStep{1, 1.7320508f};
            const auto cell = [&](Vec2 q) {
                return Vec2{q.x - kStep.x * std::round(q.x / kStep.x), q.y - kStep.y * std::round(q.y / kStep.y)};
            };
            const Vec2 a = cell(p), b = cell(p + kStep * 0.5f), q = Dot(a, a) < Dot(b, b) ? a : b;
            const float in = 0.5f - std::max(std::fabs(q.x), std::fabs(q.x) * 0.5f + std::fabs(q.y) * 0.8660254f);
            const float share = Step(to, from, at.point.z + 0.8f * (Bumps(p * 0.25f, 3) - 0.5f));
            Lay(c, colour, (in - 0.03f - 0.09f * share) * size, at.fine, share);
        };
    }};

// rays 0.4,0.3 #colour count=16: rays of light from this point
const PaintKind rays{"rays", [](const Node& line) -> Paint {
                         const Vec2 middle = line.At<Vec2>(0);
                         const Colour colour = ReadColour(line, 1);
                         const float count = float(line.Get("count", 16)) / 6.2831853f;
                         return [=](const Spot& at, Colour& c) {
                             const Vec2 p = Unrolled(at) - middle;
                             const float out = Length(p), t = std::atan2(p.y, p.x) * count;
                             const float off = std::fabs(t - std::floor(t) - 0.5f) - 0.25f;
                             Lay(c, colour, off * out / count, std::max(at.fine, 0.004f));
                         };
                     }};

// nebula #a #b #c seed=1: clouds of gas with stars
const PaintKind nebula{"nebula", [](const Node& line) -> Paint {
                           std::vector<Colour> colours;
                           for (std::size_t i = 0; i < line.plain.size(); i++) colours.push_back(ReadColour(line, i, 0.9f));
                           const float seed = float(line.Get("seed", 1)) * 3;
                           return [=](const Spot& at, Colour& c) {
                               const Vec2 p = Unrolled(at);
                               const Vec2 bent = p + Vec2{Bumps(p * 1.3f, seed, 3), Bumps(p * 1.3f, seed + 9, 3)} * 1.2f;
                               for (std::size_t i = 0; i < colours.size(); i++) {
                                   const float cloud = Bumps(bent * (0.9f + 0.25f * float(i)), seed + 5 * float(i + 1), 5);
                                   c = Lerp(c, colours[i], 0.9f * Step(0.46f, 0.74f, cloud));
                               }
                               for (const float cell : {0.05f, 0.13f}) {
                                   const Vec2 q = p / cell;
                                   const int i = int(std::floor(q.x)), j = int(std::floor(q.y)), key = int(cell * 100);
                                   if (Dice(i, j, key) > 0.3f) continue;
                                   const Vec2 off = q - Vec2{float(i) + 0.2f + 0.6f * Dice(i, j, key + 1),
                                                             float(j) + 0.2f + 0.6f * Dice(i, j, key + 2)};
                                   Lay(c, {1, 1, 0.95f, 0.9f}, (Length(off) - 0.1f * Dice(i, j, key + 3)) * cell, at.fine);
                               }
                           };
                       }};

// swell 0.35 #a #b foam=#colour: waves one behind the other, from this height downwards
const PaintKind swell{"swell", [](const Node& line) -> Paint {
                          const float height = line.At<float>(0);
                          const Colour near = ReadColour(line, 1), far = ReadColour(line, 2),
                                       foam = ReadColour(line, "foam", {0.95f, 0.98f, 1, 0.9f});
                          return [=](const Spot& at, Colour& c) {
                              constexpr int kRows = 4;
                              for (int row = 0; row < kRows; row++) {
                                  const float t = at.point.z * (1.1f + 0.2f * float(row)) + 1.7f * float(row);
                                  const float phase = t - std::floor(t),
                                              crest = std::pow(1 - std::fabs(2 * phase - 1.25f) / 1.25f, 2.f);
                                  const float d = at.point.y - (height - 0.17f * float(row) + 0.2f * crest);
                                  Lay(c, foam, d - 0.022f, at.fine);
                                  Lay(c, Lerp(far, near, float(row) / (kRows - 1)), d, at.fine);
                              }
                          };
                      }};

// fade #colour from=1.5 to=-1.5: changes into this colour along the truck, in fine drops
const PaintKind fade{"fade", [](const Node& line) -> Paint {
                         const Colour colour = ReadColour(line, 0);
                         const float from = line.Get("from", 1.5f), to = line.Get("to", -1.5f);
                         return [=](const Spot& at, Colour& c) {
                             const float t = (at.point.z - from) / (to - from), grain = Bumps(at.point * 60, 2) - 0.5f;
                             c = Lerp(c, colour, Step(0, 1, t + 0.25f * grain));
                         };
                     }};

// blades #a #b seed=1: long pointed shapes that sweep backwards, as on racing trucks
const PaintKind blades{"blades", [](const Node& line) -> Paint {
                           std::vector<Colour> colours;
                           for (std::size_t i = 0; i < line.plain.size(); i++) colours.push_back(ReadColour(line, i));
                           const int seed = line.Get("seed", 1), count = line.Get("count", 7);
                           return [=](const Spot& at, Colour& c) {
                               const Vec2 p = Unrolled(at);
                               for (int i = 0; i < count; i++) {
                                   const auto dice = [&](int k) { return Dice(i, k, seed); };
                                   const float nose = 2.6f - 2.2f * dice(1), length = 1.6f + 2.2f * dice(2),
                                               middle = -0.8f + 1.5f * dice(3);
                                   const float back = (nose - p.x) / length;
                                   if (back < 0 || back > 1) continue;
                                   const float centre = middle + (dice(4) - 0.3f) * 0.9f * back * back;
                                   const float half = (0.05f + 0.13f * dice(5)) * std::sin(3.14159f * std::pow(back, 0.6f));
                                   const float d = std::fabs(p.y - centre) - half;
                                   Lay(c, Shaded(colours[std::size_t(i) % colours.size()], 0.3f), d - 0.012f, at.fine);
                                   Lay(c, colours[std::size_t(i) % colours.size()], d, at.fine);
                               }
                           };
                       }};

// plaid 0.5 #a #b: a tartan pattern. The number is the distance of its bands
const PaintKind plaid{"plaid", [](const Node& line) -> Paint {
                          const float apart = line.At<float>(0);
                          const Colour one = ReadColour(line, 1, 0.5f), other = ReadColour(line, 2, 0.5f);
                          return [=](const Spot& at, Colour& c) {
                              const Vec2 p = Unrolled(at) / apart;
                              for (const float t : {p.x, p.y}) {
                                  const float off = std::fabs(t - std::floor(t) - 0.5f);
                                  Lay(c, one, (off - 0.2f) * apart, at.fine, 0.5f);
                                  Lay(c, other, (std::fabs(off - 0.36f) - 0.025f) * apart, at.fine, 0.8f);
                              }
                          };
                      }};

std::shared_ptr<const engine::Image> ReadPicture(const Node& line) {
    const auto file = engine::Files::Read(line.At<std::string>(0));
    auto image = file ? engine::ReadImage(*file, {.side = 4096}) : std::nullopt;
    if (!image) throw engine::Error("A picture cannot be read.");
    return std::make_shared<engine::Image>(*std::move(image));
}
Colour Look(const engine::Image& image, Vec2 at) {
    const int x = std::clamp(int(at.x * float(image.width)), 0, image.width - 1),
              y = std::clamp(int(at.y * float(image.height)), 0, image.height - 1);
    const auto* c =
        reinterpret_cast<const uint8_t*>(&image.bytes[(std::size_t(y) * std::size_t(image.width) + std::size_t(x)) * 4]);
    return engine::Colour32(c[0], c[1], c[2], c[3]);
}

// kept FILE: the present paint, with the same layout. It has the shadows in creases already, so they are taken out before
// they are painted again
const PaintKind kept{"kept", [](const Node& line) -> Paint {
                         return [image = ReadPicture(line)](const Spot& at, Colour& c) {
                             c = Shaded(Look(*image, at.texel), 1 / (0.5f + 0.5f * at.openness));
                         };
                     }};

// The mean colour of a square, `half` pixels to each side of its middle.
Colour Look(const engine::Image& image, Vec2 at, float half) {
    const Vec2 size{float(image.width), float(image.height)}, middle = at * size;
    const int steps = std::clamp(int(std::ceil(2 * half)), 1, 16);
    Colour sum{0, 0, 0, 0};
    for (int i = 0; i < steps * steps; i++) {
        const Vec2 off =
            Vec2{float(i % steps) + 0.5f, float(i / steps) + 0.5f} * (2 * half / float(steps)) - Vec2{half, half};
        const Vec2 pixel = middle + off;
        if (pixel.x < 0 || pixel.y < 0 || pixel.x >= size.x || pixel.y >= size.y) continue;
        const Colour c = Look(image, {pixel.x / size.x, pixel.y / size.y});
        // Weighted by opacity, since transparent pixels have no colour.
        sum = {sum.r + c.r * c.a, sum.g + c.g * c.a, sum.b + c.b * c.a, sum.a + c.a};
    }
    if (sum.a <= 0) return {0, 0, 0, 0};
    return {sum.r / sum.a, sum.g / sum.a, sum.b / sum.a, sum.a / float(steps * steps)};
}

// decal FILE 0.2,0.5 0.8 on=top: a picture with its middle and its height, see face.h. Its transparent parts stay
// transparent
const PaintKind decal{"decal", [](const Node& line) -> Paint {
                          const auto image = ReadPicture(line);
                          const Vec2 middle = line.At<Vec2>(1);
                          const float height = line.At<float>(2);
                          const float width = height * float(image->width) / float(image->height);
                          const Face face = FaceNamed(line.Get("on", std::string()));
                          return [=](const Spot& at, Colour& c) {
                              if (at.part == Solid::Use::Hollow || !Shows(face, at.normal)) return;
                              const Vec2 p = ReadingOn(face, at.point, middle);
                              if (std::fabs(p.x) > width / 2 + at.fine || std::fabs(p.y) > height / 2 + at.fine) return;
                              const Colour ink = Look(*image, {0.5f + p.x / width, 0.5f + p.y / height},
                                                      at.fine / 2 / height * float(image->height));
                              c = Lerp(c, ink.WithAlpha(0.85f), ink.a);
                          };
                      }};

}  // namespace
}  // namespace game::painter
