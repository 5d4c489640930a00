#pragma once

#include <span>
#include <vector>

#include "engine/render/texture.h"
#include "game/replay/overlay/elements.h"

// The look of a graphic. Whatever its overlay doesn't set comes from the branding. Without an overlay, everything does.
namespace game::overlays {

void ApplyLook(Element&, const ReplayBranding&, const ReplayOverlay& = {});  // as classes: "theme-ice", "logo-shape-circle"
float LogoScale(const ReplayBranding&, const ReplayOverlay& = {});
// sets the picture of all its logo images; call it after ApplyLook
void SetLogo(Element& scope, engine::Texture*, float scale);

std::vector<engine::Vec2> ClipPolygon(std::span<const engine::Vec2> convex, const engine::Rect&);

}  // namespace game::overlays
