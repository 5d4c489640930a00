#pragma once

#include <functional>
#include <optional>
#include <string>

#include "engine/core/date_time.h"
#include "engine/core/log.h"

// The social network's own login. There is none on this platform: every try counts as cancelled.
namespace game::FacebookUtil {

struct AccessToken {
    std::string userId;
    std::string tokenString;  // a secret: never log it
    engine::DateTime expirationTime;
};

inline void Login(std::function<void()> onSuccess) { engine::Log::Info("[FACEBOOK] Login cancelled: not on this platform"); }
inline void Logout() { engine::Log::Info("[FACEBOOK] User logout"); }
inline std::optional<AccessToken> UserAccessToken() { return std::nullopt; }

}  // namespace game::FacebookUtil
