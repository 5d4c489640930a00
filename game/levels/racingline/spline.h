#pragma once

#include <vector>

#include "engine/core/maths.h"

namespace game {

// A smooth curve through points. The first and the last only give it its direction at the ends.
struct SplineCatmullRom {
    std::vector<engine::Vec3> controlPoints;

    int Count() const { return int(controlPoints.size()); }
    float Length() const;  // from point to point, without the last piece

    // From t = i to i + 1 it runs from point i + 1 to point i + 2; looped, from point i to the next. It needs a point.
    engine::Vec3 GetPoint(float t, bool looped = false) const;

    static engine::Vec3 CatmullRom(engine::Vec3 p0, engine::Vec3 p1, engine::Vec3 p2, engine::Vec3 p3, float t);
};

}  // namespace game

namespace game::RacingLineEditorHelper {

engine::Vec3 GetOnGroundPos(engine::Vec3);  // the point itself, when there is no ground within 5 m above or below

}  // namespace game::RacingLineEditorHelper
