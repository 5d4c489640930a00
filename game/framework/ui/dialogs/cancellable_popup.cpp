#include "game/framework/ui/dialogs/cancellable_popup.h"

using namespace engine;

namespace game {

static constexpr const char* kCancel = "cancel";

std::shared_ptr<CancellableDisplayPopupDialog> CancellableDisplayPopupDialog::CreateCancellableDisplayDialog(
    LanguageKey message, AssetKey document) {
    const auto made = std::make_shared<CancellableDisplayPopupDialog>();
    const auto cancel = [made] {
        made->isCancelled_ = true;
        made->cancelled_.Raise();
    };
    made->popup_ = PopupDialog::Show({
        .message = std::move(message),
        .busy = true,
        .buttons = {{.label = CommonKeys::Cancel, .pressed = cancel, .name = kCancel}},
        .backButton = 0,
        .document = document.Valid() ? std::move(document) : DialogsCfg::CancelableSpinnerDialogAsset(),
    });
    return made->popup_ ? made : nullptr;
}

void CancellableDisplayPopupDialog::OnDialogCancelled(Callback call) {
    if (popup_ || isCancelled_) return cancelled_.Add(std::move(call));
    if (call) call();
}
void CancellableDisplayPopupDialog::SetCancelButtonAvailable(bool available) {
    if (popup_) popup_->SetButtonAvailable(kCancel, available);
}
void CancellableDisplayPopupDialog::SetMessage(const LanguageKey& message) {
    if (popup_) popup_->SetMessage(message);
}
void CancellableDisplayPopupDialog::CloseDialog() {
    if (popup_) popup_->CloseDialog();
}

}  // namespace game
