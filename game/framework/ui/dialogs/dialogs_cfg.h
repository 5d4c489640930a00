#pragma once

#include <string>

#include "game/framework/assets/asset_key.h"
#include "game/framework/core/config.h"

namespace VYRGames::UserInterface::Dialogs {

using namespace VYRFramework;

// Which documents DialogUtil shows. A key that is left empty means the usual one of that kind.
class DialogsCfg final : public Config {
public:
    // Classes of the style sheet: a popup sheds the first when it comes, and gets the second when it goes.
    static std::string PopupEnterAnimationName() { return Current().m_animationPopupEnter; }
    static std::string PopupExitAnimationName() { return Current().m_animationPopupExit; }

    static AssetKey ConfirmDialogAsset() { return Current().m_confirmDialog; }
    static AssetKey ConfirmDontShowAgainDialogAsset() { return Current().m_confirmDontShowAgainDialog; }
    static AssetKey InfoDialogAsset() { return Current().m_infoDialog; }
    static AssetKey ThreeChoiceDialogAsset() { return Current().m_threeChoiceDialog; }
    static AssetKey SpinnerDialogAsset() { return Current().m_spinnerDialog; }
    static AssetKey CancelableSpinnerDialogAsset() { return Current().m_cancelableSpinnerDialog; }
    static AssetKey ListSelectionDialogAsset() { return Current().m_listSelectionDialog; }
    static AssetKey TextInputDialogAsset() { return Current().m_textInputDialog; }

    static void Describe(engine::Type<DialogsCfg>&);

private:
    static const DialogsCfg& Current() { return Get<DialogsCfg>(); }

    std::string m_animationPopupEnter = "PopupEnter", m_animationPopupExit = "PopupExit";
    std::string m_confirmDialog, m_confirmDontShowAgainDialog, m_infoDialog, m_threeChoiceDialog, m_spinnerDialog,
        m_cancelableSpinnerDialog, m_listSelectionDialog, m_textInputDialog;
};

}  // namespace VYRGames::UserInterface::Dialogs

namespace game {
using namespace VYRGames::UserInterface::Dialogs;
}
