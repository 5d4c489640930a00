#include "game/online/backend/registration.h"

#include "engine/core/log.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/account_steps.h"
#include "game/online/backend/password_forms.h"
#include "game/online/backend/sessions_elsewhere.h"

using namespace engine;

namespace game::ParseAccountAPI {
namespace {

using namespace steps;

// Call it in a catch block. It reports the error that was caught.
Response<> Failed(bool displayErrorToUser) {
    if (displayErrorToUser) DialogUtil::ShowInfoDialog(WhyRefused(std::current_exception()));
    return std::current_exception();
}

Task<Response<Parse::Data>> CallPasswordReset(std::string name, Parse::Map parameters, Cancel token,
                                              CloudFuncOptions options) {
    const auto answer = co_await CallWithin<Parse::Data>(kPatience, std::move(name), std::move(parameters), token,
                                                         options | CloudFuncOptions::Anonymous);
    if (answer.Value() == Parse::Data(false)) co_return BackendFault(Parse::Code::OtherCause, "Password reset failed.");
    co_return answer;
}

void ShowIncorrectPassword() { DialogUtil::ShowInfoDialog({"Incorrect password.", "Incorrect password."}); }

Task<> MarkForDeletion(std::string name, std::string password, bool displayErrorToUser, std::function<void()> onDelete) {
    const auto marked =
        co_await ParseUtil::CallCloudFunc<bool>("MarkUserForDeletion", {{"emailOrUsername", name}, {"password", password}});
    if (marked.Value() && onDelete) onDelete();
    if (marked.Value() || !displayErrorToUser) co_return;
    if (ParseUtil::IsTransientParseFault(marked.Exception())) DialogUtil::ShowInfoDialog(WhyRefused(marked.Exception()));
    else ShowIncorrectPassword();
}

}  // namespace

// True: an earlier try made the account, with this password, but its answer was lost. The player is signed in then.
static Task<bool> SignUp(std::string username, std::string password, std::string email, Cancel token) {
    std::exception_ptr taken;
    try {
        co_await ParseUtil::HandleCancellation(Parse::Client::SignUp(username, password, email, token));
        co_return false;
    } catch (const BackendFault& fault) {
        if (fault.Code() != Parse::Code::UsernameTaken && fault.Code() != Parse::Code::EmailTaken) throw;
        taken = std::current_exception();
    }
    if (!(co_await LogInAsync(email, password, false, token)).Success()) std::rethrow_exception(taken);
    co_return true;
}

Task<Response<>> RegisterNewUserAsync(std::string email, std::string username, std::string password, bool displayErrorToUser,
                                      Cancel token) {
    try {
        email = CheckEmail(email);
        username = CheckUsername(username);
        password = CheckPassword(password);
        Log::Info("[PARSE] Attempting to register new user. Email=" + email);
        const bool isHis = co_await SignUp(username, password, email, token);
        if (isHis) co_return Response<>::Successful();
    } catch (const BackendFault&) {
        co_return Failed(displayErrorToUser);
    }
    // Validates the session, or the server would refuse what the player wanted an account for
    co_await ValidateUserSessionAsync(UserValidationOptions::None);
    if (!co_await OpenCareerOfUser()) co_return Response<>::Failure();
    OnLogin.Raise();
    co_return Response<>::Successful();
}

Task<Response<std::string>> ChangeUsernameAsync(std::string username, bool displayErrorToUser, Cancel token) {
    try {
        username = CheckUsername(username);
        Log::Info("[PARSE] Attempting username change");
        const Response<> changed = co_await CallWithin<void>(kPatience, "ChangeUsername", {{"username", username}}, token,
                                                             CloudFuncOptions::NoRetry);
        if (!changed.Success()) ThrowAsFault(changed, "message_something_went_wrong");
        if (const auto user = User()) co_await ParseUtil::HandleCancellation(user->Fetch(token));
    } catch (const BackendFault&) {
        co_return Failed(displayErrorToUser);
    }
    OnLogin.Raise();  // everything that shows the name listens to this event
    co_return Username();
}

Task<Response<std::optional<std::string>>> RequestPasswordResetAsync(std::string email, bool displayErrorToUser,
                                                                     Cancel token) {
    try {
        email = CheckEmail(email);
        Log::Info("[PARSE] Requesting password reset. Email=" + email);
        const auto asked = co_await CallPasswordReset("RequestPasswordResetCode", {{"emailOrUsername", email}}, token, {});
        if (!asked.Success()) ThrowAsFault(asked, "Password reset failed.");
        const Parse::Data& operatorOfServer = asked.Value()["ask"];
        const bool isMailed = operatorOfServer.GetKind() != Parse::Data::Kind::Text;
        co_return isMailed ? std::optional<std::string>() : operatorOfServer.Text();
    } catch (const BackendFault&) {
        co_return Failed(displayErrorToUser);
    }
}

Task<Response<>> ResetPasswordWithCodeAsync(std::string emailOrUsername, std::string code, std::string newPassword,
                                            Cancel token) {
    co_return co_await CallPasswordReset(
        "ResetPasswordWithCode",
        {{"emailOrUsername", Trim(emailOrUsername)}, {"code", Trim(code)}, {"newPassword", Trim(newPassword)}}, token,
        CloudFuncOptions::NoRetry);
}

void DeleteUserAsync(std::string name, std::string password, bool displayErrorToUser, std::function<void()> onDelete) {
    try {
        name = CheckUsername(name);
        password = CheckPassword(password);
    } catch (const BackendFault&) {
        Failed(displayErrorToUser);
        return;
    }
    const auto user = User();
    if (!user || (name != user->Name() && name != user->Email())) return ShowIncorrectPassword();
    DialogUtil::ShowLossDialog(
        {"confirm_delete",
         "You are about to be logged out and schedule your account for deletion in 7 days!<br><br>If you login before that "
         "time, your account deletion will be canceled and you may continue to use it.<br><br>Saved games, painted trucks "
         "and replays that the server keeps for you are deleted with it. What is on this machine stays here, and whoever "
         "plays on it can go on with a copy."},
        [=, server = SessionsElsewhere::Here()] {
            // The player may have gone to a friend's house before they answer.
            if (server == SessionsElsewhere::Here()) MarkForDeletion(name, password, displayErrorToUser, onDelete).Forget();
            else DialogUtil::ShowInfoDialog({"Failed to connect to server", "Failed to connect to server"});
        });
}

}  // namespace game::ParseAccountAPI
