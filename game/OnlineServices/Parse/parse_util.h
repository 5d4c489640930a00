#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "engine/core/error.h"
#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/types/value.h"
#include "game/framework/core/response.h"

// The game's line to its backend. There is no client yet: nobody is signed in, and every call fails. Tests may take its place.
namespace game {

struct ParseUser {
    std::string ObjectId;
    std::string SessionToken;  // a secret: never log it
    std::string Username = {}, Email = {};

    static inline std::shared_ptr<const ParseUser> CurrentUser;  // null: nobody
};

namespace ParseAccountAPI {
inline constinit engine::Event<> OnLogin, OnLogout;
inline bool HasAlphaAccess() { return false; }
}  // namespace ParseAccountAPI

namespace ParseUtil {

using Map = std::map<std::string, engine::Value>;
using CloudFunc = std::function<engine::Task<Response<Map>>(std::string name, Map parameters, double seconds)>;

inline engine::Task<Response<Map>> FailOffline(std::string name, Map, double) {
    co_return engine::Error("There is no backend to call " + name);
}
inline CloudFunc CallCloudFunc = &FailOffline;

inline engine::Task<> InitializeParse() { return {}; }

std::string WhyFailed(const Response<>&);  // for the log

}  // namespace ParseUtil
}  // namespace game
