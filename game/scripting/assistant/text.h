#pragma once

#include <optional>

#include "game/framework/io/json.h"

// Texts for a language model. Lengths count UTF-16 units, and no letter is cut in two.
namespace game::AiText {

int LengthOf(std::string_view);
std::string First(std::string_view text, int most);

std::string CutMarked(std::string_view text, int most);        // the shortened text says that it was cut
std::string CutWithEllipsis(std::string_view text, int most);  // puts "…" in place of the last letter
std::string ShortText(std::string_view text);                  // 80 letters, for progress
std::string CollapseSpaces(std::string_view text);
std::string Lowered(std::string_view text);  // changes A to Z into small letters
// `ending` must be in small letters; the case of the text does not matter
bool EndsWith(std::string_view text, std::string_view ending);

// Escapes data for use between tags, so that it can close neither its own tag nor the request.
std::string EscapeTag(std::string_view text, std::string_view tag);
// puts the tags on lines of their own, and escapes the text
std::string Tagged(std::string_view tag, std::string_view text);
std::string EscapeAttribute(std::string_view text);
std::string PromptJson(const Json&);  // JSON in which no "<" occurs

const Json::Map& MapIn(const Json&);  // returns an empty map if the value is no map

std::optional<Json::Map> ReplyObject(std::string_view reply);  // the object in a model's answer, whatever stands around it

}  // namespace game::AiText
