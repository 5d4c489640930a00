#pragma once

#include "engine/render/camera.h"

namespace game::ViewCamera {

// The camera that the player looks through: the editor's, else the main one, else the last that draws to the screen.
engine::Camera* Active();  // nullptr: there is none

// Put in front of a camera's projection, it leaves only this rectangle of the screen, stretched over the whole picture.
engine::Mat4 PickMatrix(const engine::Camera&, const engine::Rect& pixels);

// False: the box lies wholly beyond one side of what the matrix projects into the picture.
bool Touches(const engine::Mat4& toPicture, const engine::Bounds&);

}  // namespace game::ViewCamera
