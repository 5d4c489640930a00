#include "game/online/backend/impersonation.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/dialogs_cfg.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/account_steps.h"

using namespace engine;

namespace game::ParseAccountAPI {
namespace {

struct ProtectedWrite {
    std::string_view function, action;
};
constexpr ProtectedWrite kProtectedWrites[] = {
    {"AI_Generate", "Generate an AI image on their account"},
    {"AI_CreateTexture", "Generate an AI texture on their account"},
    {"AI_CreateLivery", "Generate an AI livery on their account"},
    {"AI_EditLivery", "Generate an edit of an AI livery on their account"},
    {"ReplayAI_Generate_v1", "Generate a replay sticker or sound on their account"},
    {"ReplayAI_Delete_v1", "Delete an item from their AI replay history"},
    {"AI_AttachLiveryIcon", "Save a livery icon to their account"},
    {"UploadUserLiveryTruck", "Save a livery to their garage"},
    {"UploadUserLiveryTruck_v2", "Save a livery to their garage"},
    {"SaveGame", "Save the career on this machine among theirs"},
    {"DeleteSavedGame", "Delete one of their saved games"},
};
constexpr std::string_view kDetailKeys[] = {"prompt",    "text",     "description", "quality",
                                            "modelName", "provider", "templateOID", "truckName"};
constexpr int kLongestDetail = 90;      // characters
constexpr double kRevokePatience = 15;  // seconds

// It lasts as long as the player's session does, so whatever ends that ends this, too: signing out, or a server that refuses it.
struct Impersonation {
    std::string adminRestoreToken, adminEmail;
    std::string sessionToken, username;  // the player's
} current;

void ClearImpersonationState() {
    current = {};
    ParseUtil::ImpersonationWriteGuard = {};
}
const StartupHook hook{Startup::Earliest, &ClearImpersonationState};

std::string Shortened(const std::string& text) {
    int characters = 0;
    const auto cut =
        std::ranges::find_if(text, [&](char byte) { return (byte & 0xC0) != 0x80 && ++characters > kLongestDetail; });
    return cut == text.end() ? text : std::string(text.begin(), cut) + "…";
}

std::string DescribeImpersonatedWrite(const Parse::Map& parameters) {
    std::string lines;
    for (const std::string_view key : kDetailKeys)
        if (const std::string text = Conversion::TextOf(parameters[key]); !Trim(text).empty())
            lines += fmt::format("{}• {}: {}", lines.empty() ? "" : "\n", key, Shortened(text));
    return lines;
}

std::string BuildImpersonatedWriteMessage(const ProtectedWrite& write, const Parse::Map& parameters) {
    const std::string details = DescribeImpersonatedWrite(parameters);
    return fmt::format("IMPERSONATING {}\n\n{}.{}{}\n\nThis runs for real on their account.\n({})", current.username,
                       write.action, details.empty() ? "" : "\n\n", details, write.function);
}

Task<bool> ConfirmImpersonatedWriteAsync(std::string funcName, Parse::Map parameters) {
    const ProtectedWrite* const write = std::ranges::find(kProtectedWrites, funcName, &ProtectedWrite::function);
    if (!IsImpersonating() || write == std::end(kProtectedWrites)) co_return true;
    const auto answer = ConfirmDialogBuilder::Create(LanguageKey::Raw(BuildImpersonatedWriteMessage(*write, parameters)))
                            .WithConfirmKey(LanguageKey::Raw("DO IT AS PLAYER"))
                            .WithDenyKey(LanguageKey::Raw("CANCEL"))
                            .BuildAwaitResult();
    co_return co_await answer == ConfirmDialogResult::Confirmed;
}

BackendFault Refusal(std::string message) { return {Parse::Code::OtherCause, std::move(message)}; }

}  // namespace

bool IsImpersonating() { return !current.sessionToken.empty() && User() && User()->SessionToken() == current.sessionToken; }
const std::string& ImpersonatedUsername() { return current.username; }
const std::string& AdministratorsSession() { return current.adminRestoreToken; }

Task<Response<bool>> BeginImpersonationAsync(std::string identifier, std::optional<std::string> reason, Cancel token) {
    identifier = std::string(Trim(identifier));
    const auto admin = User();
    if (identifier.empty()) co_return Refusal("Enter a username or email.");
    if (IsImpersonating()) co_return Refusal("Already impersonating — stop first.");
    if (!admin) co_return Refusal("No admin session to return to — log in first.");

    const auto answer = co_await steps::CallWithin<Parse::Map>(
        steps::kPatience, "AdminImpersonatePlayer",
        {{"reason", reason.value_or("in-game admin panel")}, {identifier.contains('@') ? "email" : "username", identifier}},
        token);
    if (!answer.Success()) co_return answer.Typeless();
    const std::string session = answer.Value()["sessionToken"].Text();
    if (session.empty()) co_return Refusal("Server returned no session token.");
    try {
        co_await steps::Become(session, Parse::Remember::No, token);
    } catch (const BackendFault&) {
        co_return std::current_exception();
    }
    current = {admin->SessionToken(), admin->Email(), session, Username()};
    ParseUtil::ImpersonationWriteGuard = &ConfirmImpersonatedWriteAsync;
    OnLogin.Raise();
    co_return true;
}

Task<Response<>> EndImpersonationAsync(Cancel token) {
    if (!IsImpersonating()) co_return Response<>::Successful();
    const Impersonation ended = current;
    ClearImpersonationState();
    try {
        co_await steps::Become(ended.adminRestoreToken, Parse::Remember::Yes, token);
    } catch (const BackendFault& fault) {
        Log::Warning(std::string("[PARSE] Could not restore admin session after impersonation: ") + fault.what());
        ForceInvalidateCurrentUser();
        OnLogout.Raise();
        OpenLoginMenu(ended.adminEmail);
        co_return Response<>::Successful();
    }
    OnLogin.Raise();

    const Response<> revoked = co_await steps::CallWithin<void>(kRevokePatience, "AdminEndImpersonation",
                                                                {{"sessionToken", ended.sessionToken}}, token);
    if (!revoked.Success())
        Log::Warning("[PARSE] Could not revoke impersonation session (it will expire on its own): " +
                     ParseUtil::WhyFailed(revoked));
    co_return Response<>::Successful();
}

}  // namespace game::ParseAccountAPI
