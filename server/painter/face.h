#pragma once

#include <cmath>
#include <string_view>

#include "engine/core/maths.h"

namespace game::painter {

// The side from which a truck's body is seen: from left or right, from above, from the front or the back.
enum class Face { Sides, Top, Front, Tail };
inline constexpr std::string_view kFaceNames[] = {"sides", "top", "front", "tail"};  // the names in recipes, as in on=top

inline std::string_view Named(Face face) { return kFaceNames[int(face)]; }
inline Face FaceNamed(std::string_view name) {
    for (int i = 0; i < 4; i++)
        if (kFaceNames[i] == name) return Face(i);
    return Face::Sides;
}

// The face that a surface with this normal belongs to. The borders are the same as for the panels that players tap.
inline Face FaceOf(engine::Vec3 normal) {
    if (std::fabs(normal.x) > 0.6f) return Face::Sides;
    if (normal.y > 0.35f || std::fabs(normal.z) < 0.5f) return Face::Top;
    return normal.z > 0 ? Face::Front : Face::Tail;
}

// Whether a picture on this face covers a surface with this normal. It includes round edges.
inline bool Shows(Face face, engine::Vec3 normal) {
    switch (face) {
        case Face::Sides: return std::fabs(normal.x) > 0.35f;
        case Face::Top: return normal.y > 0.35f;
        case Face::Front: return normal.z > 0.35f;
        case Face::Tail: return normal.z < -0.35f;
    }
    return false;
}

// The two coordinates that describe a position on this face: z,y on the sides, z,x on top, x,y at the front and back.
inline engine::Vec2 PlaceOn(Face face, engine::Vec3 point) {
    return face == Face::Sides ? engine::Vec2{point.z, point.y}
           : face == Face::Top ? engine::Vec2{point.z, point.x}
                               : engine::Vec2{point.x, point.y};
}

// The offset from `from` to a point, as seen by somebody who reads what is painted there: to the right and up. The top is
// read by somebody in front of the truck.
inline engine::Vec2 ReadingOn(Face face, engine::Vec3 point, engine::Vec2 from) {
    const engine::Vec2 off = PlaceOn(face, point) - from;
    switch (face) {
        case Face::Sides: return {point.x > 0 ? off.x : -off.x, off.y};
        case Face::Top: return {-off.y, -off.x};
        case Face::Front: return {-off.x, off.y};
        case Face::Tail: return off;
    }
    return off;
}

}  // namespace game::painter
