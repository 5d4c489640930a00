#include "game/editor/handles/selection_handle.h"

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/selection.h"

using namespace engine;
using Button = ui::canvas::PointerEvent::Button;

namespace VYRGames::RuntimeEditor::Handles {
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
    m_wasDeemedUnavailable = validation.IsInvalid;
}

void SelectionHandleBase::Press() {
    if (!ActiveAndEnabled() || !IsInteractable()) return;
    m_clickEvent.Raise();
    OnPressed();
}

void SelectionHandleBase::OnPointerClick(canvas::PointerEvent& event) {
    if (event.button == Button::Left && !event.dragging) Press();
}

void SelectionHandleBase::OnPointerDown(canvas::PointerEvent& event) {
    Selectable::OnPointerDown(event);
    if (event.button == Button::Left && ActiveAndEnabled() && IsInteractable()) m_pointerDownEvent.Raise();
}

void SelectionHandleBase::Describe(Type<SelectionHandleBase>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.SelectionHandleBase").Base<Selectable>();
    t.Field("m_clickEvent", &SelectionHandleBase::m_clickEvent);
    t.Field("m_pointerDownEvent", &SelectionHandleBase::m_pointerDownEvent);
}

void SelectionDragHandleBase::OnEnable() {
    SelectionHandleBase::OnEnable();
    m_enabledFrameTime = Time::Unscaled();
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
    m_isDragging = true;
    m_isResumed = m_enabledFrameTime >= event.clickTime;
    SafeInvoke(m_onDragStarted);
    if (!m_isResumed) m_dragStartOffset = event.pressPosition - Flat(GetTransform().Position());
    BeginDrag(event.position - m_dragStartOffset);
    if (event.delta != Vec2{}) Drag(event.position - m_dragStartOffset, event.delta);
}

void SelectionDragHandleBase::OnDrag(canvas::PointerEvent& event) {
    if (!m_isDragging || !IsInteractable() || !IsOnScreen(event.position)) {
        event.dragging = false;
        Finish(true);
    } else if (event.delta != Vec2{}) {
        Drag(event.position - m_dragStartOffset, event.delta);
    }
}

void SelectionDragHandleBase::Finish(bool cancelled) {
    if (!std::exchange(m_isDragging, false)) return;
    m_isResumed = false;
    EndDrag(cancelled);
    SafeInvoke(m_onDragEnded);
}

void SelectionDragHandleBase::Describe(Type<SelectionDragHandleBase>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.SelectionDragHandleBase").Base<SelectionHandleBase>();
    t.Field("m_onDragStarted", &SelectionDragHandleBase::m_onDragStarted);
    t.Field("m_onDragEnded", &SelectionDragHandleBase::m_onDragEnded);
}

}  // namespace VYRGames::RuntimeEditor::Handles
