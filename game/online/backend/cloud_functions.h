#pragma once

#include <functional>
#include <string>

#include "game/online/backend/connection.h"
#include "game/online/backend/failures.h"
#include "game/online/backend/request/conversion.h"

namespace game {

struct CloudTransfer {
    double timeout = 10;  // real seconds of silence before a request is sent again
    // true: `timeout` is for the whole call, however often it is sent. A login of the player in between doesn't count
    bool isWhole = false;
    std::function<void(float)> uploadProgress = {}, downloadProgress = {};
};

namespace ParseUtil {

// While it is set, it is asked before every call whether that may go out.
inline std::function<engine::Task<bool>(std::string name, engine::Parse::Map parameters)> ImpersonationWriteGuard;

// The bare call: no guard, no prompt, no dialog, nothing in the log. Throws.
engine::Task<engine::Parse::Data> CallCloudFuncInternal(std::string name, engine::Parse::Map parameters, engine::Cancel = {},
                                                        CloudFuncOptions = {}, CloudTransfer = {});

namespace detail {
engine::Task<Response<engine::Parse::Data>> Call(std::string name, engine::Parse::Map parameters, engine::Cancel,
                                                 CloudFuncOptions, CloudTransfer);
Response<> WrongResult(std::string_view name, CloudFuncOptions);
}  // namespace detail

// Runs a function of the backend for whoever is signed in. A failure is logged, shown if the options say so, and given
// back; it is not thrown. T is what Conversion::ConvertTo knows, or void. Records are no parameters: pass their ids.
//     const auto level = co_await ParseUtil::CallCloudFunc<std::shared_ptr<PublishedLevel>>(
//         "GetLevel_v3", {{"levelId", id}}, Life(), CloudFuncOptions::ErrorPopup);
template <class T = void> engine::Task<Response<T>> CallCloudFunc(std::string name, engine::Parse::Map parameters = {},
                                                                  engine::Cancel token = {}, CloudFuncOptions options = {},
                                                                  CloudTransfer transfer = {}) {
    const auto answer = co_await detail::Call(name, std::move(parameters), std::move(token), options, std::move(transfer));
    if constexpr (std::is_void_v<T>) {
        co_return answer.Typeless();
    } else {
        if (!answer.Success()) co_return Response<T>(answer.Typeless());
        std::optional<T> result = Conversion::ConvertTo<T>(answer.Value());
        co_return result ? Response<T>(*std::move(result)) : Response<T>(detail::WrongResult(name, options));
    }
}

// A call that fails for good after this many real seconds.
template <class T = void> engine::Task<Response<T>> CallWithin(double seconds, std::string name,
                                                               engine::Parse::Map parameters = {}, engine::Cancel token = {},
                                                               CloudFuncOptions options = {}) {
    return CallCloudFunc<T>(std::move(name), std::move(parameters), std::move(token), options,
                            {.timeout = seconds, .isWhole = true});
}

}  // namespace ParseUtil
}  // namespace game
