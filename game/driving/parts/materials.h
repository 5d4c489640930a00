#pragma once

#include <span>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/renderer.h"

namespace game {

// The materials of a renderer, slot by slot, kept while it wears others.
using Wardrobe = std::vector<engine::Ref<engine::Material>>;

inline Wardrobe WornBy(const engine::Renderer& renderer) {
    const auto worn = renderer.SharedMaterials();
    return {worn.begin(), worn.end()};
}

inline void Wear(engine::Renderer& renderer, const Wardrobe& materials) {
    for (int slot = 0; slot < int(materials.size()); slot++) renderer.SetSharedMaterial(materials[slot].Get(), slot);
}

}  // namespace game
