#include "game/framework/ui/dialogs/dialogs_cfg.h"

#include "engine/types/type.h"

namespace VYRGames::UserInterface::Dialogs {

void DialogsCfg::Describe(engine::Type<DialogsCfg>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.DialogsCfg").Base<Config>();
    t.Field("m_animationPopupEnter", &DialogsCfg::m_animationPopupEnter);
    t.Field("m_animationPopupExit", &DialogsCfg::m_animationPopupExit);
    t.Field("m_confirmDialog", &DialogsCfg::m_confirmDialog);
    t.Field("m_confirmDontShowAgainDialog", &DialogsCfg::m_confirmDontShowAgainDialog);
    t.Field("m_infoDialog", &DialogsCfg::m_infoDialog);
    t.Field("m_threeChoiceDialog", &DialogsCfg::m_threeChoiceDialog);
    t.Field("m_spinnerDialog", &DialogsCfg::m_spinnerDialog);
    t.Field("m_cancelableSpinnerDialog", &DialogsCfg::m_cancelableSpinnerDialog);
    t.Field("m_listSelectionDialog", &DialogsCfg::m_listSelectionDialog);
    t.Field("m_textInputDialog", &DialogsCfg::m_textInputDialog);
}

}  // namespace VYRGames::UserInterface::Dialogs
