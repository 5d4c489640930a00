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
    cam_ = Get<Camera>();
    detailApplied_ = Quality::OnDetailApplied.Add([this] {
        if (!VolumetricWheelDust::Active()) Attach(false);
    });
    VolumetricWheelDust::Active();  // makes its materials now, while the scene loads
    if (blurMat_) return;
    if (Shader* blur = Assets::Load<Shader>("Shaders/WheelDustBlur")) blurMat_ = &Material::Create(*blur);
}

void WheelDustBlur::Attach(bool on) {
    if (!cam_ || std::exchange(attached_, on) == on) return;
    if (on) cam_->Attach(cb_);
    else cam_->Detach(cb_);
    cam_->SetDepth(on);  // a depth picture, by which clouds hide behind things
}

void WheelDustBlur::OnPreCull() {
    if (!blurMat_) return;
    const auto [dust, grass, gobs] = VolumetricWheelDust::GetActive();
    Attach(VolumetricWheelDust::TierAllows() && (dust || grass || gobs));
    if (!attached_) return;
    cb_.Reset();
    if (dust) RecordClouds();
    if (!grass && !gobs) return;
    cb_.Target({});
    VolumetricWheelDust::DrawGobs(cb_, *cam_);
    VolumetricWheelDust::DrawGrass(cb_);
}

void WheelDustBlur::RecordClouds() {
    static const Property a{"_WheelDustRTA"}, b{"_WheelDustRTB"}, _BlurSize{"_BlurSize"};
    enum Pass { Across, Up, Over };
    const RectInt full = cam_->PixelPart();
    const auto scaled = [](int pixels) { return std::max(RoundToInt(float(pixels) * ResolutionScale), 1); };
    const TargetLook look{.width = scaled(full.width), .height = scaled(full.height)};
    cb_.Temporary(a, look);
    cb_.Temporary(b, look);
    cb_.Target(a);
    cb_.Clear(Colour{}, false);
    VolumetricWheelDust::DrawPuffs(cb_);
    cb_.SetGlobal(_BlurSize, blurSize);
    cb_.Copy(a, b, blurMat_.Get(), Across);
    cb_.Copy(b, a, blurMat_.Get(), Up);
    cb_.Copy(a, {}, blurMat_.Get(), Over);
}

void WheelDustBlur::Describe(Type<WheelDustBlur>& t) {
    t.Name("WheelDustBlur").Base<Behaviour>();
    t.Field("blurSize", &WheelDustBlur::blurSize);
}

}  // namespace game
