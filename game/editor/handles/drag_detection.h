#pragma once

#include "engine/scene/wired_event.h"
#include "engine/ui/canvas/handlers.h"
#include "game/framework/core/token_bucket.h"

namespace game {

// Stands beside a handle. All of them together tell whether the player is dragging any.
class DragHandleDetector final : public engine::Behaviour,
                                 public engine::ui::canvas::BeginDragHandler,
                                 public engine::ui::canvas::EndDragHandler,
                                 public engine::ui::canvas::PointerUpHandler {
    static inline constinit TokenBucket activeHandles_;

public:
    static bool IsHandleActive() { return activeHandles_.AnyTokensActive(); }
    static inline constinit engine::Event<bool>& onStateChange = activeHandles_.onStateChanged;

    void OnBeginDrag(engine::ui::canvas::PointerEvent&) override { dragged_ = activeHandles_.ObtainToken(); }
    void OnEndDrag(engine::ui::canvas::PointerEvent&) override { dragged_.Dispose(); }

    // If the drag was broken off, there is no other event at its end.
    void OnPointerUp(engine::ui::canvas::PointerEvent&) override { dragged_.Dispose(); }
    void OnDisable() override { dragged_.Dispose(); }

    static void Describe(engine::Type<DragHandleDetector>&);

private:
    TokenBucket::Token dragged_;
};

// Stands beside a slider, and tells its value when it is grabbed and when it is let go.
class SliderDrag final : public engine::Behaviour,
                         public engine::ui::canvas::PointerDownHandler,
                         public engine::ui::canvas::PointerUpHandler {
public:
    engine::WiredEvent<float> onDragStart, onDragEnd;

    float SliderValue() const;

    void OnPointerDown(engine::ui::canvas::PointerEvent&) override { onDragStart.Raise(SliderValue()); }
    void OnPointerUp(engine::ui::canvas::PointerEvent&) override { onDragEnd.Raise(SliderValue()); }

    static void Describe(engine::Type<SliderDrag>&);
};

}  // namespace game
