#pragma once

#include "engine/scene/wired_event.h"
#include "engine/ui/canvas/selectable.h"
#include "game/framework/core/validation.h"
#include "game/framework/ui/canvas_names.h"

// Small controls on a canvas that stand around the selection and act on it.
namespace game {

namespace canvas = engine::ui::canvas;

// Says whether a handle may be used on the selection. Asked whenever that changes, if it stands beside the handle.
class IHandleValidator {
public:
    virtual ~IHandleValidator() = default;
    virtual void ValidateSelection(ValidationArgs&) const = 0;
};

class SelectionHandleBase : public canvas::Selectable, public canvas::PointerClickHandler {
public:
    engine::WiredEvent<> clickEvent, pointerDownEvent;

    virtual bool Available() const { return !wasDeemedUnavailable_; }  // false: it is greyed out
    void Press();

    void OnAwake() override;
    void OnPointerClick(canvas::PointerEvent&) override;
    void OnPointerDown(canvas::PointerEvent&) override;

    static void Describe(engine::Type<SelectionHandleBase>&);

protected:
    virtual void OnPressed() {}

private:
    void CheckAvailability();
    void ShowAvailability() { interactable = Available(); }

    bool wasDeemedUnavailable_ = false;
};

// A handle that can be dragged. The drag is cancelled when the pointer leaves the screen, when the window loses the focus,
// and when the handle goes or is no longer available.
class SelectionDragHandleBase : public SelectionHandleBase,
                                public canvas::BeginDragHandler,
                                public canvas::DragHandler,
                                public canvas::EndDragHandler {
public:
    engine::WiredEvent<> onDragStarted, onDragEnded;

    bool IsDragging() const { return isDragging_; }
    bool IsCurrentDragEventResumed() const { return isResumed_; }  // it was pressed before the handle was last enabled

    void OnEnable() override;
    void OnDisable() override;
    void OnApplicationFocus(bool focused) override;
    void OnBeginDrag(canvas::PointerEvent&) override;
    void OnDrag(canvas::PointerEvent&) override;
    void OnEndDrag(canvas::PointerEvent&) override { Finish(false); }

    static void Describe(engine::Type<SelectionDragHandleBase>&);

protected:
    // The position is where the middle of the handle would be on the screen, had it followed the pointer.
    virtual void BeginDrag(engine::Vec2 position) = 0;
    virtual void Drag(engine::Vec2 position, engine::Vec2 delta) = 0;
    virtual void EndDrag(bool cancelled) = 0;

private:
    void Finish(bool cancelled);

    bool isDragging_ = false, isResumed_ = false;
    engine::Vec2 dragStartOffset_;
    double enabledFrameTime_ = 0;
};

}  // namespace game
