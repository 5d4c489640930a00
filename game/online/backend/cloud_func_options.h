#pragma once

#include "game/framework/core/error_display.h"

namespace game {

// How a call to the backend is treated. Combine the presets: CloudFuncOptions::ErrorPopup | CloudFuncOptions::RetryTransient.
struct CloudFuncOptions {
    ErrorDisplayOptions ErrorOptions = ErrorDisplayOptions::None;
    bool ShouldUseLocalCache = false;       // an equal call of the last five minutes answers it
    bool ShouldDisableRetry = false;        // an expired session fails it, instead of asking the player to log in
    bool ShouldExpectScriptErrors = false;  // a refusal by the function is no fault of the game
    bool ShouldRetryTransient = false;      // three tries, each within the time limit
    bool ShouldSendOnce = false;            // it creates something: silence must not make it happen twice

    constexpr CloudFuncOptions operator|(const CloudFuncOptions& b) const {
        return {ErrorDisplayOptions(int(ErrorOptions) | int(b.ErrorOptions)),
                ShouldUseLocalCache || b.ShouldUseLocalCache,
                ShouldDisableRetry || b.ShouldDisableRetry,
                ShouldExpectScriptErrors || b.ShouldExpectScriptErrors,
                ShouldRetryTransient || b.ShouldRetryTransient,
                ShouldSendOnce || b.ShouldSendOnce};
    }
    static constexpr CloudFuncOptions PopupIf(bool displayErrorToUser) {
        return {displayErrorToUser ? ErrorDisplayOptions::All : ErrorDisplayOptions::None};
    }

    static const CloudFuncOptions None, UseLocalCache, NoRetry, ExpectScriptErrors, RetryTransient, SendOnce, ErrorPopup,
        ErrorPopupLocalCache;
};

inline constexpr CloudFuncOptions CloudFuncOptions::None{};
inline constexpr CloudFuncOptions CloudFuncOptions::UseLocalCache{.ShouldUseLocalCache = true};
inline constexpr CloudFuncOptions CloudFuncOptions::NoRetry{.ShouldDisableRetry = true};
inline constexpr CloudFuncOptions CloudFuncOptions::ExpectScriptErrors{.ShouldExpectScriptErrors = true};
inline constexpr CloudFuncOptions CloudFuncOptions::RetryTransient{.ShouldRetryTransient = true};
inline constexpr CloudFuncOptions CloudFuncOptions::SendOnce{.ShouldSendOnce = true};
inline constexpr CloudFuncOptions CloudFuncOptions::ErrorPopup = PopupIf(true);
inline constexpr CloudFuncOptions CloudFuncOptions::ErrorPopupLocalCache = ErrorPopup | UseLocalCache;

}  // namespace game
