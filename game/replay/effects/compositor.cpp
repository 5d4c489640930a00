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

constexpr ReplayTransition kTeaserHandOff{.Type = ReplayTransitionType::Flash, .Duration = 0.5f};

// A stinger hides a plain cut in its middle. The chevrons are the overlay layer's.
bool IsStinger(const ReplayTransition& transition) { return transition.Type >= ReplayTransitionType::StingerSwoosh; }
bool ShaderStinger(const ReplayTransition& transition) {
    return IsStinger(transition) && transition.Type < ReplayTransitionType::StingerChevrons;
}

void Keep(const Texture& picture, OwnedTexture& in) {
    Graphics::Copy(picture, &in.As({picture.Width(), picture.Height(), picture.GetFormat()}));
}

}  // namespace

void ReplayCompositor::Bind(ReplayPlayer& player, ReplayCamera& director) {
    _camera = GetObject().Get<Camera>(), _player = &player;
    _hadDepth = _camera->Depth();
    _passes.emplace();
    _overlayLayer = &ReplayOverlayLayer::Attach(player, director, *this);
    _beforeRender = Loop::Add(Stage::BeforeRender, 0, [this] { Prepare(); });
    Prepare();
}

void ReplayCompositor::OnDestroy() {
    _beforeRender = {};
    if (_camera) _camera->SetDepth(_hadDepth);
    DestroyNow(_overlayLayer.Get());
    _passes.reset();
    _outgoing.Release(), _held.Release(), _tail.Release();
}

ReplayOverlayLayer* ReplayCompositor::OverlayLayer() const { return _overlayLayer.Get(); }

RenderTexture& ReplayCompositor::Outgoing() {
    _outgoingFrame = Time::Frame();
    const RectInt part = _camera->PixelPart();
    return _outgoing.As({.width = part.width, .height = part.height, .depthBits = 24});
}

// ---- Before the picture

void ReplayCompositor::Prepare() {
    if (!_player || !_camera) return SetEnabled(false);
    _playback = _player->Since(_player->StartTime());
    ChooseTransition();
    _keepTail = !_fromTail && (_player->InTeaser() || _player->NearRepeat());
    if (!_keepTail && !_fromTail) _tail.Release();

    _shownOverlay = CompositeOverlay && !_player->InTeaser() ? Overlay : nullptr;
    _effects = EvaluateEffects(*_player);
    _grade = EvaluateLook(_player->Edit().Look);
    if (!_effects.hold) _held.Release(), _heldRegion.reset();
    _camera->SetDepth(_hadDepth || _effects[Effect::DepthOfField] > 0 || _effects[Effect::MotionBlur] > 0);
    SetEnabled(_transition || _effects.any || _grade != Grade{} || _shownOverlay || _keepTail);
}

void ReplayCompositor::ChooseTransition() {
    const bool handsOff = _player->AfterTeaser() && _playback < kTeaserHandOff.Duration;
    _progress = _playback / kTeaserHandOff.Duration;
    const ReplayTransition* transition = handsOff ? &kTeaserHandOff : _player->Seam(_progress);
    _fromTail = transition;
    if (!transition) transition = _player->Edit().TransitionAt(_player->CurrentTime(), _progress);
    _transition = transition ? std::optional(*transition) : std::nullopt;
}

// ---- The picture

void ReplayCompositor::OnImage(const RenderTexture& from, RenderTexture& to) {
    if (!_passes) return Graphics::Copy(from, &to);
    _passes->highQuality = HighQuality.value_or(_camera->Target() != nullptr);
    if (_keepTail) Keep(from, _tail);

    const Texture* frame = &Transitioned(Held(from));
    if (const float shatter = _effects[Effect::Shatter]; shatter > 0 && _held.Get())
        frame = &_passes->Transition(*_held.Get(), *frame, {.Type = ReplayTransitionType::Shatter}, _effects.shatterProgress,
                                     0.4f + 0.6f * shatter);
    frame = &_passes->ApplyLens(*frame, _effects, *_camera, FocusDistance);

    const bool stings = _transition && ShaderStinger(*_transition);
    RenderTexture& composed = stings ? _passes->Temporary(from) : to;
    _passes->Composite(*frame, composed, _effects, _grade, _playback, _shownOverlay.Get());
    if (stings)
        _passes->DrawStinger(composed, to, *_transition, _progress, _overlayLayer ? _overlayLayer->StingerLogo() : nullptr);
    _passes->EndFrame(*_camera);
}

const Texture& ReplayCompositor::Held(const Texture& live) {
    if (!_effects.hold) return live;
    const Texture* held = _held.Get();
    if (std::exchange(_heldRegion, _effects.hold) != _effects.hold || !held || held->Width() != live.Width() ||
        held->Height() != live.Height())
        Keep(live, _held);
    return _effects[Effect::Freeze] > 0 ? *_held.Get() : live;
}

const Texture& ReplayCompositor::Transitioned(const Texture& incoming) {
    if (!_transition) return incoming;
    const Texture* before = _fromTail ? _tail.Get() : _outgoingFrame == Time::Frame() ? _outgoing.Get() : nullptr;
    if (!IsStinger(*_transition))
        return _passes->Transition(before ? *before : Texture::Black(), incoming, *_transition, _progress);
    if (_progress >= 0.5f) return incoming;
    RenderTexture& copy = _passes->Temporary(incoming);
    Graphics::Copy(before ? *before : Texture::Black(), &copy);
    return copy;
}

void ReplayCompositor::Describe(Type<ReplayCompositor>& t) { t.Name("ReplayCompositor").Base<Behaviour>(); }

}  // namespace game
