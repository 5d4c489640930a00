#pragma once

#include <functional>
#include <string>

#include "engine/assets/preferences.h"
#include "engine/core/task.h"

// With online chat off, players read no words of strangers, and strangers read none of theirs. Signs and trucks that players
// write on while others are there count as chat, and so do their names, reviews and announcements. Code that shows or sends
// such words must ask here first. Published content can be read by everybody and reported: its name can always be read, its
// signs only by players who are alone. But what this player publishes needs a parent's password.
namespace game::OnlineChat {

inline constexpr const char *kKey = "parental_online_chat", *kPasswordKey = "parental_password";  // a salted digest

inline bool isInSession = false;  // whether the player is in a session with others

// Whether a parent lets this player talk with strangers. The options have the switch, behind a password.
inline bool IsAllowed() { return engine::Preferences::Int(kKey, 1) == 1; }

inline std::string Passed(std::string words) { return IsAllowed() ? std::move(words) : std::string(); }

// Players who drive alone can read the signs of published levels.
inline bool ShowsSigns() { return !isInSession || IsAllowed(); }
inline std::string_view OnSign(std::string_view text) { return ShowsSigns() ? text : std::string_view(); }

// Must be asked before anything is published that the player has named or written. With chat off, it asks a parent.
inline std::function<engine::Task<bool>()> askParent;  // set by the options
inline engine::Task<bool> MayPublish() { co_return IsAllowed() || (askParent && co_await askParent()); }

}  // namespace game::OnlineChat
