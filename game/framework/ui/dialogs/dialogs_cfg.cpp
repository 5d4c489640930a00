#include "game/framework/ui/dialogs/dialogs_cfg.h"

#include "engine/types/type.h"

namespace game {

void DialogsCfg::Describe(engine::Type<DialogsCfg>& t) {
    t.Name("VYRGames.UserInterface.Dialogs.DialogsCfg").Base<Config>();
    t.Field("m_animationPopupEnter", &DialogsCfg::animationPopupEnter_);
    t.Field("m_animationPopupExit", &DialogsCfg::animationPopupExit_);
    t.Field("m_confirmDialog", &DialogsCfg::confirmDialog_);
    t.Field("m_confirmDontShowAgainDialog", &DialogsCfg::confirmDontShowAgainDialog_);
    t.Field("m_infoDialog", &DialogsCfg::infoDialog_);
    t.Field("m_threeChoiceDialog", &DialogsCfg::threeChoiceDialog_);
    t.Field("m_spinnerDialog", &DialogsCfg::spinnerDialog_);
    t.Field("m_cancelableSpinnerDialog", &DialogsCfg::cancelableSpinnerDialog_);
    t.Field("m_listSelectionDialog", &DialogsCfg::listSelectionDialog_);
    t.Field("m_textInputDialog", &DialogsCfg::textInputDialog_);
}

}  // namespace game
