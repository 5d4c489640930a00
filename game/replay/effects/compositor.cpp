#include "game/replay/effects/compositor.h"

#include "engine/core/loop.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/replay/overlay/overlay_layer.h"
#include "game/replay/playback/replay_player.h"

using namespace engine;

namespace game {
namespace {

using Effect = ReplayEffectType;

constexpr ReplayTransition kTeaserHandOff{.type = ReplayTransitionType::Flash, .duration = 0.5f};

// Whether the transition covers a plain cut with a moving shape. The chevrons are drawn by the overlay layer, all others by
// a shader.
bool IsStinger(const ReplayTransition& transition) { return transition.type >= ReplayTransitionType::StingerSwoosh; }
bool ShaderStinger(const ReplayTransition& transition) {
    return IsStinger(transition) && transition.type < ReplayTransitionType::StingerChevrons;
}

void Keep(const Texture& picture, OwnedTexture& in) {
    Graphics::Copy(picture, &in.As({picture.Width(), picture.Height(), picture.GetFormat()}));
}

}  // namespace

void ReplayCompositor::Bind(ReplayPlayer& player, ReplayCamera& director) {
    camera_ = GetObject().Get<Camera>(), player_ = &player;
    hadDepth_ = camera_->Depth();
    passes_.emplace();
    overlayLayer_ = &ReplayOverlayLayer::Attach(player, director, *this);
    beforeRender_ = Loop::Add(Stage::BeforeRender, 0, [this] { Prepare(); });
    Prepare();
}

void ReplayCompositor::OnDestroy() {
    beforeRender_ = {};
    if (camera_) camera_->SetDepth(hadDepth_);
    DestroyNow(overlayLayer_.Get());
    passes_.reset();
    outgoing_.Release(), held_.Release(), tail_.Release();
}

ReplayOverlayLayer* ReplayCompositor::OverlayLayer() const { return overlayLayer_.Get(); }

RenderTexture& ReplayCompositor::Outgoing() {
    outgoingFrame_ = Time::Frame();
    const RectInt part = camera_->PixelPart();
    return outgoing_.As({.width = part.width, .height = part.height, .depthBits = 24});
}

// ---- Preparing a frame

void ReplayCompositor::Prepare() {
    if (!player_ || !camera_) return SetEnabled(false);
    playback_ = player_->Since(player_->StartTime());
    ChooseTransition();
    keepTail_ = !fromTail_ && (player_->InTeaser() || player_->NearRepeat());
    if (!keepTail_ && !fromTail_) tail_.Release();

    shownOverlay_ = compositeOverlay && !player_->InTeaser() ? overlay : nullptr;
    effects_ = EvaluateEffects(*player_);
    grade_ = EvaluateLook(player_->Edit().look);
    if (!effects_.hold) held_.Release(), heldRegion_.reset();
    camera_->SetDepth(hadDepth_ || effects_[Effect::DepthOfField] > 0 || effects_[Effect::MotionBlur] > 0);
    SetEnabled(transition_ || effects_.any || grade_ != Grade{} || shownOverlay_ || keepTail_);
}

void ReplayCompositor::ChooseTransition() {
    const bool handsOff = player_->AfterTeaser() && playback_ < kTeaserHandOff.duration;
    progress_ = playback_ / kTeaserHandOff.duration;
    transition_ = handsOff ? std::optional(kTeaserHandOff) : player_->Seam(progress_);
    fromTail_ = transition_.has_value();
    if (fromTail_) return;
    if (const ReplayTransition* cut = player_->Edit().TransitionAt(player_->CurrentTime(), progress_)) transition_ = *cut;
}

// ---- Drawing the picture

void ReplayCompositor::OnImage(const RenderTexture& from, RenderTexture& to) {
    if (!passes_) return Graphics::Copy(from, &to);
    passes_->highQuality = highQuality.value_or(camera_->Target() != nullptr);
    if (keepTail_) Keep(from, tail_);

    const Texture* frame = &Transitioned(Held(from));
    if (const float shatter = effects_[Effect::Shatter]; shatter > 0 && held_.Get())
        frame = &passes_->Transition(*held_.Get(), *frame, {.type = ReplayTransitionType::Shatter}, effects_.shatterProgress,
                                     0.4f + 0.6f * shatter);
    frame = &passes_->ApplyLens(*frame, effects_, *camera_, focusDistance);

    const bool stings = transition_ && ShaderStinger(*transition_);
    RenderTexture& composed = stings ? passes_->Temporary(from) : to;
    passes_->Composite(*frame, composed, effects_, grade_, playback_, shownOverlay_.Get());
    if (stings)
        passes_->DrawStinger(composed, to, *transition_, progress_, overlayLayer_ ? overlayLayer_->StingerLogo() : nullptr);
    passes_->EndFrame(*camera_);
}

const Texture& ReplayCompositor::Held(const Texture& live) {
    if (!effects_.hold) return live;
    const Texture* held = held_.Get();
    if (std::exchange(heldRegion_, effects_.hold) != effects_.hold || !held || held->Width() != live.Width() ||
        held->Height() != live.Height())
        Keep(live, held_);
    return effects_[Effect::Freeze] > 0 ? *held_.Get() : live;
}

const Texture& ReplayCompositor::Transitioned(const Texture& incoming) {
    if (!transition_) return incoming;
    const Texture* before = fromTail_ ? tail_.Get() : outgoingFrame_ == Time::Frame() ? outgoing_.Get() : nullptr;
    if (!IsStinger(*transition_))
        return passes_->Transition(before ? *before : Texture::Black(), incoming, *transition_, progress_);
    if (progress_ >= 0.5f) return incoming;
    RenderTexture& copy = passes_->Temporary(incoming);
    Graphics::Copy(before ? *before : Texture::Black(), &copy);
    return copy;
}

void ReplayCompositor::Describe(Type<ReplayCompositor>& t) { t.Name("ReplayCompositor").Base<Behaviour>(); }

}  // namespace game
