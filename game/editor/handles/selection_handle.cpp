#include "game/editor/handles/selection_handle.h"

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/selection.h"

using namespace engine;
using Button = ui::canvas::PointerEvent::Button;

namespace game {
namespace {

void SafeInvoke(const WiredEvent<>& event) {
    try {
        event.Raise();
    } catch (...) {
        Log::Exception(std::current_exception());
    }
}

}  // namespace

void SelectionHandleBase::OnAwake() {
    Selectable::OnAwake();
    canvas::Canvas::beforeRender.Add(this, &SelectionHandleBase::ShowAvailability);
    Selection::OnSelectionChanged.Add(this, &SelectionHandleBase::CheckAvailability);
    if (Selection::AnyObjectsSelected()) CheckAvailability();
}

void SelectionHandleBase::CheckAvailability() {
    ValidationArgs validation;
    for (const IHandleValidator* validator : GetAll<IHandleValidator>()) validator->ValidateSelection(validation);
    wasDeemedUnavailable_ = validation.isInvalid;
}

void SelectionHandleBase::Press() {
    if (!ActiveAndEnabled() || !IsInteractable()) return;
    clickEvent.Raise();
    OnPressed();
}

void SelectionHandleBase::OnPointerClick(canvas::PointerEvent& event) {
    if (event.button == Button::Left && !event.dragging) Press();
}

void SelectionHandleBase::OnPointerDown(canvas::PointerEvent& event) {
    Selectable::OnPointerDown(event);
    if (event.button == Button::Left && ActiveAndEnabled() && IsInteractable()) pointerDownEvent.Raise();
}

void SelectionHandleBase::Describe(Type<SelectionHandleBase>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.SelectionHandleBase").Base<Selectable>();
    t.Field("m_clickEvent", &SelectionHandleBase::clickEvent);
    t.Field("m_pointerDownEvent", &SelectionHandleBase::pointerDownEvent);
}

void SelectionDragHandleBase::OnEnable() {
    SelectionHandleBase::OnEnable();
    enabledFrameTime_ = Time::Unscaled();
}

void SelectionDragHandleBase::OnDisable() {
    SelectionHandleBase::OnDisable();
    Finish(true);
}

void SelectionDragHandleBase::OnApplicationFocus(bool focused) {
    if (!focused) Finish(true);
}

void SelectionDragHandleBase::OnBeginDrag(canvas::PointerEvent& event) {
    if (event.button != Button::Left || !IsInteractable()) return;
    isDragging_ = true;
    isResumed_ = enabledFrameTime_ >= event.clickTime;
    SafeInvoke(onDragStarted);
    if (!isResumed_) dragStartOffset_ = event.pressPosition - Flat(GetTransform().Position());
    BeginDrag(event.position - dragStartOffset_);
    if (event.delta != Vec2{}) Drag(event.position - dragStartOffset_, event.delta);
}

void SelectionDragHandleBase::OnDrag(canvas::PointerEvent& event) {
    if (!isDragging_ || !IsInteractable() || !IsOnScreen(event.position)) {
        event.dragging = false;
        Finish(true);
    } else if (event.delta != Vec2{}) {
        Drag(event.position - dragStartOffset_, event.delta);
    }
}

void SelectionDragHandleBase::Finish(bool cancelled) {
    if (!std::exchange(isDragging_, false)) return;
    isResumed_ = false;
    EndDrag(cancelled);
    SafeInvoke(onDragEnded);
}

void SelectionDragHandleBase::Describe(Type<SelectionDragHandleBase>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.SelectionDragHandleBase").Base<SelectionHandleBase>();
    t.Field("m_onDragStarted", &SelectionDragHandleBase::onDragStarted);
    t.Field("m_onDragEnded", &SelectionDragHandleBase::onDragEnded);
}

}  // namespace game
