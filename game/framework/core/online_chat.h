#pragma once

#include <functional>
#include <string>

#include "engine/assets/preferences.h"
#include "engine/core/task.h"

// With online chat off, no stranger's words reach the player, and none of theirs a stranger. What players write on signs and trucks while
// others are there is a chat, too, and so are their names, reviews and announcements. Whoever shows or sends such words asks here.
//     What is published stands there for all, and can be reported: anybody may read its name, and alone also its signs. But what this player
// publishes goes out only with a parent's password.
namespace game::OnlineChat {

inline constexpr const char *kKey = "parental_online_chat", *kPasswordKey = "parental_password";  // a salted digest

inline bool isInSession = false;  // with others

// Whether a parent lets this player talk with strangers. The options have the switch, behind a password.
inline bool IsAllowed() { return engine::Preferences::Int(kKey, 1) == 1; }

inline std::string Passed(std::string words) { return IsAllowed() ? std::move(words) : std::string(); }

// Whoever drives alone reads the signs of published levels.
inline bool ShowsSigns() { return !isInSession || IsAllowed(); }
inline std::string_view OnSign(std::string_view text) { return ShowsSigns() ? text : std::string_view(); }

// Before anything goes out to everybody that the player has named or written. Without chat it asks a parent.
inline std::function<engine::Task<bool>()> askParent;  // the options fill it in
inline engine::Task<bool> MayPublish() { co_return IsAllowed() || (askParent && co_await askParent()); }

}  // namespace game::OnlineChat
