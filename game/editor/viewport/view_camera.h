#pragma once

#include "engine/render/camera.h"

namespace game::ViewCamera {

// The camera that the player sees through: the editor's, or else the main camera, or else the last one that draws to the
// screen.
engine::Camera* Active();  // nullptr: there is none

// Put in front of a camera's projection, it leaves only this rectangle of the screen, stretched over the whole picture.
engine::Mat4 PickMatrix(const engine::Camera&, const engine::Rect& pixels);

// False: the box lies wholly beyond one side of what the matrix projects into the picture.
bool Touches(const engine::Mat4& toPicture, const engine::Bounds&);

}  // namespace game::ViewCamera
