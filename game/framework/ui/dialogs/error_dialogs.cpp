#include <fmt/format.h>

#include <algorithm>
#include <ranges>

#include "engine/core/log.h"
#include "engine/net/parse/codes.h"
#include "engine/net/parse/fault.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/trim.h"

// Shows failures to the player, each of them once.
using namespace engine;

namespace game {
namespace {

constexpr const char* kDisplayedMarker = "vyrgames_dialog_displayed_for_exception";

// Only the engine's errors can carry a mark that the player has seen them. Of all others, the last one shown is remembered,
// since only that can still be on its way.
thread_local std::exception_ptr lastPlain;

template <class F> void WithError(const std::exception_ptr& exception, F call) {
    try {
        std::rethrow_exception(exception);
    } catch (Error& error) {
        call(error);
    } catch (...) {
    }
}
bool IsMarked(const std::exception_ptr& exception) {
    bool is = exception == lastPlain;
    WithError(exception, [&](Error& error) { is = error.Data().contains(kDisplayedMarker); });
    return is;
}
void Mark(const std::exception_ptr& exception) {
    if (!ExceptionAs<Error>(exception)) lastPlain = exception;
    WithError(exception, [](Error& error) { error.Data()[kDisplayedMarker] = "true"; });
}

std::string_view FirstLine(std::string_view text) { return Trim(text.substr(0, text.find_first_of("\r\n"))); }

// "void game::Garage::Save(int)" is about Save.
std::string_view MemberOf(std::string_view signature) {
    signature = signature.substr(0, signature.find('('));
    return signature.substr(signature.find_last_of(": ") + 1);
}

// What the backend said tells more than the errors that were made of it on the way.
std::string Summary(const std::exception_ptr& exception) {
    for (const std::exception_ptr& each : std::views::reverse(ChainOf(exception))) try {
            std::rethrow_exception(each);
        } catch (const Parse::Fault& fault) {
            return fmt::format("ParseException {0} ({1}): {2}", Parse::Code::NameOf(fault.Code()), fault.Code(),
                               FirstLine(fault.what()));
        } catch (...) {
        }
    return fmt::format("{}: {}", TypeNameOf(exception), FirstLine(MessageOf(exception)));
}

struct Report {
    std::string title, body;
};
Report Write(const LanguageKey& message, const std::exception_ptr& exception, std::string_view details,
             const std::source_location& where) {
    std::string_view file = where.file_name();
    file.remove_prefix(file.find_last_of("/\\") + 1);
    const std::string_view member = MemberOf(where.function_name());
    const std::string shown = DialogUtil::DebugText(message);
    const std::string summary = exception ? Summary(exception) : "";
    const std::string_view subject = !summary.empty() ? summary : !details.empty() ? details : FirstLine(shown);

    Report report{fmt::format("{}.{}: {}", file.substr(0, file.rfind('.')), member, subject),
                  fmt::format("At: {} ({}:{})", member, file, where.line())};
    if (!details.empty()) report.body += fmt::format("\nDetails: {}", details);
    if (!summary.empty()) report.body += fmt::format("\nError: {}", summary);
    report.body += fmt::format("\nShown to player: {}", shown);
    if (!exception) return report;
    CallStack stack;
    WithError(exception, [&](const Error& error) { stack = error.Stack(); });
    const LogEntry full{LogKind::Exception, summary, stack, {}, exception};
    report.body += fmt::format("\n\n{}", Trim(full.Text()));
    return report;
}

}  // namespace

void DialogUtil::ShowErrorDialog(std::string_view message) {
    if (!message.empty()) ShowInfoDialog(LanguageKey::FromData(Trim(message)));
}

void DialogUtil::ShowErrorDialog(const std::exception_ptr& exception, ExceptionMessageOption option) {
    if (!exception) return;
    std::vector<std::exception_ptr> told = ChainOf(exception);
    if (option == ExceptionMessageOption::Base) told.resize(1);
    else if (option != ExceptionMessageOption::All) told = {exception};
    if (IsMarked(told.back())) return;
    std::string text;
    for (const std::exception_ptr& each : told) {
        Mark(each);
        text += MessageOf(each) + '\n';
    }
    ShowErrorDialog(text);
}

void DialogUtil::ShowErrorDialog(const Response<>& result, ExceptionMessageOption option,
                                 const LanguageKey& unknownErrMsgKey) {
    if (result.Success()) return;
    if (result.Exception()) return ShowErrorDialog(result.Exception(), option);
    const bool isNamed = unknownErrMsgKey != LanguageKey::None;
    ShowInfoDialog(isNamed ? unknownErrMsgKey : LanguageKey::FromData("message_something_went_wrong"));
}

void DialogUtil::ShowReportableError(const LanguageKey& message, const std::exception_ptr& exception,
                                     std::string_view details, Action onClosed, Where where) {
    if (exception && IsMarked(exception)) {
        if (onClosed) onClosed();
        return;
    }
    if (exception) Mark(exception);
    const Report report = Write(message, exception, details, where);
    Log::Warning("Displaying reportable error UI. " + report.title + "\n" + report.body);
    ShowInfoDialog(message, std::move(onClosed));
}
void DialogUtil::ShowReportableError(const std::exception_ptr& exception, std::string_view details, Where where) {
    if (!exception) throw NullArgument("exception");
    const std::string message = MessageOf(exception);
    ShowReportableError(LanguageKey::FromData(Trim(message)), exception, details, {}, where);
}

}  // namespace game
