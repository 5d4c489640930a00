#pragma once

#include "game/editor/inspector/controls/member_control.h"
#include "game/framework/core/token_bucket.h"

namespace game {

// A window in which a value is tried out. It reports Apply and Cancel, and its owner closes it.
class InspectorPopup : public engine::Behaviour {
public:
    engine::Ref<canvas::Label> title;
    engine::Ref<canvas::Button> applyButton, cancelButton;

    engine::Event<> onApply, onCancel;

    // For code that handles Escape or a pad's B in the editor: closes an open list, and returns whether there was a list or
    // a popup window to close first. Call it each frame. The window closes itself.
    static bool CloseOpenList();

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<InspectorPopup>&);

private:
    void Apply() { onApply.Raise(); }
    void Cancel() { onCancel.Raise(); }
};

// A row that opens such a window. What is tried there is pending until Apply; any other end takes it back. Clicks into the
// level select nothing meanwhile.
class PopupControl : public InspectorMemberControl {
public:
    engine::Ref<canvas::Button> button;
    engine::Ref<canvas::Image> previewImage, previewImageMulti;  // the second stands for values that differ
    std::string popupAssetKey;

    void OnAwake() override;
    void OnDisable() override;
    static void Describe(engine::Type<PopupControl>&);

protected:
    virtual void Prepare(InspectorPopup&) = 0;
    InspectorPopup* Popup() const { return popup_.Get(); }  // nullptr: it is closed
    bool ShowWhetherEqual();

private:
    void OnCancelPendingInput() override { Close(); }
    void Open();
    void Apply();
    void Cancel();
    void Close();

    engine::Ref<InspectorPopup> popup_;
    TokenBucket::Token selectionLockToken_;
};

}  // namespace game
