#include "game/framework/ui/input/navigation_input_module.h"

#include <fmt/format.h>

#include "engine/core/time.h"
#include "engine/input/action.h"
#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/selectable.h"
#include "game/framework/scene/hierarchy.h"

using namespace engine;

namespace game {

void LogSelection(std::string_view what) {
    if (const SceneObject* selected = canvas::EventData().Selected())
        Log::Info(fmt::format("[UI] {} {}", what, GetHierarchyPath(selected->GetTransform())));
}

// ---- Actions, and whether this module is in charge

void NavigationInputModule::Refresh() {
    if (names_.Changed(horizontalAxis, verticalAxis, submitButton, cancelButton) || !horizontal_) {
        horizontal_ = &Input::Named(horizontalAxis), vertical_ = &Input::Named(verticalAxis);
        submit_ = &Input::Named(submitButton), cancel_ = &Input::Named(cancelButton);
    }
    if (!System().focused) return EndDrags();
    lastMousePosition_ = std::exchange(mousePosition_, Source().MousePosition());
    if (System().Selected()) lastSelected_ = System().Selected();
}

bool NavigationInputModule::ShouldActivate() const {
    if (!PointerInputModule::ShouldActivate()) return false;
    return forceModuleActive || submit_->Pressed() || cancel_->Pressed() || RawMove() != Vec2() ||
           mousePosition_ != lastMousePosition_ || Source().Pressed(0) || Source().TouchCount() > 0;
}
void NavigationInputModule::Activate() {
    if (System().focused) PointerInputModule::Activate();
}
void NavigationInputModule::Deactivate() {
    PointerInputModule::Deactivate();
    System().Select(nullptr);
}

// ---- Pointers

void NavigationInputModule::ProcessMove(canvas::PointerEvent& event) {
    PointerInputModule::ProcessMove(event);
    if (event.pointer < 0) currentFocusedObject_ = event.hit.object;
    if (event.hit.object) canvas::Send(*event.hit.object, &IPointerHoverHandler::OnPointerHover, event);
}

NavigationInputModule::Ending NavigationInputModule::Release(canvas::PointerEvent& event) {
    const bool isFinger = event.pointer >= 0, wasDragging = event.dragging;
    if (isFinger && touchClickFrame_ == Time::Frame()) event.canClick = false;
    const Ending ending = PointerInputModule::Release(event);
    if (ending == Ending::Click) LogSelection("Click");
    if (ending == Ending::Click && isFinger) touchClickFrame_ = Time::Frame();
    if (ending == Ending::Drop && !isFinger) LogSelection("Drop");
    if (wasDragging && isFinger) LogSelection("Drag");
    return ending;
}

// ---- Keys and pads

void NavigationInputModule::Navigate() {
    if (SendMove()) return;
    canvas::EventData data;
    if (SceneObject* selected = System().Selected(); selected && submit_->Pressed())
        canvas::Send(*selected, &canvas::SubmitHandler::OnSubmit, data);
    if (SceneObject* selected = System().Selected(); selected && cancel_->Pressed())
        canvas::Send(*selected, &canvas::CancelHandler::OnCancel, data);
}

// A stick that has just left its middle counts as a whole step.
Vec2 NavigationInputModule::RawMove() const {
    const auto read = [](const Action& axis) {
        return axis.Pressed() && axis.Raw() ? std::copysign(1.f, axis.Raw()) : axis.Raw();
    };
    return {read(*horizontal_), read(*vertical_)};
}

bool NavigationInputModule::IsMoveDue(Vec2 move) const {
    if (horizontal_->Pressed() || vertical_->Pressed()) return true;
    const bool isSecond = Dot(move, lastMoveVector_) > 0 && consecutiveMoveCount_ == 1;
    return Time::Unscaled() > prevActionTime_ + double(isSecond ? repeatDelay : 1 / inputActionsPerSecond);
}

bool NavigationInputModule::SendMove() {
    canvas::MoveEvent event;
    event.move = RawMove();
    event.direction = canvas::DirectionOf(event.move);
    if (event.move != Vec2() && !IsMoveDue(event.move)) return false;
    if (event.direction == canvas::Direction::None) {
        consecutiveMoveCount_ = 0;
        return false;
    }
    consecutiveMoveCount_ = Dot(event.move, lastMoveVector_) > 0 ? consecutiveMoveCount_ + 1 : 1;
    prevActionTime_ = Time::Unscaled();
    lastMoveVector_ = event.move;

    SceneObject* const selected = System().Selected();
    if (selected && selected->ActiveInHierarchy()) canvas::Send(*selected, &canvas::MoveHandler::OnMove, event);
    else SelectAgain(event.direction);
    return event.used;
}

// A click beside everything ends the selection, and so does a control that locks itself. Keys must still work then.
void NavigationInputModule::SelectAgain(canvas::Direction direction) {
    canvas::Selectable* next =
        lastSelected_ && lastSelected_->ActiveInHierarchy() ? lastSelected_->Get<canvas::Selectable>() : nullptr;
    if (next && !next->IsReachable()) next = next->Find(direction);
    if (next) System().Select(&next->GetObject());
    else SelectFirst();
}

void NavigationInputModule::Describe(Type<NavigationInputModule>& t) {
    t.Name("VYRFramework.NavigationInputModule").Base<PointerInputModule>();
    t.Field("horizontalAxis", &NavigationInputModule::horizontalAxis);
    t.Field("verticalAxis", &NavigationInputModule::verticalAxis);
    t.Field("submitButton", &NavigationInputModule::submitButton);
    t.Field("cancelButton", &NavigationInputModule::cancelButton);
    t.Field("inputActionsPerSecond", &NavigationInputModule::inputActionsPerSecond);
    t.Field("repeatDelay", &NavigationInputModule::repeatDelay);
    t.Field("forceModuleActive", &NavigationInputModule::forceModuleActive);
}

}  // namespace game
