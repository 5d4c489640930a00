#pragma once

#include "engine/core/colour.h"
#include "engine/core/maths.h"

namespace engine {
class Transform;
}

namespace game {

// The edges of a box in an object's space. For OnDrawGizmo.
void DrawGuideBox(const engine::Transform&, engine::Vec3 centre, engine::Vec3 size, engine::Colour = {0, 1, 0});

inline constexpr engine::Colour kGizmoYellow{1, 0.92156863f, 0.015686275f};

}  // namespace game
