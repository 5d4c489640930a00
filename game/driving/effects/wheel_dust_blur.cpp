#include "game/driving/effects/wheel_dust_blur.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/shader.h"
#include "engine/types/type.h"
#include "game/driving/effects/volumetric_dust.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

void WheelDustBlur::OnEnable() {
    cam = Get<Camera>();
    detailApplied_ = Quality::OnDetailApplied.Add([this] {
        if (!VolumetricWheelDust::TierAllows()) Attach(false);
    });
    if (s_blurMat) return;
    if (Shader* blur = Assets::Load<Shader>("Shaders/WheelDustBlur")) s_blurMat = &Material::Create(*blur);
}

void WheelDustBlur::Attach(bool on) {
    if (!cam || std::exchange(attached, on) == on) return;
    if (on) cam->Attach(cb);
    else cam->Detach(cb);
    cam->SetDepth(on);  // clouds hide behind things by it
}

void WheelDustBlur::OnPreCull() {
    if (!s_blurMat) return;
    const auto [dust, grass, gobs] = VolumetricWheelDust::GetActive();
    Attach(VolumetricWheelDust::TierAllows() && (dust || grass || gobs));
    if (!attached) return;
    cb.Reset();
    if (dust) RecordClouds();
    if (!grass && !gobs) return;
    cb.Target({});
    VolumetricWheelDust::DrawGobs(cb, *cam);
    VolumetricWheelDust::DrawGrass(cb);
}

void WheelDustBlur::RecordClouds() {
    static const Property a{"_WheelDustRTA"}, b{"_WheelDustRTB"}, _BlurSize{"_BlurSize"};
    enum Pass { Across, Up, Over };
    const RectInt full = cam->PixelPart();
    const auto scaled = [](int pixels) { return std::max(RoundToInt(float(pixels) * ResolutionScale), 1); };
    const TargetLook look{.width = scaled(full.width), .height = scaled(full.height)};
    cb.Temporary(a, look);
    cb.Temporary(b, look);
    cb.Target(a);
    cb.Clear(Colour{}, false);
    VolumetricWheelDust::DrawPuffs(cb);
    cb.SetGlobal(_BlurSize, blurSize);
    cb.Copy(a, b, s_blurMat.Get(), Across);
    cb.Copy(b, a, s_blurMat.Get(), Up);
    cb.Copy(a, {}, s_blurMat.Get(), Over);
}

void WheelDustBlur::Describe(Type<WheelDustBlur>& t) {
    t.Name("WheelDustBlur").Base<Behaviour>();
    t.Field("blurSize", &WheelDustBlur::blurSize);
}

}  // namespace game
