#include "content/make/props/courses.h"

#include <algorithm>
#include <array>

#include "content/make/noise.h"

namespace game::make {
namespace {

using engine::Lerp;
using engine::Mat4;
using engine::Quat;

constexpr Vec2 kUnpainted{-9, -9};
constexpr float kBuried = -0.06f;  // metres: edges end below the ground, or wheels would find a step

float Share(float from, float to, float at) { return (at - from) / (to - from); }

// Points in rows. Seen from its front the rows follow each other upwards, and each runs to the right.
class Sheet {
public:
    struct Point {
        Vec3 place;
        Vec2 uv;
        Vec3 normal = {};  // zero: worked out from the neighbours
    };
    std::vector<std::vector<Point>> rows;

    void Build(Builder& b) const {
        const Colour plain = b.colour;
        std::vector<uint32_t> before, now;
        for (std::size_t i = 0; i < rows.size(); i++, before = std::exchange(now, {}))
            for (std::size_t j = 0; j < rows[i].size(); j++) {
                const Point& p = rows[i][j];
                const bool painted = std::min(p.uv.x, p.uv.y) >= 0 && std::max(p.uv.x, p.uv.y) <= 1;
                b.colour = painted ? Colour{0.86f, 0.2f, 0.1f, 0.1f} : plain;  // a colour that only shows on portraits
                now.push_back(b.Corner(p.place, p.normal == Vec3{} ? NormalAt(i, j) : p.normal, p.uv));
                if (i > 0 && j > 0) b.Quad(before[j - 1], now[j - 1], now[j], before[j]);
            }
        b.colour = plain;
    }

private:
    Vec3 NormalAt(std::size_t i, std::size_t j) const {
        const std::vector<Point>& row = rows[i];
        const Vec3 along = rows[std::min(i + 1, rows.size() - 1)][j].place - rows[i - (i > 0)][j].place;
        const Vec3 across = row[std::min(j + 1, row.size() - 1)].place - row[j - (j > 0)].place;
        const Vec3 normal = Normalise(Cross(along, across));
        return normal == Vec3{} ? Vec3::Up() : normal;
    }
};

// ---- Mounds

// Points z,y, close enough for a wheel not to feel them.
std::vector<Vec2> TraceOutline(const Node& line) {
    constexpr float kStep = 0.6f;
    std::vector<Vec2> outline{{line.At<Vec3>(0).x, line.At<Vec3>(0).y}};
    for (std::size_t i = 1; i < line.plain.size(); i++) {
        const Vec2 from = outline.back();
        const Vec3 to = line.At<Vec3>(i);
        const int steps = std::clamp(int(Distance(from, {to.x, to.y}) / kStep), 2, 20);
        for (int step = 1; step <= steps; step++) {
            const float t = float(step) / float(steps);
            // A curve downwards is the same as a take-off, seen from the other side.
            const float rise = to.z == 0 ? Step(0, 1, t) : to.y > from.y ? std::pow(t, to.z) : 1 - std::pow(1 - t, to.z);
            outline.push_back({Lerp(from.x, to.x, t), Lerp(from.y, to.y, rise)});
        }
    }
    for (Vec2* end : {&outline.front(), &outline.back()})
        if (end->y == 0) end->y = kBuried;
    return outline;
}

std::vector<Sheet::Point> RowAcross(Vec2 at, float halfWidth, float bank, float along) {
    const float flank = std::max(at.y, 0.f) * bank + 0.7f;
    // Points from the foot of the flank to its top: metres beyond the top's edge, and height.
    const Vec2 side[] = {{flank + 0.5f, kBuried},
                         {flank * 0.8f, at.y * 0.12f},
                         {flank * 0.45f, at.y * 0.55f},
                         {0.3f, at.y * 0.93f},
                         {-0.15f, at.y},
                         {-0.6f, at.y}};
    std::vector<Sheet::Point> row;
    const auto add = [&](float sign, Vec2 p) {
        const float rough = std::clamp(p.x, 0.f, 1.4f) * (Bumps(Vec3{at.x * 0.45f, p.y * 0.8f, sign * 7}, 2) - 0.5f);
        const float x = sign * (halfWidth + p.x + rough);
        row.push_back({{x, std::min(p.y, at.y), at.x}, {Share(0.5f - halfWidth, halfWidth - 0.5f, x), along}});
    };
    for (const Vec2 p : side) add(-1, p);
    for (auto p = std::rbegin(side); p != std::rend(side); ++p) add(1, *p);
    return row;
}

std::vector<Sheet::Point> RowAround(Vec2 at, float along) {
    constexpr int kSides = 32;
    std::vector<Sheet::Point> row;
    for (int i = 0; i <= kSides; i++)
        row.push_back({Quat::AngleAxis(360.f * float(i) / kSides, Vec3::Up()) * Vec3{0, at.y, at.x}, {0.5f, along}});
    return row;
}

// ---- Ribbons

struct Station {
    Vec3 place;
    Quat turn;
    float along;  // metres along the line from the first point

