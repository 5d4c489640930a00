#pragma once

#include <string>
#include <string_view>

#include "engine/render/values.h"

namespace engine {
class Renderer;
}

// Props that show the same textures on the same material share one copy of it, so that they are drawn together.
namespace game::MaterialCache {

// Gives the renderer its material with these textures. A second or third property that is none sets nothing.
// Throws InvalidOperation without a renderer, a material or a shader.
void Assign(engine::Renderer*, engine::Property propertyId1, const engine::Texture* texture1,
            engine::Property propertyId2 = {}, const engine::Texture* texture2 = nullptr, engine::Property propertyId3 = {},
            const engine::Texture* texture3 = nullptr);

void Clear();  // destroys the materials that no renderer shows any more

// Makes a name like "Ramp | dirt+stripes". If the base name was made here already, only its beginning is used.
std::string DisplayNameFor(std::string_view baseName, const engine::Texture*, const engine::Texture*,
                           const engine::Texture*);

}  // namespace game::MaterialCache
