#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/net/parse/codes.h"
#include "engine/net/parse/fault.h"
#include "engine/net/web.h"
#include "game/framework/core/response.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/online/backend/cloud_func_options.h"

// What went wrong with the backend, and what the log and the player hear of it.
namespace game {

using BackendFault = engine::Parse::Fault;

// A plain download failed.
struct WebRequestError : engine::Error {
    explicit WebRequestError(const engine::WebReply& reply);
    engine::WebEnd end;
};

namespace ParseUtil {

const BackendFault* FindParseException(const std::exception_ptr&);  // itself or among its reasons; nullptr: none
// Whether the exception itself means that there was no connection, or no answer in time
bool IsTransientParseFault(const std::exception_ptr&);
// Whether the server is older than the game and doesn't know the function.
bool IsOlderServer(const std::exception_ptr&);
std::string WhyFailed(const Response<>&);  // for the log
// The server's reason for refusing this call for good. Nothing: the call has succeeded, or can be repeated later.
std::optional<std::string> RefusalIn(const Response<>&);

// Turns Cancelled into the fault Timeout: whoever gave up waiting is told that the server was too slow.
template <class T> engine::Task<T> HandleCancellation(engine::Task<T> task) {
    try {
        co_return co_await std::move(task);
    } catch (const engine::Cancelled&) {
        throw BackendFault(engine::Parse::Code::Timeout, "Server is busy, please try again in a few seconds.");
    }
}

// Logs the failure, shows it if the options say so, and returns it.
Response<> ProcessCloudOperationFailure(std::string_view name, const std::exception_ptr&, CloudFuncOptions,
                                        bool callerCancelled);

// Tells the player that the session is over and lets them log in; true if they did. All who ask meanwhile share one prompt.
engine::Promise<bool> PromptLoginForInvalidSession();

}  // namespace ParseUtil
}  // namespace game
