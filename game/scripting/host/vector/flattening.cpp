#include <algorithm>
#include <numeric>

#include "game/scripting/host/vector/tessellation.h"

namespace game::VectorTessellation {
namespace {

void Extend(Polyline& line, Vec2d point) {
    if (line.points.back() != point) line.points.push_back(point);
}

int CubicSegmentCount(Vec2d from, Vec2d first, Vec2d second, Vec2d to, double tolerance) {  // by Wang's formula
    const double bend = std::max((from - first * 2 + second).Length(), (first - second * 2 + to).Length());
    const double count = tolerance > 0 ? std::ceil(std::sqrt(0.75 * bend / tolerance)) : 1;
    return count > 1 ? int(std::min<double>(count, MaxSegments)) : 1;
}

void ExtendByCurve(Polyline& line, const PathCommand& curve, double tolerance) {
    const Vec2d from = line.points.back(), first{curve.x1, curve.y1}, second{curve.x2, curve.y2}, to = curve.End();
    const int count = CubicSegmentCount(from, first, second, to, tolerance);
    for (int i = 1; i < count; i++) {
        const double u = double(i) / count, v = 1 - u;
        Extend(line, from * (v * v * v) + first * (3 * u * v * v) + second * (3 * u * u * v) + to * (u * u * u));
    }
    Extend(line, to);
}

// Each subpath begins with a move.
std::vector<Outline> Subpaths(std::span<const PathCommand> commands) {
    std::vector<Outline> subpaths;
    Vec2d start;
    for (const PathCommand& command : commands) {
        const bool moves = command.verb == PathVerb::Move;
        if (moves) start = command.End();
        if (moves || subpaths.empty() || subpaths.back().back().verb == PathVerb::Close)
            subpaths.push_back({PathCommand::MoveTo(start)});
        if (!moves) subpaths.back().push_back(command);
    }
    return subpaths;
}

}  // namespace

std::vector<Polyline> Flatten(std::span<const PathCommand> commands, double tolerance) {
    std::vector<Polyline> lines;
    Vec2d start;
    bool open = false;
    for (const PathCommand& command : commands) {
        if (command.verb == PathVerb::Close) {
            if (!open) continue;
            Polyline& line = lines.back();
            line.closed = true, open = false;
            if (line.points.size() > 1 && line.points.back() == line.points.front()) line.points.pop_back();
            continue;
        }
        if (command.verb == PathVerb::Move) start = command.End(), open = false;
        if (!open) lines.push_back({{start}}), open = true;
        if (command.verb == PathVerb::Cubic) ExtendByCurve(lines.back(), command, tolerance);
        else Extend(lines.back(), command.End());
    }
    std::erase_if(lines, [](const Polyline& line) { return line.points.size() < 2; });
    return lines;
}

std::vector<Polyline> FlattenWithin(std::span<const PathCommand> commands, double tolerance, int points) {
    for (int attempt = 0; attempt < 3; attempt++) {
        std::vector<Polyline> lines = Flatten(commands, tolerance);
        const double excess = double(Count(lines)) / std::max(points, 1);
        if (excess <= 1) return lines;
        tolerance *= 2 * excess * excess;  // points grow with the root of the precision
    }
    return Flatten(commands, 0);
}

int Count(std::span<const Polyline> lines) {
    int count = 0;
    for (const Polyline& line : lines) count += int(line.points.size());
    return count;
}

std::vector<Outline> FillGroups(std::span<const PathCommand> commands) {
    const std::vector<Outline> subpaths = Subpaths(commands);
    std::vector<OutlineBox> boxes;
    for (const Outline& subpath : subpaths) boxes.emplace_back(subpath);

    std::vector<std::size_t> parents(subpaths.size());  // the root of a group is its first subpath
    std::iota(parents.begin(), parents.end(), 0);
    const auto rootOf = [&](std::size_t i) {
        while (parents[i] != i) i = parents[i] = parents[parents[i]];
        return i;
    };
    for (std::size_t i = 0; i < boxes.size(); i++)
        for (std::size_t j = i + 1; j < boxes.size(); j++) {
            if (!boxes[i].Overlaps(boxes[j])) continue;
            const std::size_t a = rootOf(i), b = rootOf(j);
            parents[std::max(a, b)] = std::min(a, b);
        }

    std::vector<Outline> groups(subpaths.size());
    for (std::size_t i = 0; i < subpaths.size(); i++) {
        Outline& group = groups[rootOf(i)];
        group.insert(group.end(), subpaths[i].begin(), subpaths[i].end());
    }
    std::erase(groups, Outline());
    return groups;
}

}  // namespace game::VectorTessellation
