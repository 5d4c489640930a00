#include "game/editor/placement/asset_drag_button.h"

#include "engine/types/type.h"
#include "game/editor/inspector/controls/inspector_control.h"
#include "game/editor/viewport/selection.h"

using namespace engine;
using namespace engine::ui::canvas;

namespace game {

template <class H> void AssetDragButtonBase::PassUp(void (H::*call)(PointerEvent&), PointerEvent& event) {
    if (const Transform* parent = GetTransform().Parent()) SendUp(parent->GetObject(), call, event);
}

void AssetDragButtonBase::OnBeginDrag(PointerEvent& event) {
    if (!Data() || !Data()->IsValid()) {
        Log::Error("Unable to begin dragging asset; no asset has been assigned.", this);
    } else if (!activator) {
        Log::Error("Unable to begin dragging asset as activator is not set.", this);
    } else if (event.button == PointerEvent::Button::Left) {
        gesture_ = Gesture::Undecided;
        initialDragData_ = Data();
        dragStartPosition_ = event.pressPosition;
        earlyInputConsumptionToken_ = PointerToken::Create(PointerDescription::FromPointerEvent(&event));
        event.used = true;
        Selection::ClearSelection();
        OnDragStarted();
    }
    PassUp(&BeginDragHandler::OnBeginDrag, event);
}

void AssetDragButtonBase::OnDrag(PointerEvent& event) {
    if (gesture_ == Gesture::Undecided) Decide(event.position);
    const bool overOtherUi = event.hit.object && !event.hit.object->GetTransform().IsUnder(GetTransform());
    if (gesture_ == Gesture::PropDrag && !overOtherUi) HandOver(event);

    if (gesture_ == Gesture::HandedOver) {
        if (activator->IsDragging()) activator->UpdateDragPosition(event.position);
        event.used = true;
    } else if (gesture_ != Gesture::PropDrag) {
        PassUp(&DragHandler::OnDrag, event);
    }
}

void AssetDragButtonBase::Decide(Vec2 position) {
    const Vec2 inches = (position - dragStartPosition_) / Screen::Dpi();
    if (std::abs(inches.x) > HorizontalDragThresholdInches) {
        gesture_ = Gesture::PropDrag;
    } else if (std::abs(inches.y) > VerticalScrollThresholdInches) {
        gesture_ = Gesture::Scroll;
        earlyInputConsumptionToken_.UnlockInput();
    }
}

void AssetDragButtonBase::HandOver(PointerEvent& event) {
    PassUp(&EndDragHandler::OnEndDrag, event);
    earlyInputConsumptionToken_.UnlockInput();
    activator->StartDrag(*initialDragData_, event.pointer);
    gesture_ = Gesture::HandedOver;
    event.canClick = false;
    OnDragBecameValid();
}

void AssetDragButtonBase::OnEndDrag(PointerEvent& event) {
    if (gesture_ == Gesture::HandedOver) {
        if (activator->IsDragging()) activator->UpdateDragPosition(event.position);
        event.used = true;
    } else {
        PassUp(&EndDragHandler::OnEndDrag, event);
    }
    EndDragIfStarted();
}

void AssetDragButtonBase::EndDragIfStarted() {
    earlyInputConsumptionToken_.UnlockInput();
    const bool handedOver = std::exchange(gesture_, Gesture::None) == Gesture::HandedOver;
    OnDragEnded();
    if (handedOver && activator && activator->IsDragging()) activator->EndDrag(false);
}

void AssetDragButtonBase::HandleClickEvent(PointerEvent& event) {
    if (event.dragging || event.button != PointerEvent::Button::Left || !activator || !Data()) return;
    activator->TapActivate(*Data());
    event.used = true;
}

void AssetDragButtonBase::Describe(Type<AssetDragButtonBase>& t) {
    t.Name("VYRGames.RuntimeEditor.AssetDragButtonBase").Base<AssetActivationButton>();
    t.Field("m_activator", &AssetDragButtonBase::activator);
}

void PropDragButton::OnAwake() {
    AssetDragButtonBase::OnAwake();
    SetDraggingVisuals(false);
}

void PropDragButton::SetDraggingVisuals(bool shown) {
    if (draggingVisuals) draggingVisuals->SetActive(shown);
}

void PropDragButton::OnDataChanged() {
    if (Data()) InspectorControl::Localize(nameText.Get(), LanguageKey::FromData(Data()->DisplayName()));
}

void PropDragButton::Describe(Type<PropDragButton>& t) {
    t.Name("VYRGames.RuntimeEditor.Props.PropDragButton").Base<AssetDragButtonBase>();
    t.Field("m_nameText", &PropDragButton::nameText);
    t.Field("m_draggingVisuals", &PropDragButton::draggingVisuals);
}

}  // namespace game
