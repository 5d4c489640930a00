#include "game/screens/menus/logo_glow.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"

using namespace engine;

namespace game::LogoGlow {

static const Material* BlurMaterial() {
    static Ref<Material> _blurMaterial;
    if (_blurMaterial) return _blurMaterial.Get();
    if (Shader* shader = Assets::Load<Shader>("Shaders/WheelDustBlur")) _blurMaterial = &Material::Create(*shader);
    else Log::Error("[LogoGlow] Missing blur shader at Resources/Shaders/WheelDustBlur");
    return _blurMaterial.Get();
}

// Halves the size again and again: in one step, thin strokes would fall between the pixels that are read.
static Temporary Downsample(const Texture& source, const TargetLook& target) {
    const bool last = source.Width() <= 2 * target.width || source.Height() <= 2 * target.height;
    Temporary smaller(last ? target : TargetLook{source.Width() / 2, source.Height() / 2});
    Graphics::Copy(source, &*smaller);
    if (last) return smaller;
    return Downsample(*smaller, target);
}

bool Render(const Texture* logo, Ref<RenderTexture>& glow) {
    constexpr double kLongerSide = 96;
    const Material* const blur = logo && logo->Width() > 0 && logo->Height() > 0 ? BlurMaterial() : nullptr;
    if (!blur) return false;
    const double scale = kLongerSide / std::max(logo->Width(), logo->Height());
    const auto side = [scale](int pixels) { return std::max(int(std::nearbyint(pixels * scale)), 1); };
    const TargetLook look{side(logo->Width()), side(logo->Height())};
    if (glow && glow->Look() != look) Release(glow);
    if (!glow) glow = &RenderTexture::Create("LogoGlow", look);
    glow->SetWrapping(Wrap::Clamp);

    const Temporary small = Downsample(*logo, look), across(look);
    Shader::Globals().Set(Property("_BlurSize"), 1.f);  // back to the usual value; the dust sets its own before each use
    Graphics::Copy(*small, &*across, blur, 0);
    Graphics::Copy(*across, glow.Get(), blur, 1);
    return true;
}

void Release(Ref<RenderTexture>& glow) { Destroy(std::exchange(glow, {}).Get()); }

}  // namespace game::LogoGlow
