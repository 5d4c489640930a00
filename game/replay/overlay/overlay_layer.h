#pragma once

#include <memory>
#include <optional>

#include "engine/core/shapes.h"
#include "engine/core/turns.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Texture;
}

namespace game {

class ReplayCamera;
class ReplayCompositor;
class ReplayPlayer;

// Draws the graphics of a replay into a texture, which the compositor lays over the picture. Times, places, sizes and
// colours of overlays are read in each frame; any other change of the edit's graphics builds them anew.
class ReplayOverlayLayer final : public engine::Behaviour {
public:
    ReplayOverlayLayer();
    ~ReplayOverlayLayer() override;

    // Adds the layer to the compositor's object
    static ReplayOverlayLayer& Attach(ReplayPlayer&, ReplayCamera&, ReplayCompositor&);

    bool IsReady() const;                  // all that the edit asks for is loaded and built
    int MissingStickers() const;           // how many stickers couldn't be loaded. Only valid when IsReady
    engine::Texture* StingerLogo() const;  // nullptr: none
    engine::Texture* LogoFor(const std::string& logo) const;  // nullptr: none, or it is still loading

    // Where a graphic of the edit stands, before it is turned. The picture is 1080 high. Nothing until it is built.
    std::optional<engine::Rect> PlaceOf(int overlay) const;

    void OnLateUpdate() override;
    void OnDestroy() override;

    static constexpr int kOrder = engine::Order::kReplayOverlay;
    static void Describe(engine::Type<ReplayOverlayLayer>&);

private:
    class Canvas;
    std::unique_ptr<Canvas> canvas_;
    engine::Ref<ReplayPlayer> player_;
    engine::Ref<ReplayCompositor> compositor_;
};

}  // namespace game
