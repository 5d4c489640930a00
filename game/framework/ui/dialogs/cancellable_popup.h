#pragma once

#include <memory>

#include "game/framework/ui/dialogs/popup_dialog.h"

namespace game {

// A wheel, a message and a way out, for work that can be cancelled at some times and not at others. Whoever does the work
// closes the popup at its end. Where a player may always cancel, DialogUtil::ShowCancelableSpinner is simpler.
// Main thread only.
class CancellableDisplayPopupDialog {
public:
    // nullptr: there is no such document. An invalid key means the usual one.
    static std::shared_ptr<CancellableDisplayPopupDialog> CreateCancellableDisplayDialog(LanguageKey message,
                                                                                         AssetKey document = {});

    void OnDialogCancelled(Callback);  // called at once if the popup was cancelled or is gone
    bool IsCancelled() const { return isCancelled_; }
    void SetCancelButtonAvailable(bool);

    void SetMessage(const LanguageKey&);
    void CloseDialog();  // closes the popup without counting as a cancel

private:
    engine::Ref<PopupDialog> popup_;
    Farewell cancelled_;
    bool isCancelled_ = false;
};

}  // namespace game
