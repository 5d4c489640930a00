// The two dialogs that all modes share.
#include "game/driving/hud/drive_controls.h"
#include "game/framework/core/delayed.h"
#include "game/framework/localization/language.h"
#include "game/screens/menus/confirm_dialog.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game::Generator {

static std::string Translated(std::string_view english) {
    return english.empty() ? "" : Language::GetTranslation(LanguageKey::FromData(english));
}

template <class Callback> static UIConfirm& Blank(Callback callBack) {
    UI::CloseInfo();
    UIConfirm& dialog = UIConfirm::Instance();
    dialog.SetEventDelegate(std::move(callBack));
    dialog.titleText = dialog.bodyText = dialog.okOnlyText = dialog.okText = dialog.cancelText = "";
    return dialog;
}

UIConfirm& UI::Confirm(std::function<void()> callBack, std::string_view title, std::string_view body, std::string_view ok) {
    UIConfirm& dialog = Blank(std::move(callBack));
    dialog.titleText = Translated(title);
    dialog.bodyText = Translated(body);
    dialog.okOnlyText = Translated(ok);
    dialog.SetVisibility(true);
    return dialog;
}

UIConfirm& UI::Confirm(std::function<void()> callBack, std::string_view title, Texture* image, Vec2 imageOffset,
                       std::string_view ok) {
    UIConfirm& dialog = Blank(std::move(callBack));
    dialog.titleText = title;
    dialog.okOnlyText = Translated(ok.empty() ? "OK" : ok);
    dialog.SetImage(imageOffset, image);
    if (UIButtonDrive* controls = UIButtonDrive::Instance()) controls->SetVisibility(false);
    dialog.SetVisibility(true);
    return dialog;
}

UIConfirm& UI::Confirm(std::function<void(bool)> callBack, std::string_view title, std::string_view body,
                       std::string_view ok, std::string_view cancel) {
    UIConfirm& dialog = Blank(std::move(callBack));
    dialog.titleText = Translated(title);
    dialog.bodyText = Translated(body);
    dialog.okText = Translated(ok);
    dialog.cancelText = Translated(cancel);
    dialog.SetVisibility(true);
    return dialog;
}

UIConfirmInfo& UI::Info(std::string_view message, std::string_view tip) {
    UIConfirm::Instance().SetVisibility(false);
    UIConfirmInfo& notice = UIConfirmInfo::Instance();
    notice.bodyText = Translated(message);
    notice.tipText = tip;
    notice.SetVisibility(true);
    return notice;
}

UIConfirmInfo& UI::Info(std::string_view message, std::function<void()> then, std::string_view tip) {
    GameModeMachine* const machine = GameModeMachine::Instance();
    if (!machine) throw InvalidOperation("There is no game mode machine");
    Delayed::Frames(*machine, 2, std::move(then));
    Delayed::Frames(*machine, 3, [] { CloseInfo(); });
    return Info(message, tip);
}

void UI::CloseInfo(bool locked) {
    UIConfirmInfo& notice = UIConfirmInfo::Instance();
    if (!locked || notice.bodyText != Language::GetRawTranslation("Finding Match...")) notice.SetVisibility(false);
}

}  // namespace game::Generator
