#pragma once

#include <vector>

#include "engine/scene/mesh.h"
#include "game/screens/designer/paint/panel_map.h"

namespace game {

// The panels of a truck as one sees each from outside: upright, and in one piece. On the truck's texture they lie in pieces,
// turned as there was room.
struct PanelPlan {
    PanelMap panels;  // panels in the coordinates of the plan
    // For each texel of the truck's texture, its place on the plan, from 0 to 1; negative: it is on no panel
    std::vector<engine::Vec2> places;

    // `size`: width and height of the body's texture.
    static PanelPlan Of(const engine::MeshData& body, const PanelMap& onTexture, int size);
};

}  // namespace game
