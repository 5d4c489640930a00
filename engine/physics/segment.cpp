#include "engine/physics/segment.h"

#include <algorithm>

namespace engine {
namespace {

void Keep(Approach& nearest, const btVector3& onLine, const btVector3& onTriangle) {
    if (const float square = onLine.distance2(onTriangle); square < nearest.square) nearest = {onLine, onTriangle, square};
}

Four WithinOne(Four share) {
    const Four none{}, all = none + 1;
    share = share < none ? none : share;
    return share > all ? all : share;
}

// All three edges at once: what slides over the ground on bare rims asks for hundreds of triangles in a step.
void TryEdges(Approach& nearest, const btVector3& from, const btVector3& way, const Vectors& corners, const Vectors& edges) {
    constexpr float kNone = 1e-12f;
    const Four none{};
    const Vectors apart{from[0] - corners[0], from[1] - corners[1], from[2] - corners[2]};
    const float line = way.length2();
    const Four side = Dot(edges, edges), both = Dot(edges, way);
    const Four alongLine = Dot(apart, way), alongEdge = Dot(edges, apart);
    const Four crossing = line * side - both * both;  // 0: the two lines are parallel
    const Four first = crossing > kNone * line * side ? WithinOne((both * alongEdge - alongLine * side) / crossing) : none;
    const Four onEdge = side > kNone ? WithinOne((both * first + alongEdge) / side) : none;
    const Four onLine = line > kNone ? WithinOne((both * onEdge - alongLine) / line) : none;
    Vectors linePoints, edgePoints, gaps;
    for (int axis = 0; axis < 3; axis++) {
        linePoints[axis] = from[axis] + way[axis] * onLine;
        edgePoints[axis] = corners[axis] + edges[axis] * onEdge;
        gaps[axis] = edgePoints[axis] - linePoints[axis];
    }
    const Four squares = Dot(gaps, gaps);
    const auto point = [](const Vectors& all, int i) { return btVector3(all[0][i], all[1][i], all[2][i]); };
    for (int i = 0; i < 3; i++)
        if (squares[i] < nearest.square) nearest = {point(linePoints, i), point(edgePoints, i), squares[i]};
}

}  // namespace

Approach ClosestPoints(const btVector3& from, const btVector3& to, const btVector3* corners) {
    Approach nearest;
    const btVector3 normal = (corners[1] - corners[0]).cross(corners[2] - corners[0]), way = to - from;
    const float square = normal.length2();
    const Vectors begins = Together(corners[0], corners[1], corners[2], corners[0]);
    const Vectors ends = Together(corners[1], corners[2], corners[0], corners[1]);
    const Vectors edges{ends[0] - begins[0], ends[1] - begins[1], ends[2] - begins[2]}, outward = Cross(edges, normal);
    const auto isAbove = [&](const btVector3& point) {
        return square > 0 &&
               !Any(Dot(outward, Vectors{point[0] - begins[0], point[1] - begins[1], point[2] - begins[2]}) > 0);
    };
    const float begin = normal.dot(from - corners[0]), end = normal.dot(to - corners[0]);
    if (begin * end < 0)
        if (const btVector3 through = from + way * (begin / (begin - end)); isAbove(through)) return {through, through, 0};
    if (isAbove(from)) Keep(nearest, from, from - normal * (begin / square));
    if (isAbove(to)) Keep(nearest, to, to - normal * (end / square));
    TryEdges(nearest, from, way, begins, edges);
    return nearest;
}

}  // namespace engine
