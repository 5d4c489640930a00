#pragma once

#include "game/editor/inspector/controls/member_control.h"
#include "game/framework/core/token_bucket.h"

namespace VYRGames::RuntimeEditor::Inspector {

// A window in which a value is tried out. It reports its two ways out; its owner closes it.
class InspectorPopup : public engine::Behaviour {
public:
    engine::Ref<canvas::Label> m_title;
    engine::Ref<canvas::Button> m_applyButton, m_cancelButton;

    engine::Event<> OnApply, OnCancel;

    void OnAwake() override;
    static void Describe(engine::Type<InspectorPopup>&);

private:
    void Apply() { OnApply.Raise(); }
    void Cancel() { OnCancel.Raise(); }
};

// A row that opens such a window. What is tried there is pending until Apply; any other end takes it back. Clicks into the
// level select nothing meanwhile.
class PopupControl : public InspectorMemberControl {
public:
    engine::Ref<canvas::Button> m_button;
    engine::Ref<canvas::Image> m_previewImage, m_previewImageMulti;  // the second stands for values that differ
    std::string m_popupAssetKey;

    void OnAwake() override;
    void OnDisable() override;
    static void Describe(engine::Type<PopupControl>&);

protected:
    virtual void Prepare(InspectorPopup&) = 0;
    InspectorPopup* Popup() const { return m_popup.Get(); }  // nullptr: it is closed
    bool ShowWhetherEqual();

private:
    void OnCancelPendingInput() override { Close(); }
    void Open();
    void Apply();
    void Cancel();
    void Close();

    engine::Ref<InspectorPopup> m_popup;
    TokenBucket::Token m_selectionLockToken;
};

}  // namespace VYRGames::RuntimeEditor::Inspector
