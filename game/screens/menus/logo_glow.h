#pragma once

#include "engine/render/render_texture.h"

// A small blurred copy of a logo, to lie behind it.
namespace game::LogoGlow {

// Draws into the caller's texture, which is made anew when it is missing or has another shape. False: there is nothing to
// show.
bool Render(const engine::Texture* logo, engine::Ref<engine::RenderTexture>&);
void Release(engine::Ref<engine::RenderTexture>&);

}  // namespace game::LogoGlow
