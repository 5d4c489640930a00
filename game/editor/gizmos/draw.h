#pragma once

#include <vector>

#include "engine/core/colour.h"
#include "engine/core/maths.h"

// Guide lines over the picture of a camera. Call these while it draws: in OnPostRender, or from Camera::afterDraw.
//     Draw::color = {0, 1, 0};
//     Draw::Cube(centre, size, transform.Forward(), transform.Up());
namespace game::Draw {

// the colour of all that follows; translucent below an alpha of 1
inline constinit engine::Colour color = engine::Colour::White();

void Line(engine::Vec2 p1, engine::Vec2 p2);  // the screen is 1 wide and 1 high
void Line3D(engine::Vec3 p1, engine::Vec3 p2);
void Circle3D(engine::Vec3 center, float radius, engine::Vec3 normal);
void FilledDisc3D(engine::Vec3 center, float radius, engine::Vec3 normal, int segments);
void Cone3D(engine::Vec3 position, engine::Quat rotation, float length, float angle);  // the whole opening, in degrees
void Sphere(engine::Vec3 center, float radius, int verticalSegments = 2, int radialSegments = 2);
void Cube(engine::Vec3 center, engine::Vec3 size, engine::Vec3 forward, engine::Vec3 up);

// Draws nothing. The points of a circle, `delta` radians apart: the first once, the others twice, as lines need them.
void CalculateCircle3D(engine::Vec3 center, float radius, engine::Vec3 normal, std::vector<engine::Vec3>& points,
                       float delta);

}  // namespace game::Draw
