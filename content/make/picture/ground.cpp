// Grounds and surfaces. They repeat without a seam, and their alpha is their height.

#include <algorithm>

#include "content/make/noise.h"
#include "content/make/paint/paint.h"
#include "content/make/picture/canvas.h"

namespace game::make {
namespace {

void Lift(Colour& c, float by) { c = {c.r, c.g, c.b, Clamp01(c.a + by)}; }
Colour Lighter(Colour c, float by) { return {c.r * by, c.g * by, c.b * by, c.a}; }

// Stones, or plates of dried mud. Each is the area around one of many scattered points. The grid of points continues at the
// opposite edge, so that the picture repeats without a seam.
struct Cell {
    float border;  // distance to the next cell's border, in cells
    int number;
    Vec2 off;  // distance from the cell's middle
};
Cell FindCell(Vec2 at, int across, int seed) {
    const Vec2 q = at * float(across);
    const int x = int(std::floor(q.x)), y = int(std::floor(q.y));
    Vec2 first, second;
    float near = 99, next = 99;
    Cell cell{};
    for (int j = y - 1; j <= y + 1; j++)
        for (int i = x - 1; i <= x + 1; i++) {
            const int u = (i + across) % across, v = (j + across) % across;
            const Vec2 to = Vec2{float(i) + Dice(u, v, seed), float(j) + Dice(v, u, seed + 7)} - q;
            const float d = Dot(to, to);
            if (d < near) next = near, second = first, near = d, first = to, cell.number = u * 131 + v;
            else if (d < next) next = d, second = to;
        }
    cell.border = Dot((first + second) * 0.5f, Normalise(second - first));
    cell.off = first * -1.f;
    return cell;
}

void Noise(const Node& line, Canvas& canvas) {
    const Colour colour = ReadColour(line, 0);
    const int waves = line.Get("waves", 8), layers = line.Get("layers", 4), seed = line.Get("seed", line.line);
    const float share = line.Get("share", 0.5f), soft = line.Get("soft", 0.15f), lift = line.Get("lift", 0.f);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        const float cover = Step(0.5f - soft, 0.5f + soft, TiledBumps(at, waves, seed, layers) + (share - 0.5f) * 0.6f);
        c = Lerp(c, colour.WithAlpha(c.a), cover);
        Lift(c, lift * cover);
    });
}

void Grain(const Node& line, Canvas& canvas) {
    const float strength = line.At<float>(0);
    const int waves = line.Get("waves", 64), layers = line.Get("layers", 3), seed = line.Get("seed", line.line);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        const float high = TiledBumps(at, waves, seed, layers) - 0.5f;
        c = Lighter(c, 1 + 2 * strength * high);
        Lift(c, strength * high);
    });
}

void Pebbles(const Node& line, Canvas& canvas) {
    const Colour light = ReadColour(line, 0), dark = ReadColour(line, 1);
    const int across = line.Get("across", 24), seed = line.Get("seed", line.line);
    const float share = line.Get("share", 0.6f);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        const Cell cell = FindCell(at, across, seed);
        if (Dice(cell.number, seed, 3) > share) return;
        const float size = 0.08f + 0.2f * Dice(cell.number, seed, 4), inside = cell.border - size;
        c = Lighter(c, 1 - 0.45f * Step(-0.16f, 0, inside));  // a shadow around the stone
        if (inside < 0) return;
        const float round = Step(0, 0.16f, inside), lit = 0.78f + 0.5f * (cell.off.y - cell.off.x) * (1 - 0.5f * round);
        const float height = Clamp01(c.a + 0.28f * round);
        c = Lighter(Lerp(dark, light, Dice(cell.number, seed, 5)), lit).WithAlpha(height);
    });
}

void Cracks(const Node& line, Canvas& canvas) {
    const Colour colour = ReadColour(line, 0);
    const int across = line.Get("across", 7), seed = line.Get("seed", line.line);
    const float width = line.Get("width", 0.01f) * float(across);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        const Vec2 bent = at + Vec2{TiledBumps(at, 12, seed, 2), TiledBumps(at, 12, seed + 5, 2)} * (0.3f / float(across));
        const float border = FindCell(bent, across, seed).border, open = Step(width * 1.6f, width * 0.6f, border);
        c = Lerp(c, colour.WithAlpha(0), open);
        c = Lighter(c, 1 - 0.18f * Step(width * 6, width, border));
    });
}

