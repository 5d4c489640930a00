#include "game/framework/ui/dialogs/dialog_util.h"

#include <algorithm>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/types/type.h"
#include "game/RuntimeEditor/scene_manager.h"

using namespace engine;

namespace game {
namespace {

const LanguageKey kOk("menu_ok", "OK"), kCancel("menu_cancel", "Cancel"), kConfirm("menu_confirm", "Yes"),
    kNo("menu_no", "No"), kRetry("retry", "TRY AGAIN"), kDiscard("Discard", "DISCARD");

const LanguageKey& Or(const LanguageKey& key, const LanguageKey& fallback) {
    return key == LanguageKey::None ? fallback : key;
}

void OnMain(std::string_view operation, std::function<void()> show) {
    if (Main::Here()) return show();
    Log::Info("DialogUtil." + std::string(operation) + " must return to main thread");
    Main::Post(std::move(show));
}

void Display(Popup popup, const std::string& line) {
    if (!Lifecycle::Playing()) return;
    Log::Info(line);
    PopupDialog::Show(std::move(popup));
}

// Not while the level editor loads: the scene that comes would lie over it.
Task<> DisplayWhenLoaded(Popup popup, std::string line) {
    do co_await At(Stage::Update);
    while (RuntimeEditorSceneManager::IsLoading());
    Display(std::move(popup), line);
}

void Show(std::string_view operation, Popup popup, std::string line) {
    OnMain(operation, [popup = std::move(popup), line = std::move(line)] { DisplayWhenLoaded(popup, line).Forget(); });
}

bool IsBlank(std::string_view text) { return text.find_first_not_of(" \t\r\n") == text.npos; }

}  // namespace

std::string DialogUtil::DebugText(const LanguageKey& message) {
    if (message.Key() != LanguageKey::kRawFormat) return std::string(message.Key());
    const Value& text = message.GetArgument(0);
    return text.IsNone() ? "unknown" : text.Text();
}

// ---- Messages and questions

void DialogUtil::ShowInfoDialog(LanguageKey message, Action dismissAction, std::function<void(Popup&)> prebuild) {
    Popup popup{.message = message, .buttons = {{kOk, {}, true}}, .backButton = 0, .closed = std::move(dismissAction)};
    if (prebuild) prebuild(popup);
    Show("ShowInfoDialog", std::move(popup), "Displaying info UI. Message: " + DebugText(message));
}

void DialogUtil::ShowConfirmationDialog(LanguageKey message, Action confirmAction, LanguageKey confirmKey,
                                        LanguageKey denyKey, Action denyAction,
                                        std::shared_ptr<IDontShowAgainHandler> dontShowAgainHandler) {
    if (!confirmAction) return Log::Exception(std::make_exception_ptr(NullArgument("confirmAction")));
    Popup popup{
        .message = message,
        .buttons = {{Or(denyKey, kNo), std::move(denyAction)}, {Or(confirmKey, kConfirm), std::move(confirmAction), true}},
        .dontShowAgain = std::move(dontShowAgainHandler),
        .backButton = 0};
    Show("ShowConfirmationDialog", std::move(popup), "Displaying confirmation UI. Message: " + DebugText(message));
}

Promise<bool> DialogUtil::ShowRetryDialog(LanguageKey message) {
    const Promise<bool> again;
    const auto answer = [again](bool yes) { return [again, yes] { again.TrySet(yes); }; };
    Popup popup{.message = message,
                .buttons = {{kDiscard, answer(false)}, {kRetry, answer(true), true}},
                .backButton = 0,
                .closed = answer(false)};
    Show("ShowConfirmationDialog", std::move(popup), "Displaying confirmation UI. Message: " + DebugText(message));
    return again;
}

void DialogUtil::ShowThreeChoiceDialog(LanguageKey title, LanguageKey message, LanguageKey option1Key, Action option1Action,
                                       LanguageKey option2Key, Action option2Action, LanguageKey option3Key,
                                       Action option3Action, Action dismissAction) {
    Popup popup{.title = std::move(title),
                .message = message,
                .buttons = {{option1Key, std::move(option1Action), true},
                            {option2Key, std::move(option2Action)},
                            {option3Key, std::move(option3Action)}},
                .backButton = 2,
                .closed = std::move(dismissAction)};
    OnMain("ShowThreeOptionDialog", [popup = std::move(popup), line = "Displaying three choice UI. Message: " +
                                                                      DebugText(message)] { Display(popup, line); });
}
void DialogUtil::ShowTwoChoiceAndCancelDialog(LanguageKey title, LanguageKey message, LanguageKey option1Key,
                                              Action option1Action, LanguageKey option2Key, Action option2Action,
                                              Action dismissAction) {
    ShowThreeChoiceDialog(std::move(title), std::move(message), std::move(option1Key), std::move(option1Action),
                          std::move(option2Key), std::move(option2Action), kCancel, {}, std::move(dismissAction));
}

void DialogUtil::ShowListSelectionDialog(LanguageKey title, LanguageKey message, std::vector<ListSelectionItem> items,
                                         LanguageKey cancelKey, Action cancelAction, int canvasSortingOrder) {
    Popup popup{.title = std::move(title),
                .message = message,
                .buttons = {{Or(cancelKey, kCancel), std::move(cancelAction)}},
                .items = std::move(items),
                .backButton = 0,
                .canvasSortingOrder = canvasSortingOrder};
    Show("ShowListSelectionDialog", std::move(popup), "Displaying list selection UI. Message: " + DebugText(message));
}

void DialogUtil::ShowTextInputDialog(LanguageKey title, std::function<void(std::string)> confirmCallback, TextInput wanted) {
    if (!wanted.validator) wanted.validator = [](const std::string& text) { return !IsBlank(text); };
    Popup popup{.message = title,
                .buttons = {{Or(wanted.cancelKey, kCancel), std::move(wanted.cancelAction)},
                            {Or(wanted.confirmKey, kConfirm), {}, true}},
                .input = Popup::Input{.text = std::move(wanted.initialValue),
                                      .placeholder = std::move(wanted.placeholder),
                                      .validator = std::move(wanted.validator),
                                      .sanitizer = std::move(wanted.sanitizer),
                                      .entered = std::move(confirmCallback),
                                      .showPasteButton = wanted.showPasteButton},
                .backButton = 0,
                .canvasSortingOrder = wanted.canvasSortingOrder};
    Show("ShowTextInputDialog", std::move(popup), "Displaying text input UI. Title: " + DebugText(title));
}

Promise<bool> AlertDialogUtility::Show(std::string_view, std::string_view message, std::string_view positiveText,
                                       std::string_view negativeText) {
    if (IsBlank(positiveText)) throw ArgumentError("Expected a non-null and non-whitespace string.", "positiveText");
    if (IsBlank(negativeText)) throw ArgumentError("Expected a non-null and non-whitespace string.", "negativeText");
    const auto raw = [](std::string_view text) { return LanguageKey::Raw(std::string(text)); };
    const Promise<bool> chosen;
    PopupDialog::Show({.message = raw(message),
                       .buttons = {{raw(negativeText), {}}, {raw(positiveText), [chosen] { chosen.TrySet(true); }, true}},
                       .backButton = 0,
                       .closed = [chosen] { chosen.TrySet(false); }});
    return chosen;
}

void DialogUtil::Describe(Type<DialogUtil>& t) {
    t.Name("DialogUtil").Base<Behaviour>();
    t.Method("ShowInfoDialogLocalized", &DialogUtil::ShowInfoDialogLocalized);
    t.Method("ShowInfoDialogRaw", &DialogUtil::ShowInfoDialogRaw);
}

}  // namespace game
