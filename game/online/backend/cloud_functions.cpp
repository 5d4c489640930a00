#include "game/online/backend/cloud_functions.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/net/parse/client.h"
#include "game/online/backend/account.h"
#include "game/online/backend/sessions_elsewhere.h"

using namespace engine;
using Parse::Data;
using Parse::Map;

namespace game::ParseUtil {
namespace {

constexpr int kCacheSeconds = 300, kTransientRetries = 2, kRetryMilliseconds = 750;

std::string UserId() {
    const auto user = ParseAccountAPI::User();
    return user ? user->Id() : "";
}
std::string SessionOfUser() {
    const auto user = ParseAccountAPI::User();
    return user ? user->SessionToken() : "";
}

struct CloudCall {
    std::string name;
    Map parameters;
    Cancel token;
    CloudFuncOptions options;
    CloudTransfer transfer;
    std::string user = UserId(), server = SessionsElsewhere::Here();

    // A call isn't repeated for another player: nobody gets what somebody else wanted to save. Nor at another server: it may hold a
    // password.
    bool MayGoOutAgain() const { return server == SessionsElsewhere::Here() && (user.empty() || user == UserId()); }
};
using SharedCall = std::shared_ptr<const CloudCall>;  // the parameters may be a whole level

int CodeOf(const Response<Data>& answer) {
    const BackendFault* const fault = FindParseException(answer.Exception());
    return fault ? fault->Code() : 0;
}

// What the protocol's server says of a function that it doesn't know tells players nothing.
std::exception_ptr Explained(const std::exception_ptr& failure) {
    const BackendFault* const fault = FindParseException(failure);
    const bool isUnknown = fault && fault->Code() == Parse::Code::ScriptFailed &&
                           std::string_view(fault->what()).starts_with("Invalid function");
    return isUnknown ? std::make_exception_ptr(BackendFault(
                           Parse::Code::CommandUnavailable,
                           "This server is older than your game, and can't do that yet. Whoever runs it can update it."))
                     : failure;
}

Task<Response<Data>> Send(SharedCall call) {
    const bool isLimited = call->options.shouldRetryTransient || call->transfer.isWhole;
    const CancelSource limited({call->token}, isLimited ? call->transfer.timeout : 0);
    try {
        co_return co_await HandleCancellation(
            CallCloudFuncInternal(call->name, call->parameters, limited.Token(), call->options, call->transfer));
    } catch (const std::exception&) {
        co_return Explained(std::current_exception());
    }
}

// Makes the call, and once more if the session has expired and the player logs in again, or has done so meanwhile.
Task<Response<Data>> Attempt(SharedCall call) {
    const std::string session = SessionOfUser();
    Response<Data> answer = co_await Send(call);
    if (CodeOf(answer) != Parse::Code::InvalidSessionToken || call->options.shouldDisableRetry) co_return answer;
    const std::string now = SessionOfUser();
    if (now.empty() || now == session) {
        Log::Warning("[PARSE] Invalid session or bad request. Force logging out. FuncName: " + call->name);
        if (!co_await PromptLoginForInvalidSession()) co_return answer;
    }
    if (call->MayGoOutAgain()) answer = co_await Send(call);
    co_return answer;
}

bool IsWorthAnotherTry(const CloudCall& call, int code) {
    const bool passes = code == Parse::Code::ConnectionFailed || code == Parse::Code::Timeout;
    return passes && call.options.shouldRetryTransient && !call.token.Requested() && IsInitialized();
}

}  // namespace

Task<Data> CallCloudFuncInternal(std::string name, Map parameters, Cancel token, CloudFuncOptions options,
                                 CloudTransfer transfer) {
    return Parse::Client::Call(std::move(name), std::move(parameters),
                               {.cacheSeconds = options.shouldUseLocalCache ? kCacheSeconds : 0,
                                .resends = options.shouldSendOnce ? 0 : 2,
                                .anonymous = options.isAnonymous,
                                .limit = transfer.timeout,
                                .sent = std::move(transfer.uploadProgress),
                                .received = std::move(transfer.downloadProgress)},
                               std::move(token));
}

Task<Response<Data>> detail::Call(std::string name, Map parameters, Cancel token, CloudFuncOptions options,
                                  CloudTransfer transfer) {
    if (ImpersonationWriteGuard && !co_await ImpersonationWriteGuard(name, parameters))
        co_return BackendFault(Parse::Code::OtherCause, "'" + name + "' cancelled by impersonation write guard.");

    const auto call = std::make_shared<const CloudCall>(name, std::move(parameters), token, options, std::move(transfer));
    Response<Data> answer = co_await Attempt(call);
    for (int retry = 0; retry < kTransientRetries && IsWorthAnotherTry(*call, CodeOf(answer)); retry++) {
        Log::Warning(fmt::format("[PARSE] {} transient fault ({}); retrying in {}ms.", name,
                                 Parse::Code::NameOf(CodeOf(answer)), kRetryMilliseconds));
        if (co_await Quiet(RealSeconds(kRetryMilliseconds / 1000.0, token)) || !call->MayGoOutAgain()) break;
        answer = co_await Attempt(call);
    }
    if (answer.Success()) co_return answer;
    co_return ProcessCloudOperationFailure(name, answer.Exception(), options, token.Requested());
}

Response<> detail::WrongResult(std::string_view name, CloudFuncOptions options) {
    const InvalidOperation wrong("The server's answer is not of the kind that was asked for.");
    return ProcessCloudOperationFailure(name, std::make_exception_ptr(wrong), options, false);
}

}  // namespace game::ParseUtil
