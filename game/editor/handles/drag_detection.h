#pragma once

#include "engine/scene/wired_event.h"
#include "engine/ui/canvas/handlers.h"
#include "game/framework/core/token_bucket.h"

namespace VYRGames::RuntimeEditor {

// Stands beside a handle. All of them together tell whether the player is dragging any.
class DragHandleDetector final : public engine::Behaviour,
                                 public engine::ui::canvas::BeginDragHandler,
                                 public engine::ui::canvas::EndDragHandler,
                                 public engine::ui::canvas::PointerUpHandler {
    static inline constinit TokenBucket s_activeHandles;

public:
    static bool IsHandleActive() { return s_activeHandles.AnyTokensActive(); }
    static inline constinit engine::Event<bool>& OnStateChange = s_activeHandles.OnStateChanged;

    void OnBeginDrag(engine::ui::canvas::PointerEvent&) override { m_dragged = s_activeHandles.ObtainToken(); }
    void OnEndDrag(engine::ui::canvas::PointerEvent&) override { m_dragged.Dispose(); }

    // A drag that was broken off has no end of its own.
    void OnPointerUp(engine::ui::canvas::PointerEvent&) override { m_dragged.Dispose(); }
    void OnDisable() override { m_dragged.Dispose(); }

    static void Describe(engine::Type<DragHandleDetector>&);

private:
    TokenBucket::Token m_dragged;
};

// Stands beside a slider, and tells its value when it is grabbed and when it is let go.
class SliderDrag final : public engine::Behaviour,
                         public engine::ui::canvas::PointerDownHandler,
                         public engine::ui::canvas::PointerUpHandler {
public:
    engine::WiredEvent<float> OnDragStart, OnDragEnd;

    float SliderValue() const;

    void OnPointerDown(engine::ui::canvas::PointerEvent&) override { OnDragStart.Raise(SliderValue()); }
    void OnPointerUp(engine::ui::canvas::PointerEvent&) override { OnDragEnd.Raise(SliderValue()); }

    static void Describe(engine::Type<SliderDrag>&);
};

}  // namespace VYRGames::RuntimeEditor
