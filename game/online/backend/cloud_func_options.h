#pragma once

#include "game/framework/core/error_display.h"

namespace game {

// How a call to the backend is treated. Combine the presets: CloudFuncOptions::ErrorPopup | CloudFuncOptions::RetryTransient.
struct CloudFuncOptions {
    ErrorDisplayOptions errorOptions = ErrorDisplayOptions::None;
    bool shouldUseLocalCache = false;       // an equal call of the last five minutes answers it
    bool shouldDisableRetry = false;        // an expired session fails it, instead of asking the player to log in
    bool shouldExpectScriptErrors = false;  // a refusal by the function is no fault of the game
    bool shouldRetryTransient = false;      // three tries, each within the time limit
    // The call creates something, so it isn't repeated when there is no answer: it might happen twice
    bool shouldSendOnce = false;
    bool isAnonymous = false;  // for who is about to log in: an older session may have ended, and the server would refuse it

    constexpr CloudFuncOptions operator|(const CloudFuncOptions& b) const {
        return {ErrorDisplayOptions(int(errorOptions) | int(b.errorOptions)),
                shouldUseLocalCache || b.shouldUseLocalCache,
                shouldDisableRetry || b.shouldDisableRetry,
                shouldExpectScriptErrors || b.shouldExpectScriptErrors,
                shouldRetryTransient || b.shouldRetryTransient,
                shouldSendOnce || b.shouldSendOnce,
                isAnonymous || b.isAnonymous};
    }
    static constexpr CloudFuncOptions PopupIf(bool displayErrorToUser) {
        return {displayErrorToUser ? ErrorDisplayOptions::All : ErrorDisplayOptions::None};
    }

    static const CloudFuncOptions None, UseLocalCache, NoRetry, ExpectScriptErrors, RetryTransient, SendOnce, Anonymous,
        ErrorPopup, ErrorPopupLocalCache;
};

inline constexpr CloudFuncOptions CloudFuncOptions::None{};
inline constexpr CloudFuncOptions CloudFuncOptions::UseLocalCache{.shouldUseLocalCache = true};
inline constexpr CloudFuncOptions CloudFuncOptions::NoRetry{.shouldDisableRetry = true};
inline constexpr CloudFuncOptions CloudFuncOptions::ExpectScriptErrors{.shouldExpectScriptErrors = true};
inline constexpr CloudFuncOptions CloudFuncOptions::RetryTransient{.shouldRetryTransient = true};
inline constexpr CloudFuncOptions CloudFuncOptions::SendOnce{.shouldSendOnce = true};
inline constexpr CloudFuncOptions CloudFuncOptions::Anonymous{.isAnonymous = true};
inline constexpr CloudFuncOptions CloudFuncOptions::ErrorPopup = PopupIf(true);
inline constexpr CloudFuncOptions CloudFuncOptions::ErrorPopupLocalCache = ErrorPopup | UseLocalCache;

}  // namespace game
