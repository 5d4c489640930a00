#include "game/levels/objects/tools/gizmos.h"

#include "engine/scene/transform.h"
#include "game/editor/gizmos/draw.h"

using namespace engine;

namespace game {

void DrawGuideBox(const Transform& space, Vec3 centre, Vec3 size, Colour colour) {
    Draw::color = colour;
    Draw::Cube(space.PointToWorld(centre), size * space.WorldScale(), space.Forward(), space.Up());
}

}  // namespace game
