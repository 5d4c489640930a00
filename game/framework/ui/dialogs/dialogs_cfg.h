#pragma once

#include <string>

#include "game/framework/assets/asset_key.h"
#include "game/framework/core/config.h"

namespace game {

// Which documents DialogUtil shows. A key that is left empty means the usual one of that kind.
class DialogsCfg final : public Config {
public:
    // Classes of the style sheet: a popup loses the first one when it appears, and gets the second one when it closes.
    static std::string PopupEnterAnimationName() { return Current().animationPopupEnter_; }
    static std::string PopupExitAnimationName() { return Current().animationPopupExit_; }

    static AssetKey ConfirmDialogAsset() { return Current().confirmDialog_; }
    static AssetKey ConfirmDontShowAgainDialogAsset() { return Current().confirmDontShowAgainDialog_; }
    static AssetKey InfoDialogAsset() { return Current().infoDialog_; }
    static AssetKey ThreeChoiceDialogAsset() { return Current().threeChoiceDialog_; }
    static AssetKey SpinnerDialogAsset() { return Current().spinnerDialog_; }
    static AssetKey CancelableSpinnerDialogAsset() { return Current().cancelableSpinnerDialog_; }
    static AssetKey ListSelectionDialogAsset() { return Current().listSelectionDialog_; }
    static AssetKey TextInputDialogAsset() { return Current().textInputDialog_; }

    static void Describe(engine::Type<DialogsCfg>&);

private:
    static const DialogsCfg& Current() { return Get<DialogsCfg>(); }

    std::string animationPopupEnter_ = "PopupEnter", animationPopupExit_ = "PopupExit";
    std::string confirmDialog_, confirmDontShowAgainDialog_, infoDialog_, threeChoiceDialog_, spinnerDialog_,
        cancelableSpinnerDialog_, listSelectionDialog_, textInputDialog_;
};

}  // namespace game
