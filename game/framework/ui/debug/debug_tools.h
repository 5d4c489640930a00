#pragma once

#include <deque>

#include "engine/core/curve.h"
#include "engine/core/shapes.h"
#include "engine/ui/event_system.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// A cursor that the left stick moves. For all interfaces it is the mouse, and B is its left button.
class DebugAnalogCursor final : public engine::ui::InputSource {
public:
    static DebugAnalogCursor& Create();  // it stays when the scene changes

    engine::Vec2 Position() const { return position_; }  // as shares of the screen
    engine::Vec2 ToScreenSpace(float width, float height) const { return position_ * engine::Vec2{width, height}; }
    engine::Ray GetViewportRay(const engine::Camera*) const;  // a zero ray if there is no camera

    bool MousePresent() const override { return true; }
    engine::Vec2 MousePosition() const override;
    bool Held(int mouseButton) const override;
    bool Pressed(int mouseButton) const override;
    bool Released(int mouseButton) const override;

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<DebugAnalogCursor>&);

private:
    engine::Vec2 position_{0.5f, 0.5f};
    engine::Ref<canvas::Image> cursorSprite_;
};

// Draws the last seconds of a value as a curve, for debugging.
class QuickValueGrapher final : public engine::Behaviour {
public:
    static QuickValueGrapher& Create(float bufferDuration, bool useUnscaledTime);  // it stays across scenes

    void AddSample(float);

    static void Describe(engine::Type<QuickValueGrapher>&);

private:
    std::deque<std::pair<double, float>> samples_;
    float bufferDuration_ = 0;
    bool useUnscaledTime_ = false;
    engine::Curve displayCurve_;  // the samples; its times begin at 0
};

}  // namespace game
