#pragma once

#include <string>
#include <string_view>

#include "game/framework/localization/language_key.h"
#include "game/online/generation/records.h"

// Helpers for texts that players write for the generator.
namespace game {

std::string StripNamePlacement(std::string_view style);  // removes what was added to say where the name goes
int CountWords(std::string_view);
// Shortens the text to so many UTF-16 units, with an ellipsis when something is missing
std::string TruncatePrompt(std::string_view, int limit);
LanguageKey CreativityText(float temperature);  // 0 to 2: how far the generator may stray from the words

void SayUnknownWords(const GenerationRecord&);  // shows the words that the generator didn't know on a card, if there are any

}  // namespace game
