#pragma once

#include <string>
#include <string_view>

namespace game {

// Arabic and Hebrew as the screen wants them: letters in their joined forms, from left to right in the order in which they
// stand there. Tags are turned round with them: "<b>" becomes ">b<". Other texts stay as they are.
std::string FixRightToLeft(std::string_view text);

// Undoes the reordering of FixRightToLeft, for a text that becomes a part of another. The letters stay joined.
std::string InReadingOrder(std::string_view text);

bool HasRightToLeft(std::string_view text);   // any letter of such a script
bool HasJoinedForms(std::string_view text);   // whether the text has been through FixRightToLeft
std::string Reversed(std::string_view text);  // the last letter first

}  // namespace game
