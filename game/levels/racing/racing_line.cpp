#include "game/levels/racing/racing_line.h"

#include <algorithm>

#include "engine/core/error.h"

using namespace engine;

namespace game {

RacingLine::RacingLine(std::vector<Vec3> given) : points(std::move(given)), progressAt{0} {
    if (points.size() < 2) throw ArgumentError("A racing line needs two points");
    for (size_t i = 1; i < points.size(); i++) progressAt.push_back(progressAt.back() + Distance(points[i - 1], points[i]));
}

size_t RacingLine::PieceAt(float progress) const {
    return size_t(std::upper_bound(progressAt.begin() + 1, progressAt.end() - 1, progress) - progressAt.begin()) - 1;
}

RacingLine::Place RacingLine::At(float progress) const {
    const size_t piece = PieceAt(progress);
    const Vec3 forward = Normalise(points[piece + 1] - points[piece]);
    return {points[piece] + forward * (progress - progressAt[piece]), forward};
}

RacingLine::Place RacingLine::GetClosestRespawnNode(float progress, bool lookBehind) const {
    const size_t piece = PieceAt(progress);
    const bool behind = lookBehind || progress - progressAt[piece] <= progressAt[piece + 1] - progress;
    return At(progressAt[behind ? piece : piece + 1]);
}

float RacingLine::ProgressOf(Vec3 point, float before, float tolerance) const {
    const auto flat = [](Vec3 v) { return Vec2{v.x, v.z}; };
    float nearest = kInfinity, progress = before;
    for (size_t i = PieceAt(before - tolerance); i <= PieceAt(before + tolerance); i++) {
        const Vec2 along = flat(points[i + 1] - points[i]), off = flat(point - points[i]);
        const float share = along == Vec2() ? 0 : Clamp01(Dot(off, along) / Dot(along, along));
        if (const float away = Distance(off, along * share); away < nearest)
            nearest = away, progress = Lerp(progressAt[i], progressAt[i + 1], share);
    }
    return progress;
}

}  // namespace game
