#pragma once

#include <span>

#include "engine/render/camera.h"

// How far away a camera must stand, and what it shows where. Fields of view are degrees from top to bottom.
namespace game::CameraUtility {

float FrustumHeightToDistance(float frustumHeight, float fieldOfView);
inline float FrustumWidthToHeight(float frustumWidth, float aspect) { return frustumWidth / aspect; }

// The distance from the box's centre at which the box fills this share of the screen's shorter side.
float CalculateDistanceRequiredToViewBounds(const engine::Bounds&, engine::Quat cameraRotation, float aspect,
                                            float fieldOfView, float viewportRegion);
float CalculateDistanceRequiredToViewBounds(const engine::Bounds&, const engine::Camera&, float viewportRegion);

// The rectangle around the points on the screen, in pixels. Points behind the camera count only with ignoreDepth. All zero
// if no point counts.
engine::Rect GetScreenRect(std::span<const engine::Vec3> points, const engine::Camera&, bool ignoreDepth = false);

}  // namespace game::CameraUtility
