#include "game/framework/ui/screen_effects.h"

#include "engine/assets/assets.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/render_texture.h"
#include "engine/render/shader.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"

using namespace engine;

namespace game {

void PostProcessBlit::OnAwake() {
    if (shader) material_ = &Material::Create(*shader);
}
void PostProcessBlit::OnImage(const RenderTexture& from, RenderTexture& to) { Graphics::Copy(from, &to, material_.Get()); }
void PostProcessBlit::OnDestroy() { Destroy(material_.Get()); }

void PostProcessBlit::Describe(Type<PostProcessBlit>& t) {
    t.Name("PostProcessBlit").Base<Behaviour>();
    t.Field("shader", &PostProcessBlit::shader);
}

// ---- Dark corners

void PostProcessVignetting::OnAwake() {
    vignetteMaterial_ = &Material::Create(*Assets::Load<Shader>("Hidden/VignettingShader"));
}

void PostProcessVignetting::OnImage(const RenderTexture& from, RenderTexture& to) {
    static const Property kIntensity{"_Intensity"};
    vignetteMaterial_->Set(kIntensity, intensity);
    const Temporary once({.width = from.Width(), .height = from.Height()});
    Graphics::Copy(from, &*once, vignetteMaterial_.Get());
    Graphics::Copy(*once, &to, vignetteMaterial_.Get());
}

void PostProcessVignetting::OnDestroy() { Destroy(vignetteMaterial_.Get()); }

void PostProcessVignetting::Describe(Type<PostProcessVignetting>& t) {
    t.Name("PostProcessVignetting").Base<Behaviour>();
    t.Field("intensity", &PostProcessVignetting::intensity);
}

// ---- Blur

void BlurEffect::OnAwake() {
    if (!blurMaterialInstance) return;
    blurMaterialInstance = &blurMaterialInstance->Copy();
    if (blur) blur->material = blurMaterialInstance;
}

void BlurEffect::ApplyBlurEffect(bool isUser) {
    if (!isUser) FadeTo(20, 1.5f);
}
void BlurEffect::RemoveBlurEffect(float duration) { FadeTo(0, duration); }

void BlurEffect::FadeTo(float targetRadius, float duration) {
    static const Property kRadius{"_Radius"};
    if (!blurMaterialInstance) return;
    fade_.Stop();
    fade_ = ui::Animate(*this, blurMaterialInstance->Get<float>(kRadius), targetRadius,
                        {.seconds = duration, .ease = ui::Ease::Linear},
                        [this](float radius) { blurMaterialInstance->Set(kRadius, radius); });
    if (duration <= 0) fade_.Finish();
}

void BlurEffect::OnDestroy() { Destroy(blurMaterialInstance.Get()); }

void BlurEffect::Describe(Type<BlurEffect>& t) {
    t.Name("BlurEffect").Base<Behaviour>();
    t.Field("blur", &BlurEffect::blur);
    t.Field("blurMaterialInstance", &BlurEffect::blurMaterialInstance);
    t.Method("ApplyBlurEffect", &BlurEffect::ApplyBlurEffect);
    t.Method("RemoveBlurEffect", &BlurEffect::RemoveBlurEffect);
}

}  // namespace game
