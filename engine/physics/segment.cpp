#include "engine/physics/segment.h"

#include <algorithm>

namespace engine {
namespace {

void Keep(Approach& nearest, const btVector3& onLine, const btVector3& onTriangle) {
    if (const float square = onLine.distance2(onTriangle); square < nearest.square) nearest = {onLine, onTriangle, square};
}

void TryEdge(Approach& nearest, const btVector3& from, const btVector3& way, const btVector3& corner,
             const btVector3& edge) {
    constexpr float kNone = 1e-12f;
    const btVector3 apart = from - corner;
    const float line = way.length2(), side = edge.length2(), both = way.dot(edge);
    const float alongLine = way.dot(apart), alongEdge = edge.dot(apart);
    const float crossing = line * side - both * both;  // 0: they are parallel
    float share =
        crossing > kNone * line * side ? std::clamp((both * alongEdge - alongLine * side) / crossing, 0.f, 1.f) : 0;
    const float edgeShare = side > kNone ? std::clamp((both * share + alongEdge) / side, 0.f, 1.f) : 0;
    share = line > kNone ? std::clamp((both * edgeShare - alongLine) / line, 0.f, 1.f) : 0;
    Keep(nearest, from + way * share, corner + edge * edgeShare);
}

}  // namespace

Approach ClosestPoints(const btVector3& from, const btVector3& to, const btVector3* corners) {
    Approach nearest;
    const btVector3 normal = (corners[1] - corners[0]).cross(corners[2] - corners[0]), way = to - from;
    const float square = normal.length2();
    const auto isAbove = [&](const btVector3& point) {
        for (int i = 0; i < 3; i++)
            if ((corners[(i + 1) % 3] - corners[i]).cross(normal).dot(point - corners[i]) > 0) return false;
        return square > 0;
    };
    const float begin = normal.dot(from - corners[0]), end = normal.dot(to - corners[0]);
    if (begin * end < 0)
        if (const btVector3 through = from + way * (begin / (begin - end)); isAbove(through)) return {through, through, 0};
    if (isAbove(from)) Keep(nearest, from, from - normal * (begin / square));
    if (isAbove(to)) Keep(nearest, to, to - normal * (end / square));
    for (int i = 0; i < 3; i++) TryEdge(nearest, from, way, corners[i], corners[(i + 1) % 3] - corners[i]);
    return nearest;
}

}  // namespace engine
