#include "game/editor/inspector/controls/popup_control.h"

#include "engine/input/input.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/viewport/object_selector.h"

using namespace engine;

namespace game {

void InspectorPopup::OnAwake() {
    applyButton->clicked.Add(this, &InspectorPopup::Apply);
    cancelButton->clicked.Add(this, &InspectorPopup::Cancel);
}

static bool PressesBack() { return Input::Pressed(Key::Escape) || Input::Pressed(Key::PadB); }

bool InspectorPopup::CloseOpenList() {
    for (canvas::Dropdown* dropdown : Find::All<canvas::Dropdown>()) {
        if (!dropdown->IsOpen()) continue;
        if (PressesBack()) dropdown->Close();
        return true;
    }
    return Find::First<InspectorPopup>() != nullptr;
}

void InspectorPopup::OnUpdate() {
    if (PressesBack()) Cancel();
}

void PopupControl::OnAwake() { button->clicked.Add(this, &PopupControl::Open); }

void PopupControl::OnDisable() {
    InspectorControl::OnDisable();
    if (popup_) RevertValue();
    Close();
}

bool PopupControl::ShowWhetherEqual() {
    const bool equal = CompareValues();
    previewImage->GetObject().SetActive(equal);
    previewImageMulti->GetObject().SetActive(!equal);
    return equal;
}

void PopupControl::Open() {
    Close();
    popup_ = AssetsAPI::Instantiate<InspectorPopup>(popupAssetKey);
    popup_->title->text = nameText->text;
    popup_->title->style.fromRight = nameText->style.fromRight;
    popup_->onApply.Add(this, &PopupControl::Apply);
    popup_->onCancel.Add(this, &PopupControl::Cancel);
    Prepare(*popup_);
    selectionLockToken_ = ObjectSelector::LockSelection();
    TellInUse(true);
}

void PopupControl::Apply() {
    CommitChanges();
    Close();
}

void PopupControl::Cancel() {
    RevertValue();
    Close();
}

void PopupControl::Close() {
    if (popup_.IsNull()) return;
    if (InspectorPopup* const popup = std::exchange(popup_, nullptr).Get()) DestroyNow(&popup->GetObject());
    selectionLockToken_.Dispose();
    TellInUse(false);
}

void InspectorPopup::Describe(Type<InspectorPopup>& t) {
    t.Name("InspectorPopup").Base<Behaviour>();
    t.Field("m_title", &InspectorPopup::title);
    t.Field("m_applyButton", &InspectorPopup::applyButton);
    t.Field("m_cancelButton", &InspectorPopup::cancelButton);
}

void PopupControl::Describe(Type<PopupControl>& t) {
    t.Name("InspectorPopupControl").Base<InspectorMemberControl>();
    t.Field("m_button", &PopupControl::button);
    t.Field("m_previewImage", &PopupControl::previewImage);
    t.Field("m_previewImageMulti", &PopupControl::previewImageMulti);
    t.Field("m_popupAssetKey", &PopupControl::popupAssetKey);
}

}  // namespace game