// Each blade is a short line that bends over; those that are drawn later stand higher.
void Blades(const Node& line, Canvas& canvas) {
    const Colour light = ReadColour(line, 0), dark = ReadColour(line, 1);
    const int count = line.Get("count", 9000), seed = line.Get("seed", line.line);
    const float length = line.Get("length", 0.05f) * float(canvas.width);
    for (int i = 0; i < count; i++) {
        const auto dice = [&](int k) { return Dice(i, k, seed); };
        Vec2 p{dice(0) * float(canvas.width), dice(1) * float(canvas.height)};
        const float way = 6.2832f * dice(2), bend = (dice(3) - 0.5f) * 0.12f, late = float(i) / float(count);
        const Colour colour = Lerp(dark, light, late * 0.7f + 0.3f * dice(4));
        const int steps = int(length * (0.5f + dice(5)));
        for (int k = 0; k < steps; k++) {
            const float a = way + bend * float(k), up = float(k) / float(steps);
            p += Vec2{std::cos(a), std::sin(a)};
            const auto around = [](float v, int size) { return (int(std::floor(v)) % size + size) % size; };
            Colour& c = canvas.At(around(p.x, canvas.width), around(p.y, canvas.height));
            c = Lerp(c, Lighter(colour, 0.75f + 0.4f * up).WithAlpha(0.3f + 0.7f * late * up), 0.85f);
        }
    }
}

// Where big tyres have rolled: their chevrons, pressed into the ground, in gentle bends from below to above.
void Treads(const Node& line, Canvas& canvas) {
    const int count = line.At<int>(0), seed = line.Get("seed", line.line);
    const float width = line.Get("width", 0.13f), depth = line.Get("depth", 0.3f);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        for (int i = 0; i < count; i++) {
            const auto dice = [&](int k) { return Dice(i, k, seed); };
            const float turn = 6.2832f * at.y,
                        middle = dice(0) + 0.05f * std::sin(turn + 6 * dice(1)) + 0.02f * std::sin(2 * turn + 6 * dice(2));
            float aside = at.x - middle;
            aside -= std::round(aside);
            const float u = std::fabs(aside) / (width / 2);
            if (u > 1.15f) continue;
            const float pitch = 26, along = at.y * pitch + (dice(3) < 0.5f ? 0.9f : -0.9f) * u + (aside > 0 ? 0.5f : 0);
            const float bar = Step(0.2f, 0.3f, std::fabs(along - std::floor(along) - 0.5f)),
                        worn = Step(0.3f, 0.6f, TiledBumps(at, 9, seed + i, 3));
            const float pressed = Step(1.1f, 0.95f, u) * worn * (0.35f + 0.65f * bar);
            c = Lighter(c, 1 - depth * pressed);
            Lift(c, -0.5f * depth * pressed);
        }
    });
}

void Planks(const Node& line, Canvas& canvas) {
    const int count = line.At<int>(0);
    const Colour gap = ReadColour(line, 1);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        const float board = at.x * float(count);
        const int number = int(board);
        const float fibre = TiledBumps({at.x * 9 + 0.37f * float(number), at.y * 0.6f}, 16, number, 4);
        c = Lighter(c, 0.72f + 0.2f * Dice(number, 3) + 0.4f * fibre);
        const float border = std::min(board - float(number), float(number + 1) - board);
        c = Lerp(c, gap.WithAlpha(0), Step(0.03f, 0.012f, border));
    });
}

// With shift=0, the bricks are stacked like tiles, without an offset.
void Bricks(const Node& line, Canvas& canvas) {
    const int across = line.At<int>(0), rows = line.Get("rows", 2 * across), seed = line.Get("seed", line.line);
    const Colour joint = ReadColour(line, 1);
    const float shift = line.Get("shift", 0.5f), width = line.Get("width", 0.035f);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        const float y = at.y * float(rows), x = at.x * float(across) + (int(y) & 1 ? shift : 0);
        const int row = int(y), brick = int(x) % across;
        const Vec2 p{x - std::floor(x), y - float(row)};
        const float tall = float(across) / float(rows);  // height of a brick, if its width is 1
        const float border = std::min({p.x, 1 - p.x, p.y * tall, (1 - p.y) * tall});
        c = Lighter(c, 0.78f + 0.4f * Dice(brick, row, seed) + 0.1f * (p.y - 0.5f));
        const float open = Step(width * 1.3f, width * 0.8f, border);
        c = Lerp(c, joint.WithAlpha(c.a), open);
        Lift(c, -0.4f * open);
    });
}

