#pragma once

#include <string>
#include <string_view>

#include "game/framework/localization/language_key.h"
#include "game/online/generation/records.h"

// Helpers for texts that players write for the generator.
namespace game {

std::string StripNamePlacement(std::string_view style);  // without what was added to say where the name goes
int CountWords(std::string_view);
std::string TruncatePrompt(std::string_view, int limit);  // with an ellipsis when something is missing; UTF-16 units
LanguageKey CreativityText(float temperature);            // 0 to 2: how far the generator may stray from the words

void SayUnknownWords(const GenerationRecord&);  // on a card at the side, if there are any

}  // namespace game