    Vec3 At(Vec2 p) const { return place + turn * Vec3{p.x, p.y, 0}; }
};

std::vector<Station> TraceWay(const Node& ribbon) {
    std::vector<Station> way{{ribbon.Get("at", Vec3{}), Quat::Euler(ribbon.Get("turn", Vec3{})), 0}};
    for (const Node& leg : ribbon.children) {
        const Station from = way.back();
        const float amount = leg.At<float>(0), radius = std::copysign(leg.Get("radius", 10.f), amount);
        const bool straight = leg.word == "ahead", climbs = leg.word == "climb";
        if (!straight && !climbs && leg.word != "bend") leg.Fail("A way cannot \"" + leg.word + "\"");
        const float length = straight ? amount : amount * engine::kRadians * radius;
        const Vec3 axis = climbs ? -Vec3::Right() : Vec3::Up(), centre = (climbs ? Vec3::Up() : Vec3::Right()) * radius;
        const int steps = 1 + int(straight ? length / 2 : std::abs(amount) / (climbs ? 3.f : 5.f));
        for (int step = 1; step <= steps; step++) {
            const float t = float(step) / float(steps);
            const Quat turn = straight ? Quat{} : Quat::AngleAxis(amount * t, axis);
            const Vec3 reached = straight ? Vec3{0, 0, length * t} : centre - turn * centre;
            const Vec3 aside{leg.Get("shift", 0.f) * t, 0, 0};
            way.push_back({from.place + from.turn * (reached + aside), from.turn * turn, from.along + length * t});
        }
    }
    return way;
}

// The normal of the edge from point i to the next, at one of its ends. There it blends with the neighbouring edge, unless
// they meet in a sharp corner.
Vec2 SectionNormal(const Outline& section, std::size_t i, int towards) {
    const auto of = [&](std::size_t edge) {
        const Vec2 way = Normalise(section[(edge + 1) % section.size()] - section[edge % section.size()]);
        return Vec2{-way.y, way.x};
    };
    const Vec2 own = of(i), other = of(i + section.size() + std::size_t(towards));
    return Dot(own, other) > 0.85f ? Normalise(own + other) : own;
}

void BuildTrestles(const std::vector<Station>& way, const Outline& section, float every, Builder& b) {
    const auto [left, right] = std::ranges::minmax(section, {}, &Vec2::x);
    const auto tube = [&](Vec3 from, Vec3 to, float radius) { b.Tube(std::array{from, to}, radius, 4); };
    const auto foot = [](Vec3 top) { return Vec3{top.x, 0, top.z}; };
    const std::string material = b.Material();
    const Colour colour = std::exchange(b.colour, {0.9f, 0.62f, 0.05f, 0.6f});
    b.BeginPart("Props/Looks/painted");
    std::optional<std::array<Vec3, 2>> last;
    float next = 0;
    for (const Station& station : way) {
        const std::array tops{station.At(left + Vec2{0.2f, -0.45f}), station.At(right + Vec2{-0.2f, -0.45f})};
        if ((station.turn * Vec3::Up()).y < 0.05f) last.reset();  // overhead: a leg would stand in the way
        else if (station.along >= next || &station == &way.back()) {
            for (int side = 0; side < 2; side++) {
                if (tops[side].y < 0.3f) continue;
                tube(foot(tops[side]), tops[side], 0.17f);
                if (last) tube(foot((*last)[side]), tops[side], 0.08f);
                if (std::abs(left.y - right.y) < 1) tube(foot(tops[1 - side]), tops[side], 0.08f);
            }
            last = tops, next = station.along + every;
        }
    }
    b.colour = colour;
    b.BeginPart(material);
}

}  // namespace

void BuildMound(const Node& line, Builder& b) {
    const Vec2 paint = line.Get("paint", Vec2{900, 901});
    const float halfWidth = line.Get("width", 9.f) / 2, bank = line.Get("bank", 0.9f);
    const bool around = line.Get("around", false);
    Sheet sheet;
    for (const Vec2 at : TraceOutline(line)) {
        const float along = Share(paint.x, paint.y, at.x);
        sheet.rows.push_back(around ? RowAround(at, along) : RowAcross(at, halfWidth, bank, along));
    }
    sheet.Build(b);
}

void BuildRibbon(const Node& line, Builder& b) {
    Outline section;
    for (std::size_t i = 0; i < line.plain.size(); i++) section.push_back(line.At<Vec2>(i));
    if (section.size() < 3) line.Fail("It needs at least 3 points");
    const engine::Vec4 paint = line.Get("paint", engine::Vec4{900, 901, 0, 1});
    const std::vector<Station> way = TraceWay(line);

    for (std::size_t i = 0; i < section.size(); i++) {
        const Vec2 ends[] = {section[i], section[(i + 1) % section.size()]};
        const Vec2 normals[] = {SectionNormal(section, i, -1), SectionNormal(section, i, 1)};
        Sheet sheet;
        for (const Station& station : way) {
            std::vector<Sheet::Point>& row = sheet.rows.emplace_back();
            for (int end = 0; end < 2; end++) {
                const Vec2 uv{Share(paint.x, paint.y, ends[end].x), Share(paint.z, paint.w, station.along)};
                row.push_back({station.At(ends[end]), ends[1].x > ends[0].x ? uv : kUnpainted,
                               station.turn * Vec3{normals[end].x, normals[end].y, 0}});
            }
        }
        sheet.Build(b);
    }

    const Mat4 place = b.place;
    for (const Station& end : {way.front(), way.back()}) {
        b.place = place * Mat4::Pose(end.place, end.turn);
        b.Plate(section, 0.002f);
    }
    b.place = place;
    if (const float every = line.Get("legs", 0.f); every > 0) BuildTrestles(way, section, every, b);
}

void BuildBlades(const Node& line, Builder& b) {
    const Vec2 size = line.At<Vec2>(0);
    const Colour root{0.2f, 0.3f, 0.1f, 0}, green{0.45f, 0.62f, 0.2f, 0}, dry{0.72f, 0.7f, 0.32f, 0};
    for (int i = 0; i < line.Get("count", 1000); i++) {
        const Vec3 foot{(Dice(i, 1) - 0.5f) * size.x, 0, (Dice(i, 2) - 0.5f) * size.y};
        const Quat turn = Quat::Euler({Dice(i, 3) * 25, Dice(i, 4) * 360, 0});
        const float height = line.Get("height", 1.f) * (0.45f + 0.35f * Dice(i, 5) + 0.4f * Bumps(foot * 0.5f));
        const Vec3 half = turn * Vec3{0.07f, 0, 0};
        b.colour = root;
        const uint32_t left = b.Corner(foot - half, Vec3::Up()), right = b.Corner(foot + half, Vec3::Up());
        b.colour = Lerp(green, dry, Dice(i, 6) * Bumps(foot * 0.3f) * 2);
        b.Triangle(left, b.Corner(foot + turn * Vec3{0, height, 0}, Vec3::Up(), {0.12f * height, 0}), right);
    }
}

void BuildPane(const Node& line, Builder& b) {
    const Vec2 size = line.At<Vec2>(0), cells = line.Get("cells", Vec2{6, 5});
    const auto share = [uneven = line.Get("uneven", 0.f)](int at, float of, float chance) {
        return (float(at) + (at > 0 && float(at) < of ? (chance - 0.5f) * uneven : 0)) / of;
    };
    const int columns = int(cells.x) + 1;
    for (int y = 0; y <= int(cells.y); y++)
        for (int x = 0; x < columns; x++) {
            const Vec2 uv{share(x, cells.x, Dice(x, y, 1)), share(y, cells.y, Dice(x, y, 2))};
            const uint32_t own = b.Corner({(uv.x - 0.5f) * size.x, uv.y * size.y, 0}, -Vec3::Forward(), uv);
            const uint32_t below = own - uint32_t(columns);
            if (x == 0 || y == 0) continue;
            if (Dice(x, y, 3) < 0.5f) b.Quad(below - 1, own - 1, own, below);
            else b.Quad(own - 1, own, below, below - 1);
        }
}

}  // namespace game::make
