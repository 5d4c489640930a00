#pragma once

#include <span>
#include <vector>

#include "engine/render/texture.h"
#include "game/replay/overlay/elements.h"

// The look of a graphic. What an overlay leaves open, or all without one, is the branding's.
namespace game::overlays {

void ApplyLook(Element&, const ReplayBranding&, const ReplayOverlay& = {});  // as classes: "theme-ice", "logo-shape-circle"
float LogoScale(const ReplayBranding&, const ReplayOverlay& = {});
void SetLogo(Element& scope, engine::Texture*, float scale);  // into all its logo images, after ApplyLook

std::vector<engine::Vec2> ClipPolygon(std::span<const engine::Vec2> convex, const engine::Rect&);

}  // namespace game::overlays
