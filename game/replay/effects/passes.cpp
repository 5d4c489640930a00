#include "game/replay/effects/passes.h"

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/shader.h"

using namespace engine;

namespace game {
namespace {

using Effect = ReplayEffectType;

enum PostPass { kCompositePass, kGlowPrefilterPass, kGlowBlurPass };
enum LensPass {
    kDepthOfFieldPass,
    kTiltShiftPass,
    kMotionBlurPass,
    kBloomPrefilterPass,
    kBloomDown4Pass,
    kBloomDown13Pass,
    kBloomUpPass,
    kFlarePass
};

constexpr float kDofRadius = 0.015f, kDofAperture = 1.5f, kTiltShiftRadius = 0.012f, kMotionShutter = 0.75f,
                kMotionMaxBlur = 0.06f;

Material* CreateMaterial(std::string_view shader) {
    Material& material = Material::Create(*Assets::Load<Shader>(shader));
    material.SetHidden(HideFlags::HiddenAndNeverSaved);
    return &material;
}

void SetTexture(Material& material, Property property, const Texture* texture) {
    material.Set(property, texture ? texture : &Texture::Black());
}

// Prepares the transition, and returns the number of the shader's pass that draws it.
int SetProgress(Material& material, const ReplayTransition& transition, float progress) {
    static const Property kProgress{"_Progress"}, kCentre{"_Centre"}, kReverse{"_Reverse"}, kDuration{"_Duration"};
    material.Set(kProgress, progress), material.Set(kDuration, transition.duration);
    material.Set(kCentre, Vec4{transition.centre.x, transition.centre.y}), material.Set(kReverse, float(transition.reverse));
    return int(transition.type) - 1;
}

Mat4 ViewProjection(const Camera& camera) { return camera.Projection() * camera.View(); }

}  // namespace

ReplayPasses::ReplayPasses()
    : transition_(CreateMaterial("Shaders/Replay/ReplayTransition")),
      post_(CreateMaterial("Shaders/Replay/ReplayPost")),
      lens_(CreateMaterial("Shaders/Replay/ReplayLens")) {
    SetTexture(*transition_, Property("_PlateTex"), Assets::Load<Texture>("UI/ReplayStingerPlate"));
    // without a graphics card shaders take much longer to compile, so only those that are seen are
    if (Graphics::Facts().software) return;
    post_->GetShader()->Warm({"FINISH"});
    post_->GetShader()->Warm({"EFFECTS", "FINISH"});
}

ReplayPasses::~ReplayPasses() {
    for (const Ref<Material>& material : {transition_, post_, lens_}) Destroy(material.Get());
}

RenderTexture& ReplayPasses::Temporary(const Texture& like, int smaller) {
    RenderTexture& texture = *temporaries_.emplace_back(
        TargetLook{std::max(like.Width() / smaller, 1), std::max(like.Height() / smaller, 1), like.GetFormat()});
    texture.SetWrapping(Wrap::Clamp);
    return texture;
}

const Texture& ReplayPasses::Pass(const Texture& from, const Material& material, int pass, int smaller) {
    RenderTexture& to = Temporary(from, smaller);
    Graphics::Copy(from, &to, &material, pass);
    return to;
}

void ReplayPasses::EndFrame(const Camera& camera) {
    temporaries_.clear();
    previousViewProjection_ = ViewProjection(camera), previousFrame_ = Time::Frame();
}

const Texture& ReplayPasses::Transition(const Texture& from, const Texture& to, const ReplayTransition& transition,
                                        float progress, float spread) {
    static const Property kFromTex{"_FromTex"}, kSpread{"_Spread"};
    SetTexture(*transition_, kFromTex, &from), transition_->Set(kSpread, spread);
    return Pass(to, *transition_, SetProgress(*transition_, transition, progress));
}

void ReplayPasses::DrawStinger(const Texture& frame, RenderTexture& to, const ReplayTransition& transition, float progress,
                               const Texture* logo) {
    static const Property kLogoTex{"_LogoTex"};
    SetTexture(*transition_, kLogoTex, logo);
    Graphics::Copy(frame, &to, transition_.Get(), SetProgress(*transition_, transition, progress));
}

const Texture& ReplayPasses::ApplyLens(const Texture& source, const EffectStrengths& fx, const Camera& camera,
                                       float focusDistance) {
    static const Property kTaps{"_Taps"}, kLens{"_Lens"}, kMotion{"_Motion"}, kPrevFromView{"_PrevFromView"},
        kPlanes{"_Planes"};
    const Texture* frame = &source;
    lens_->Set(kTaps, highQuality ? Vec4{48, 20, 1} : Vec4{12, 6});
    lens_->Set(kPlanes, Vec4{camera.Near(), camera.Far()});
    if (fx[Effect::MotionBlur] > 0 && fx[Effect::Freeze] <= 0) {
        const float half = std::tan(camera.FieldOfView() / 2 * kRadians);
        const Mat4 previous = previousFrame_ == Time::Frame() - 1 ? previousViewProjection_ : ViewProjection(camera);
        lens_->Set(kPrevFromView, previous * Inverse(camera.View()));
        lens_->Set(kMotion, Vec4{half * camera.Aspect(), half, fx[Effect::MotionBlur] * kMotionShutter, kMotionMaxBlur});
        frame = &Pass(*frame, *lens_, kMotionBlurPass);
    }
    if (const float strength = fx[Effect::DepthOfField]; strength > 0) {
        lens_->Set(kLens, Vec4{strength * kDofRadius, kDofAperture, focusDistance});
        frame = &Pass(*frame, *lens_, kDepthOfFieldPass);
    }
    if (const float strength = fx[Effect::TiltShift]; strength > 0) {
        lens_->Set(kLens, Vec4{strength * kTiltShiftRadius, 0, 0, strength});
        frame = &Pass(*frame, *lens_, kTiltShiftPass);
    }
    return *frame;
}

const Texture& ReplayPasses::BlurGlow(const Texture& frame) {
    static const Property kBlurOffset{"_BlurOffset"};
    const Texture* glow = &Pass(frame, *post_, kGlowPrefilterPass, highQuality ? 2 : 4);
    for (int i = 0; i < (highQuality ? 4 : 3); i++) {
        post_->Set(kBlurOffset, i + 0.5f);
        glow = &Pass(*glow, *post_, kGlowBlurPass);
    }
    return *glow;
}

// Makes the glow: goes down through ever smaller pictures, and up again, adding each of them.
const Texture& ReplayPasses::BloomChain(const Texture& level, int levelsBelow) {
    static const Property kBloomHigh{"_BloomHigh"};
    if (levelsBelow == 0 || level.Width() < 4 || level.Height() < 4) return level;
    const Texture& coarse =
        BloomChain(Pass(level, *lens_, highQuality ? kBloomDown13Pass : kBloomDown4Pass, 2), levelsBelow - 1);
    RenderTexture& sum = Temporary(level);
    SetTexture(*lens_, kBloomHigh, &level);
    Graphics::Copy(coarse, &sum, lens_.Get(), kBloomUpPass);
    return sum;
}

void ReplayPasses::Composite(const Texture& frame, RenderTexture& to, const EffectStrengths& fx, const Grade& grade,
                             float playback, const Texture* overlay) {
    static const Property kGlowTex{"_GlowTex"}, kBloomTex{"_BloomTex"}, kFlareTex{"_FlareTex"}, kOverlayTex{"_OverlayTex"};
    const bool blooms = fx[Effect::Bloom] > 0 || fx[Effect::LensDirt] > 0 || fx[Effect::LensFlare] > 0;
    const Texture* bright = blooms ? &Pass(frame, *lens_, kBloomPrefilterPass, highQuality ? 2 : 4) : nullptr;
    SetTexture(*post_, kGlowTex, fx[Effect::Glow] > 0 ? &BlurGlow(frame) : nullptr);
    SetTexture(*post_, kBloomTex, bright ? &BloomChain(*bright, highQuality ? 5 : 3) : nullptr);
    SetTexture(*post_, kFlareTex, fx[Effect::LensFlare] > 0 ? &Pass(*bright, *lens_, kFlarePass) : nullptr);
    SetTexture(*post_, kOverlayTex, overlay);
    SetPostUniforms(*post_, fx, grade, float(frame.Width()) / float(frame.Height()), playback, highQuality, overlay);
    Graphics::Copy(frame, &to, post_.Get(), kCompositePass);
}

}  // namespace game
