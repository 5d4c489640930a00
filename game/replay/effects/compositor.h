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
    void Bind(ReplayPlayer&, ReplayCamera&);  // call it once. Also adds the overlay layer

    engine::Ref<engine::Texture> overlay;  // the graphics of this frame, multiplied by their opacity; null: none shows
    bool compositeOverlay = true;
    float focusDistance = 10;         // metres
    std::optional<bool> highQuality;  // none: high quality only while the camera draws into a texture

    ReplayOverlayLayer* OverlayLayer() const;

    // The texture for the shot that a transition leaves. That shot must be drawn into it in each frame of the transition, or
    // the transition starts from black.
    engine::RenderTexture& Outgoing();

    void OnImage(const engine::RenderTexture& from, engine::RenderTexture& to) override;
    void OnDestroy() override;
    static void Describe(engine::Type<ReplayCompositor>&);

private:
    void Prepare();
    void ChooseTransition();
    const engine::Texture& Held(const engine::Texture& live);
    const engine::Texture& Transitioned(const engine::Texture&);

    engine::Ref<engine::Camera> camera_;
    engine::Ref<ReplayPlayer> player_;
    engine::Ref<ReplayOverlayLayer> overlayLayer_;
    engine::Subscription beforeRender_;
    bool hadDepth_ = false;
    std::optional<ReplayPasses> passes_;

    OwnedTexture outgoing_{"ReplayOutgoing"};
    int64_t outgoingFrame_ = -1;
    OwnedTexture held_{"ReplayHeld"};  // the first picture of a freeze or shatter
    std::optional<ReplayEffectRegion> heldRegion_;
    OwnedTexture tail_{"ReplayTail"};  // the last picture before time jumps: into or out of an instant replay or a teaser
    bool keepTail_ = false, fromTail_ = false;

    // State of this frame
    std::optional<ReplayTransition> transition_;
    float progress_ = 0, playback_ = 0;
    EffectStrengths effects_;
    Grade grade_;
    engine::Ref<engine::Texture> shownOverlay_;
};

}  // namespace game
