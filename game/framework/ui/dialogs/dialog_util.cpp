#include "game/framework/ui/dialogs/dialog_util.h"

#include <algorithm>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/types/type.h"
#include "game/framework/scene/scene_manager.h"

using namespace engine;

namespace game {
namespace {

using Action = DialogUtil::Action;

void OnMain(std::string_view operation, Action show) {
    auto whilePlaying = [show = std::move(show)] {
        if (Lifecycle::Playing()) show();
    };
    if (Main::Here()) return whilePlaying();
    Log::Info("DialogUtil." + std::string(operation) + " must return to main thread");
    Main::Post(std::move(whilePlaying));
}

// Waits while the level editor loads, since its scene would lie over the dialog.
Task<> WhenLoaded(Action show) {
    do co_await At(Stage::Update);
    while (RuntimeEditorSceneManager::IsLoading());
    if (Lifecycle::Playing()) show();
}
void Show(std::string_view operation, Action show) {
    OnMain(operation, [show = std::move(show)] { WhenLoaded(show).Forget(); });
}

void LogDisplay(std::string_view kind, const LanguageKey& message) {
    Log::Info("Displaying " + std::string(kind) + " UI. Message: " + DialogUtil::DebugText(message));
}

bool IsBlank(std::string_view text) { return text.find_first_not_of(" \t\r\n") == text.npos; }

}  // namespace

std::string DialogUtil::DebugText(const LanguageKey& message) {
    if (message.Key() != LanguageKey::kRawFormat) return std::string(message.Key());
    const Value& text = message.GetArgument(0);
    return text.IsNone() ? "unknown" : text.Text();
}

// ---- Messages and questions

void DialogUtil::ShowInfoDialog(LanguageKey message, Action dismissAction,
                                std::function<void(InfoDialogBuilder&)> prebuild) {
    Show("ShowInfoDialog", [=] {
        auto builder = InfoDialogBuilder::Create(message);
        builder.WithAssetKey(DialogsCfg::InfoDialogAsset()).WithDialogCloseCallback(dismissAction);
        if (prebuild) prebuild(builder);
        LogDisplay("info", message);
        builder.Build();
    });
}

void DialogUtil::ShowConfirmationDialog(LanguageKey message, Action confirmAction, LanguageKey confirmKey,
                                        LanguageKey denyKey, Action denyAction,
                                        std::shared_ptr<IDontShowAgainHandler> dontShowAgainHandler) {
    if (!confirmAction) return Log::Exception(std::make_exception_ptr(NullArgument("confirmAction")));
    Show("ShowConfirmationDialog", [=] {
        const auto ask = [&](auto builder, AssetKey asset) {
            builder.WithAssetKey(asset).WithConfirmKey(confirmKey).WithDenyKey(denyKey);
            builder.WithConfirmCallback(confirmAction).WithDenyCallback(denyAction).Build();
        };
        LogDisplay("confirmation", message);
        if (!dontShowAgainHandler) return ask(ConfirmDialogBuilder::Create(message), DialogsCfg::ConfirmDialogAsset());
        ask(DontShowAgainPopupDialogBuilder::Create(dontShowAgainHandler, message),
            DialogsCfg::ConfirmDontShowAgainDialogAsset());
    });
}

void DialogUtil::ShowLossDialog(LanguageKey message, Action loseAction, LanguageKey loseKey, LanguageKey keepKey,
                                Action keepAction) {
    Show("ShowLossDialog", [=] {
        LogDisplay("loss", message);
        ConfirmDialogBuilder::Create(message)
            .WithAssetKey(DialogsCfg::ConfirmDialogAsset())
            .WithConfirmKey(loseKey)
            .WithConfirmCallback(loseAction)
            .WithDenyKey(keepKey)
            .WithDenyCallback(keepAction)
            .WithFocusOnBack()
            .Build();
    });
}

void DialogUtil::ShowEitherDialog(LanguageKey message, LanguageKey firstKey, Action firstAction, LanguageKey secondKey,
                                  Action secondAction) {
    Show("ShowEitherDialog", [=] {
        LogDisplay("either", message);
        ConfirmDialogBuilder::Create(message)
            .WithAssetKey(DialogsCfg::ConfirmDialogAsset())
            .WithConfirmKey(firstKey)
            .WithConfirmCallback(firstAction)
            .WithDenyKey(secondKey)
            .WithDenyCallback(secondAction)
            .WithTwoWaysOn()
            .Build();
    });
}

Promise<bool> DialogUtil::ShowRetryDialog(LanguageKey message) {
    const Promise<bool> again;
    // Destroyed once nobody can answer any more, such as when no dialog could be shown: the caller then gets a no.
    const std::shared_ptr<void> unanswered(nullptr, [again](void*) { again.TrySet(false); });
    const auto answer = [again, unanswered](bool yes) { return [again, unanswered, yes] { again.TrySet(yes); }; };
    Show("ShowConfirmationDialog", [=] {
        LogDisplay("confirmation", message);
        ConfirmDialogBuilder::Create(message)
            .WithAssetKey(DialogsCfg::ConfirmDialogAsset())
            .WithConfirmKey({"retry", "TRY AGAIN"})
            .WithDenyKey({"Discard", "DISCARD"})
            .WithConfirmCallback(answer(true))
            .WithDenyCallback(answer(false))
            .WithDialogCloseCallback(answer(false))
            .Build();
    });
    return again;
}

void DialogUtil::ShowThreeChoiceDialog(LanguageKey title, LanguageKey message, LanguageKey option1Key, Action option1Action,
                                       LanguageKey option2Key, Action option2Action, LanguageKey option3Key,
                                       Action option3Action, Action dismissAction) {
    OnMain("ShowThreeOptionDialog", [=] {
        auto builder = ThreeOptionDialogBuilder::Create(title, message);
        builder.WithAssetKey(DialogsCfg::ThreeChoiceDialogAsset()).WithDialogCloseCallback(dismissAction);
        builder.WithOption1Key(option1Key).WithOption1Callback(option1Action);
        builder.WithOption2Key(option2Key).WithOption2Callback(option2Action);
        builder.WithOption3Key(option3Key).WithOption3Callback(option3Action);
        LogDisplay("three choice", message);
        builder.Build();
    });
}
void DialogUtil::ShowTwoChoiceAndCancelDialog(LanguageKey title, LanguageKey message, LanguageKey option1Key,
                                              Action option1Action, LanguageKey option2Key, Action option2Action,
                                              Action dismissAction) {
    ShowThreeChoiceDialog(std::move(title), std::move(message), std::move(option1Key), std::move(option1Action),
                          std::move(option2Key), std::move(option2Action), CommonKeys::Cancel, {}, std::move(dismissAction));
}

void DialogUtil::ShowListSelectionDialog(LanguageKey title, LanguageKey message, std::vector<ListSelectionItem> items,
                                         LanguageKey cancelKey, Action cancelAction, int canvasSortingOrder) {
    Show("ShowListSelectionDialog", [=] {
        auto builder = ListSelectionDialogBuilder::Create(title, message);
        builder.WithAssetKey(DialogsCfg::ListSelectionDialogAsset()).AddItems(items);
        builder.WithCancelKey(cancelKey).WithCancelCallback(cancelAction);
        if (canvasSortingOrder > 0) builder.WithCanvasSortingOrder(canvasSortingOrder);
        LogDisplay("list selection", message);
        builder.Build();
    });
}

void DialogUtil::ShowTextInputDialog(LanguageKey title, std::function<void(std::string)> confirmCallback, TextInput wanted) {
    if (!wanted.validator) wanted.validator = [](const std::string& text) { return !IsBlank(text); };
    Show("ShowTextInputDialog", [=] {
        auto builder = TextInputDialogBuilder::Create(wanted.validator, title);
        builder.WithAssetKey(DialogsCfg::TextInputDialogAsset()).WithPlaceholderText(wanted.placeholder);
        builder.WithEnterKey(Or(wanted.confirmKey, CommonKeys::Confirm)).WithEnterCallback(confirmCallback);
        builder.WithCancelKey(wanted.cancelKey).WithCancelCallback(wanted.cancelAction);
        if (wanted.canvasSortingOrder > 0) builder.WithCanvasSortingOrder(wanted.canvasSortingOrder);
        PopupInput& input = builder.Input();
        input.text = wanted.initialValue;
        input.sanitizer = wanted.sanitizer;
        input.showPasteButton = wanted.showPasteButton;
        builder.Build();
        Log::Info("Displaying text input UI. Title: " + DebugText(title));
    });
}

Promise<bool> AlertDialogUtility::Show(std::string_view, std::string_view message, std::string_view positiveText,
                                       std::string_view negativeText) {
    if (IsBlank(positiveText)) throw ArgumentError("Expected a non-null and non-whitespace string.", "positiveText");
    if (IsBlank(negativeText)) throw ArgumentError("Expected a non-null and non-whitespace string.", "negativeText");
    const Promise<bool> chosen;
    const auto answer = [chosen](bool yes) { return [chosen, yes] { chosen.TrySet(yes); }; };
    auto builder = ConfirmDialogBuilder::Create(LanguageKey::Raw(message));
    builder.WithAssetKey(DialogsCfg::ConfirmDialogAsset()).WithDialogCloseCallback(answer(false));
    builder.WithConfirmKey(LanguageKey::Raw(positiveText)).WithConfirmCallback(answer(true));
    builder.WithDenyKey(LanguageKey::Raw(negativeText)).WithDenyCallback(answer(false));
    if (!builder.Build()) chosen.TrySet(false);
    return chosen;
}

void DialogUtil::Describe(Type<DialogUtil>& t) {
    t.Name("DialogUtil").Base<Behaviour>();
    t.Method("ShowInfoDialogLocalized", &DialogUtil::ShowInfoDialogLocalized);
    t.Method("ShowInfoDialogRaw", &DialogUtil::ShowInfoDialogRaw);
}

}  // namespace game
