#pragma once

#include <string>
#include <string_view>

namespace game {

void LetGoRemoteInput();                            // of all that testers from afar hold
void LetGoRemoteInput(std::string_view sessionId);  // whose page was closed

// Keys as testers name them, "enter", "up", "7" or ";", in the names that steps of tours know. Others stay as they are.
std::string KeyWord(std::string_view name);

}  // namespace game
