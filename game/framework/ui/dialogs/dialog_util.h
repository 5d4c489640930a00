#pragma once

#include <exception>
#include <functional>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/behaviour.h"
#include "game/framework/core/response.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/spinner.h"

namespace game {

// Which of an exception's messages a player reads.
enum class ExceptionMessageOption {
    All,     // the reasons too, the innermost first
    Source,  // only the exception's own message
    Base,    // only the message of the innermost reason
};

// Tells and asks the player, from any place and any thread. All return at once; what the player chooses comes by callback.
//     DialogUtil::ShowConfirmationDialog({"sell_truck", "Sell {0}?"}, [this] { Sell(); });
// As a component it lets buttons in templates show a text.
class DialogUtil final : public engine::Behaviour {
public:
    using Action = std::function<void()>;
    using Where = std::source_location;

    // `prebuild` may change everything about the popup.
    static void ShowInfoDialog(LanguageKey message, Action dismissAction = {},
                               std::function<void(InfoDialogBuilder&)> prebuild = {});
    static void ShowConfirmationDialog(LanguageKey message, Action confirmAction, LanguageKey confirmKey = {},
                                       LanguageKey denyKey = {}, Action denyAction = {},
                                       std::shared_ptr<IDontShowAgainHandler> dontShowAgainHandler = {});
    // Asks before something is lost for good. The harmless answer has the focus.
    static void ShowLossDialog(LanguageKey message, Action loseAction, LanguageKey loseKey = {}, LanguageKey keepKey = {},
                               Action keepAction = {});
    // Both answers lead on. The back key closes the dialog without choosing one.
    static void ShowEitherDialog(LanguageKey message, LanguageKey firstKey, Action firstAction, LanguageKey secondKey,
                                 Action secondAction);
    static engine::Promise<bool> ShowRetryDialog(LanguageKey message);  // also false if the dialog closes without an answer
    static void ShowThreeChoiceDialog(LanguageKey title, LanguageKey message, LanguageKey option1Key, Action option1Action,
                                      LanguageKey option2Key, Action option2Action, LanguageKey option3Key,
                                      Action option3Action, Action dismissAction = {});
    static void ShowTwoChoiceAndCancelDialog(LanguageKey title, LanguageKey message, LanguageKey option1Key,
                                             Action option1Action, LanguageKey option2Key, Action option2Action,
                                             Action dismissAction = {});
    static void ShowListSelectionDialog(LanguageKey title, LanguageKey message, std::vector<ListSelectionItem> items,
                                        LanguageKey cancelKey = {}, Action cancelAction = {}, int canvasSortingOrder = 0);

    struct TextInput {
        std::string initialValue = {};
        LanguageKey placeholder = {};
        // Decides whether the text is accepted; none: anything but blanks is
        std::function<bool(const std::string&)> validator = {};
        LanguageKey cancelKey = {}, confirmKey = {};
        Action cancelAction = {};
        std::function<std::string(std::string)> sanitizer = {};
        int canvasSortingOrder = 0;
        bool showPasteButton = false;
    };
    static void ShowTextInputDialog(LanguageKey title, std::function<void(std::string)> confirmCallback, TextInput);
    static void ShowTextInputDialog(LanguageKey title, std::function<void(std::string)> confirmCallback) {
        ShowTextInputDialog(std::move(title), std::move(confirmCallback), TextInput());
    }

    // Errors. An exception that a player has seen is not shown again, however far it travels.
    static void ShowErrorDialog(std::string_view message);
    static void ShowErrorDialog(const std::exception_ptr&, ExceptionMessageOption = ExceptionMessageOption::All);
    static void ShowErrorDialog(const Response<>&, ExceptionMessageOption = ExceptionMessageOption::All,
                                const LanguageKey& unknownErrMsgKey = {});

    // These leave a report in the log as well.
    static void ShowReportableError(const LanguageKey& message, const std::exception_ptr& = {},
                                    std::string_view details = {}, Action onClosed = {}, Where = Where::current());
    static void ShowReportableError(const LanguageKey& message, const Response<>& result, std::string_view details = {},
                                    Action onClosed = {}, Where where = Where::current()) {
        ShowReportableError(message, result.Exception(), details, std::move(onClosed), where);
    }
    static void ShowReportableError(const std::exception_ptr&, std::string_view details = {}, Where = Where::current());

    // Shows the player that they must wait. For the result, see spinner.h.
    using Spinner = std::shared_ptr<IPopupDialog>;
    static Spinner ShowSpinner(LanguageKey message, SpinnerOptions = {});
    static Spinner ShowCancelableSpinner(LanguageKey message, Action onCancel, LanguageKey cancelKey = {},
                                         SpinnerOptions = {});
    static Spinner SpinnerForTask(LanguageKey message, std::optional<engine::Awaited> task, SpinnerOptions = {});
    // waits a frame, so that the spinner can appear
    static engine::Task<Spinner> ShowSpinnerAsync(LanguageKey message, SpinnerOptions = {});
    static engine::Task<Spinner> ShowCancelableSpinnerAsync(LanguageKey message, Action onCancel, LanguageKey cancelKey = {},
                                                            SpinnerOptions = {});
    static engine::Task<Spinner> SpinnerForTaskAsync(LanguageKey message, std::optional<engine::Awaited> task,
                                                     SpinnerOptions = {});

    void ShowInfoDialogLocalized(std::string key) { ShowInfoDialog(LanguageKey::FromData(std::string_view(key))); }
    void ShowInfoDialogRaw(std::string text) { ShowInfoDialog(LanguageKey::Raw(text)); }

    static std::string DebugText(const LanguageKey& message);  // for log lines

    static void Describe(engine::Type<DialogUtil>&);
};

// A question in plain texts, on the main thread.
namespace AlertDialogUtility {
engine::Promise<bool> Show(std::string_view title, std::string_view message, std::string_view positiveText,
                           std::string_view negativeText);
}

}  // namespace game
