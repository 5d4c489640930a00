#include "game/scripting/host/vector/stroke.h"

#include <map>

namespace game {
namespace {

constexpr double kReversal = -0.999999999999;  // the cosine of a turn that goes back the same way

// "Left" is the side of the normal.
struct Stroker {
    struct Knot {
        Vec2d at;
        bool isCorner;  // false: inside a curve, where joins are always round
        Vec2d way{};    // direction of the segment that begins here
        double length = 0;
        double side = 0;               // 1: the path turns left here. 0: no join
        double trim = 0;               // how far along both segments their inner edges meet
        std::optional<Vec2d> inner{};  // the place where they meet, if the segments reach it
    };
    using Points = std::vector<Vec2d>;

    double half;
    SvgLineCap cap;
    SvgLineJoin join;
    double miterLimit, tolerance;
    Effort& effort;
    StrokeMesh mesh{};
    std::vector<Knot> knots{};
    std::map<Vec2d, int> numbers{};

    void Add(Vec2d point, bool isCorner) {
        if (!knots.empty() && knots.back().at == point) knots.back().isCorner |= isCorner;
        else knots.push_back({point, isCorner}), effort.Spend(1);
    }

    void AddCurve(const PathCommand& curve) {
        const PathCommand alone[] = {PathCommand::MoveTo(knots.back().at), curve};
        for (const Polyline& line : VectorTessellation::Flatten(alone, tolerance))
            for (const Vec2d point : line.points) Add(point, false);
        Add(curve.End(), true);
    }

    void Flush(bool closed) {
        if (closed && knots.size() > 1 && knots.back().at == knots.front().at) knots.pop_back();
        if (knots.size() > 1) FindJoins(closed), StrokeSubpath(closed);
        knots.clear();
    }

    const Knot& Before(std::size_t i) const { return knots[(i + knots.size() - 1) % knots.size()]; }
    const Knot& After(std::size_t i) const { return knots[(i + 1) % knots.size()]; }

    void FindJoins(bool closed) {
        const std::size_t count = knots.size();
        for (std::size_t i = 0; i < count; i++) {
            const Vec2d step = After(i).at - knots[i].at;
            knots[i].length = std::hypot(step.x, step.y);
            if (knots[i].length > 0) knots[i].way = step / knots[i].length;
        }
        for (std::size_t i = closed ? 0 : 1; i < (closed ? count : count - 1); i++) {
            const double dot = Before(i).way.Dot(knots[i].way), cross = Before(i).way.Cross(knots[i].way);
            if (dot > 0 && std::abs(cross) < 1e-12) continue;
            knots[i].side = cross > 0 ? 1 : -1;
            knots[i].trim = dot > kReversal ? std::abs(cross) * half / (dot + 1) : HUGE_VAL;
        }
        for (std::size_t i = 0; i < count; i++) {
            Knot& knot = knots[i];
            const Knot& before = Before(i);
            if (knot.side != 0 && knot.trim + before.trim <= before.length && knot.trim + After(i).trim <= knot.length)
                knot.inner = knot.at + before.way.Normal() * (knot.side * half) - before.way * knot.trim;
        }
    }

    Vec2d Edge(const Knot& knot, Vec2d way, double side) const {
        return knot.inner && knot.side == side ? *knot.inner : knot.at + way.Normal() * (side * half);
    }

    void StrokeSubpath(bool closed) {
        Points left, right;
        for (std::size_t i = 0; i < knots.size() - (closed ? 0 : 1); i++) {
            if (!effort.Remains()) return;
            const Knot &from = knots[i], &to = After(i);
            const Vec2d l0 = Edge(from, from.way, 1), l1 = Edge(to, from.way, 1);
            const Vec2d r0 = Edge(from, from.way, -1), r1 = Edge(to, from.way, -1);
            Quad(l0, from.at, to.at, l1), Quad(from.at, r0, r1, to.at);
            left.insert(left.end(), {l0, l1}), right.insert(right.end(), {r0, r1});
            if (to.side != 0) AddJoin(to, from.way, to.side < 0 ? left : right);
        }
        if (closed) return AddOutline(left), AddOutline({right.rbegin(), right.rend()});
        AddCap(knots.back().at, Before(knots.size() - 1).way, left);
        left.insert(left.end(), right.rbegin(), right.rend());
        AddCap(knots[0].at, knots[0].way * -1, left);
        AddOutline(left);
    }

