#pragma once

#include <optional>

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/replay/effects/owned_texture.h"
#include "game/replay/effects/passes.h"

namespace game {

class ReplayCamera;
class ReplayOverlayLayer;
class ReplayPlayer;

// Turns the camera's picture into the broadcast: transitions, effects, the colour look, graphics, stingers. It is enabled
// only in frames in which there is something to do.
class ReplayCompositor final : public engine::Behaviour {
public:
    void Bind(ReplayPlayer&, ReplayCamera&);  // once. Adds the overlay layer

    engine::Ref<engine::Texture> Overlay;  // the graphics of this frame, multiplied by their opacity; null: none shows
    bool CompositeOverlay = true;
    float FocusDistance = 10;         // metres
    std::optional<bool> HighQuality;  // unless it is set: while the camera draws into a texture

    ReplayOverlayLayer* OverlayLayer() const;

    // To be filled with the shot that a transition leaves, in each of its frames. Otherwise it starts from black.
    engine::RenderTexture& Outgoing();

    void OnImage(const engine::RenderTexture& from, engine::RenderTexture& to) override;
    void OnDestroy() override;
    static void Describe(engine::Type<ReplayCompositor>&);

private:
    void Prepare();
    void ChooseTransition();
    const engine::Texture& Held(const engine::Texture& live);
    const engine::Texture& Transitioned(const engine::Texture&);

    engine::Ref<engine::Camera> _camera;
    engine::Ref<ReplayPlayer> _player;
    engine::Ref<ReplayOverlayLayer> _overlayLayer;
    engine::Subscription _beforeRender;
    bool _hadDepth = false;
    std::optional<ReplayPasses> _passes;

    OwnedTexture _outgoing{"ReplayOutgoing"};
    int64_t _outgoingFrame = -1;
    OwnedTexture _held{"ReplayHeld"};  // the first picture of a freeze or shatter
    std::optional<ReplayEffectRegion> _heldRegion;
    OwnedTexture _tail{"ReplayTail"};  // the last picture before time jumps: into or out of an instant replay or a teaser
    bool _keepTail = false, _fromTail = false;

    // This frame
    std::optional<ReplayTransition> _transition;
    float _progress = 0, _playback = 0;
    EffectStrengths _effects;
    Grade _grade;
    engine::Ref<engine::Texture> _shownOverlay;
};

}  // namespace game