// motif dots #colour across=6: also stripes, checks or spots
void Motif(const Node& line, Canvas& canvas) {
    const std::string what = line.At<std::string>(0);
    const Colour colour = ReadColour(line, 1);
    const int across = line.Get("across", 6), seed = line.Get("seed", line.line);
    const float fine = float(across) / float(canvas.width);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        Vec2 p = at * float(across);
        if (what == "dots" && int(p.y) & 1) p.x += 0.5f;
        const Vec2 off{p.x - std::floor(p.x) - 0.5f, p.y - std::floor(p.y) - 0.5f};
        const float d = what == "dots"     ? Length(off) - 0.28f
                        : what == "checks" ? std::min(std::fabs(off.x), std::fabs(off.y)) * (off.x * off.y > 0 ? 1.f : -1.f)
                        : what == "spots"  ? 0.58f - TiledBumps(at, 2 * across, seed, 2)
                                           : std::fabs(off.x) - 0.25f;
        c = Lerp(c, colour.WithAlpha(c.a), Clamp01(0.5f - d / fine));
    });
}

void Studs(const Node& line, Canvas& canvas) {
    const int across = line.At<int>(0);
    const float lift = line.At<float>(1);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        const Vec2 q = at * float(across);
        const int x = int(q.x), y = int(q.y);
        Vec2 p = q - Vec2{float(x) + 0.5f, float(y) + 0.5f};
        if ((x + y) & 1) p = {p.y, -p.x};
        const float u = (p.x + p.y) * 0.7071f, v = (p.y - p.x) * 0.7071f, d = Length(Vec2{u / 0.42f, v / 0.13f});
        const float stud = Step(1.1f, 0.75f, d);
        c = Lighter(c, 1 + lift * stud * (0.6f + 1.6f * v) - lift * 0.6f * Step(1.5f, 1.05f, d) * (1 - stud));
        Lift(c, lift * stud);
    });
}

// What a tyre leaves, to be laid in a strip: in red the print of its lugs, in green rubber that was worn off.
void Print(const Node& line, Canvas& canvas) {
    const int lugs = line.At<int>(0), seed = line.Get("seed", line.line);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        const float aside = std::fabs(at.x - 0.5f) * 2, rim = Step(1, 0.86f, aside + 0.1f * TiledBumps(at, 12, seed, 2));
        const float streaks = TiledBumps({at.x, 0.1f * std::sin(6.2832f * at.y)}, 24, seed + 1, 3),
                    spots = TiledBumps(at, 10, seed + 2, 3);
        float lug = 0;
        if (lugs > 0) {
            const float along = at.y * float(lugs) + 0.9f * aside + (at.x > 0.5f ? 0.5f : 0);
            lug = Step(0.2f, 0.3f, std::fabs(along - std::floor(along) - 0.5f)) * Step(0.02f, 0.08f, aside);
        }
        const float print = rim * (0.3f + 0.7f * lug) * (0.6f + 0.6f * spots);
        const float rubber = rim * (0.35f + 0.9f * streaks) * (0.7f + 0.5f * spots);
        c = {Clamp01(print), Clamp01(rubber), 0, 1};
    });
}

// A cloud, thick in the middle and ragged at its border. Its alpha is opacity.
void Puff(const Node& line, Canvas& canvas) {
    const Colour colour = ReadColour(line, 0);
    const int waves = line.Get("waves", 5), seed = line.Get("seed", line.line);
    canvas.ForAll([&](Vec2 at, Colour& c) {
        const float bumps = TiledBumps(at, waves, seed, 4), out = 2 * Length(at - Vec2{0.5f, 0.5f});
        const float thick = Step(1, 0.15f, out + 0.7f * (bumps - 0.4f)) * Step(1, 0.8f, out);
        c = Lighter(colour, 0.8f + 0.35f * TiledBumps(at, waves + 2, seed + 1, 3)).WithAlpha(thick * colour.a);
    });
}

}  // namespace

bool LayGround(const Node& line, Canvas& canvas) {
    if (line.word == "noise") Noise(line, canvas);
    else if (line.word == "grain") Grain(line, canvas);
    else if (line.word == "pebbles") Pebbles(line, canvas);
    else if (line.word == "cracks") Cracks(line, canvas);
    else if (line.word == "blades") Blades(line, canvas);
    else if (line.word == "treads") Treads(line, canvas);
    else if (line.word == "planks") Planks(line, canvas);
    else if (line.word == "bricks") Bricks(line, canvas);
    else if (line.word == "motif") Motif(line, canvas);
    else if (line.word == "studs") Studs(line, canvas);
    else if (line.word == "print") Print(line, canvas);
    else if (line.word == "puff") Puff(line, canvas);
    else return false;
    return true;
}

}  // namespace game::make