    void AddJoin(const Knot& knot, Vec2d in, Points& outline) {
        const Vec2d from = in.Normal() * -knot.side, to = knot.way.Normal() * -knot.side;
        const double dot = in.Dot(knot.way);
        Points points;
        if (!knot.isCorner || join == SvgLineJoin::Round) {
            points = Arc(knot.at, from, knot.side * std::atan2(std::abs(in.Cross(knot.way)), dot));
        } else if (join == SvgLineJoin::Miter && dot > kReversal) {
            const double miter = 1 / std::sqrt((dot + 1) / 2);
            if (miter <= miterLimit) points = {knot.at + (from + to) * (half * miter / (from + to).Length())};
        }
        Fan(knot.at, knot.at + from * half, points, knot.at + to * half, outline);
    }

    void AddCap(Vec2d end, Vec2d outwards, Points& outline) {
        const Vec2d from = end + outwards.Normal() * half, to = end - outwards.Normal() * half, out = outwards * half;
        if (cap == SvgLineCap::Round) Fan(end, from, Arc(end, outwards.Normal(), -std::numbers::pi), to, outline);
        if (cap != SvgLineCap::Square) return;
        Quad(from, end, end + out, from + out), Quad(end, to, to + out, end + out);
        outline.insert(outline.end(), {from + out, to + out});
    }

    Points Arc(Vec2d centre, Vec2d from, double sweep) const {  // the points between the ends of the arc
        const double step = half > tolerance ? 2 * std::acos(1 - tolerance / half) : std::numbers::pi;
        const double count = std::min<double>(std::ceil(std::abs(sweep) / step), VectorTessellation::MaxSegments);
        Points points;
        for (int i = 1; i < count; i++) {
            const double angle = std::atan2(from.y, from.x) + i * sweep / count;
            points.push_back(centre + Vec2d{std::cos(angle), std::sin(angle)} * half);
        }
        return points;
    }

    void Fan(Vec2d centre, Vec2d from, const Points& between, Vec2d to, Points& outline) {
        for (const Vec2d point : between) Triangle(centre, from, point), from = point;
        Triangle(centre, from, to);
        outline.insert(outline.end(), between.begin(), between.end());
    }
    void Quad(Vec2d a, Vec2d b, Vec2d c, Vec2d d) { Triangle(a, b, c), Triangle(a, c, d); }
    void Triangle(Vec2d a, Vec2d b, Vec2d c) {
        effort.Spend(3);
        for (const Vec2d corner : {a, b, c}) {
            const auto [place, isNew] = numbers.try_emplace(corner, int(mesh.vertices.size()));
            if (isNew) mesh.vertices.push_back(corner);
            mesh.indices.push_back(place->second);
        }
    }

    void AddOutline(Points ring) {
        ring.erase(std::unique(ring.begin(), ring.end()), ring.end());
        while (ring.size() > 1 && ring.back() == ring.front()) ring.pop_back();
        if (ring.size() > 2) mesh.outlines.push_back(std::move(ring));
    }
};

}  // namespace

StrokeMesh VectorStroke::Build(std::span<const PathCommand> commands, double width, SvgLineCap cap, SvgLineJoin join,
                               double miterLimit, double tolerance, Effort& effort) {
    if (!(width / 2 > 0)) return {};
    Stroker stroker{width / 2, cap, join, miterLimit, tolerance, effort};
    Vec2d start;
    for (const PathCommand& command : commands) {
        if (!effort.Remains()) break;
        if (command.verb == PathVerb::Move || command.verb == PathVerb::Close) {
            stroker.Flush(command.verb == PathVerb::Close);
            if (command.verb == PathVerb::Move) start = command.End();
            continue;
        }
        if (stroker.knots.empty()) stroker.Add(start, true);
        if (command.verb == PathVerb::Cubic) stroker.AddCurve(command);
        else stroker.Add(command.End(), true);
    }
    stroker.Flush(false);
    return std::move(stroker.mesh);
}

}  // namespace game
