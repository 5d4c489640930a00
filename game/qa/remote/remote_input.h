#pragma once

#include <string>
#include <string_view>

#include "game/framework/io/json.h"

namespace game {

// Where fingers are and were, in pixels from the lower left, and the screen's size: {"events":[...],"w":1280,"h":720}
Json::Map RecentTouches(double milliseconds);

void LetGoRemoteInput();                            // releases all keys and touches that remote testers hold
void LetGoRemoteInput(std::string_view sessionId);  // releases those of the session whose page was closed

// Turns testers' names of keys ("enter", "up", "7", ";") into those that tours use. Other texts stay as they are.
std::string KeyWord(std::string_view name);

}  // namespace game
