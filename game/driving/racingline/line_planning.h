#pragma once

#include <span>
#include <vector>

#include "game/driving/racingline/racing_line.h"

namespace game {

// The abilities of a truck that a plan reckons with. Metres and seconds.
struct Abilities {
    float topSpeed, lateralGrip, accel, brakeDecel, minTurnRadius;
};

// The fastest way within the line's corridor: for each of its points, metres to the right.
std::vector<float> PlanOffsets(RacingLine&, const Abilities&);

// Among level points: metres from the first to each.
std::vector<float> ArcOf(std::span<const Vec3> points);

// The curvature at a point is that of the circle through it and two others, some metres behind and ahead.
struct CurvatureWindow {
    std::size_t back, ahead;
};
std::vector<CurvatureWindow> CurvatureWindows(std::span<const float> arc);
float Curvature(Vec3 a, Vec3 b, Vec3 c);  // seen from above; 1 / radius
float CornerSpeed(float curvature, const Abilities&);

}  // namespace game
