#pragma once

#include "engine/assets/preferences.h"

namespace game::OnlineChat {

inline constexpr const char *kKey = "parental_online_chat", *kPasswordKey = "parental_password";  // a salted digest

// Whether a parent lets this player talk with strangers. The options have the switch, behind a password.
inline bool IsAllowed() { return engine::Preferences::Int(kKey, 1) == 1; }

}  // namespace game::OnlineChat
