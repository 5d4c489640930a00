#include "game/online/backend/social_link.h"

#include <fmt/format.h>

#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/backend/account_steps.h"

using namespace engine;

namespace game::ParseAccountAPI {
namespace {

constexpr const char* kProvider = "facebook";
constexpr int kAttempts = 3;

using Callback = std::function<void()>;
using UserAnswer = Response<std::shared_ptr<ParseUser>>;

std::string SignedInId() {
    if (!User()) throw InvalidOperation("Nobody is signed in.");
    return User()->Id();
}

Task<UserAnswer> CallBehindSpinner(std::string name, Parse::Map parameters, CloudFuncOptions options) {
    const auto call =
        ParseUtil::CallCloudFunc<std::shared_ptr<ParseUser>>(std::move(name), std::move(parameters), {}, options);
    DialogUtil::SpinnerForTask({"linking_facebook", "Linking profile with Facebook..."}, Awaited(call));
    co_return co_await call;
}

// Signed out there, the next try begins with a fresh login.
void ShowFailure(const Response<>& failure, std::string_view details) {
    FacebookUtil::Logout();
    Log::Info("[PARSE_FB] Failed to link FB account to parse: " + ParseUtil::WhyFailed(failure));
    DialogUtil::ShowReportableError({"linking_failed", "Failed to link user to Facebook."}, failure, details);
}

void ShowSuccess(const Callback& onLinked) {
    Log::Info("[PARSE_FB] Parse user has successfully link to FB account");
    if (onLinked) onLinked();
    DialogUtil::ShowInfoDialog({"linking_success", "Account has been successfully linked to Facebook."});
}

Task<> Transfer(std::string from, Callback onLinked) {
    Log::Info("[PARSE_FB] FB Login success, linking to parse account");
    const std::string to = SignedInId();
    const UserAnswer moved = co_await CallBehindSpinner("TransferFacebookLink", {{"fromUser", from}, {"toUser", to}},
                                                        CloudFuncOptions::ExpectScriptErrors);
    if (!moved.Success()) co_return ShowFailure(moved, "TransferFacebookLink from " + from + " to " + to);
    co_await RefreshUser();
    ShowSuccess(onLinked);
}

Task<> Unlink(std::function<void(Response<>)> onFinished) {
    Response<> outcome;
    try {
        outcome = co_await ParseUtil::CallCloudFunc("UnlinkUserFromFacebook", {{"user", SignedInId()}});
        co_await Parse::Client::Unlink(kProvider);
    } catch (const Error&) {
        Log::Exception(std::current_exception());
        outcome = Response<>::Failure();
    }
    if (onFinished) onFinished(outcome);
}

}  // namespace

bool IsLinkedToFacebook() { return User() && User()->IsLinked(kProvider); }

void LinkUserWithFacebook(Callback onLinkSuccesss) {
    Log::Info("[PARSE_FB] Opening Facebook login for linking to parse account");
    FacebookUtil::Login(
        [onLinkSuccesss] { LinkFacebookAccount(FacebookUtil::UserAccessToken().value(), onLinkSuccesss).Forget(); });
}

Task<> LinkFacebookAccount(FacebookUtil::AccessToken access, Callback onLinkSuccesss) {
    Log::Info("[PARSE_FB] FB Login success, linking to parse account");
    const Parse::Map parameters{
        {"id", access.userId}, {"accessToken", access.tokenString}, {"expirationDate", access.expirationTime}};
    UserAnswer holder;  // of the link, if that is somebody else
    for (int attempt = 0; attempt < kAttempts && !holder.Success(); attempt++)
        holder = co_await CallBehindSpinner("LinkUserWithFacebook_v2", parameters, {});
    if (!holder.Success())
        co_return ShowFailure(holder, fmt::format("LinkUserWithFacebook_v2 failed after {} attempts", kAttempts));
    if (!holder.Value()) co_return ShowSuccess(onLinkSuccesss);

    Log::Info("[PARSE_FB] FB account already linked with another User");
    DialogUtil::ShowConfirmationDialog(
        {"transfer_facebook_link_message",
         "Facebook account is already linked to another User. Proceeding will automatically unlink."},
        [other = holder.Value(), onLinkSuccesss] { TransferFacebookLinkToUserAsync(other, onLinkSuccesss); },
        {"link_facebook", "Link Facebook"});
}

void TransferFacebookLinkToUserAsync(std::shared_ptr<ParseUser> linkedUser, Callback onLinkSuccesss) {
    Transfer(linkedUser->Id(), std::move(onLinkSuccesss)).Forget();
}

void UnlinkUserWithFacebook(std::function<void(Response<>)> onUnlinkFinished) {
    Unlink(std::move(onUnlinkFinished)).Forget();
}

}  // namespace game::ParseAccountAPI
