#include "game/editor/inspector/controls/popup_control.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/viewport/object_selector.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {

void InspectorPopup::OnAwake() {
    m_applyButton->clicked.Add(this, &InspectorPopup::Apply);
    m_cancelButton->clicked.Add(this, &InspectorPopup::Cancel);
}

void PopupControl::OnAwake() { m_button->clicked.Add(this, &PopupControl::Open); }

void PopupControl::OnDisable() {
    InspectorControl::OnDisable();
    if (m_popup) RevertValue();
    Close();
}

bool PopupControl::ShowWhetherEqual() {
    const bool equal = CompareValues();
    m_previewImage->GetObject().SetActive(equal);
    m_previewImageMulti->GetObject().SetActive(!equal);
    return equal;
}

void PopupControl::Open() {
    Close();
    m_popup = AssetsAPI::Instantiate<InspectorPopup>(m_popupAssetKey);
    m_popup->m_title->text = m_nameText->text;
    m_popup->OnApply.Add(this, &PopupControl::Apply);
    m_popup->OnCancel.Add(this, &PopupControl::Cancel);
    Prepare(*m_popup);
    m_selectionLockToken = ObjectSelector::LockSelection();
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
    if (m_popup.IsNull()) return;
    if (InspectorPopup* const popup = std::exchange(m_popup, nullptr).Get()) DestroyNow(&popup->GetObject());
    m_selectionLockToken.Dispose();
    TellInUse(false);
}

void InspectorPopup::Describe(Type<InspectorPopup>& t) {
    t.Name("InspectorPopup").Base<Behaviour>();
    t.Field("m_title", &InspectorPopup::m_title);
    t.Field("m_applyButton", &InspectorPopup::m_applyButton);
    t.Field("m_cancelButton", &InspectorPopup::m_cancelButton);
}

void PopupControl::Describe(Type<PopupControl>& t) {
    t.Name("InspectorPopupControl").Base<InspectorMemberControl>();
    t.Field("m_button", &PopupControl::m_button);
    t.Field("m_previewImage", &PopupControl::m_previewImage);
    t.Field("m_previewImageMulti", &PopupControl::m_previewImageMulti);
    t.Field("m_popupAssetKey", &PopupControl::m_popupAssetKey);
}

}  // namespace VYRGames::RuntimeEditor::Inspector
