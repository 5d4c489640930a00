#pragma once

#include <functional>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "engine/core/event.h"
#include "game/framework/localization/language_info.h"
#include "game/framework/localization/language_key.h"

// The language that the game speaks, and every text in it. Main thread only.
namespace game::Language {

const LanguageInfo& Current();  // at first, the language of the machine, or English if the game doesn't know that
inline LanguageId CurrentLanguage() { return Current().language; }
inline std::string_view ISOCode() { return Current().isoCode; }

bool Supported(LanguageId);
const LanguageInfo* FindSupportedLanguage(LanguageId);  // nullptr: the game isn't translated into it
const LanguageInfo* FindSupportedLanguage(std::string_view isoCode);
void SetLanguage(LanguageId);  // throws for one that is not supported
inline constinit engine::Event<LanguageId> OnLanguageChanged;

// Hears each text that is looked up, and may change what is shown. For tours, which name texts in English, and for whoever
// looks for gaps in the tables, or for screens that are too narrow.
struct Lookup {
    std::string_view key;
    std::string english;
    std::string& shown;
    bool isTranslated;  // false: the language has no text of its own
};
inline std::function<void(const Lookup&)> onLookup;

// The text to show. A key that nobody has translated gives the text of the English table, its English default, or, without
// either, the key itself. Throws when the phrase wants more arguments than the key has.
std::string GetTranslation(const LanguageKey&);
std::string GetTranslation(LanguageId, const LanguageKey&);

// Texts for the screen, one after the other: put together with +, they would read backwards in Arabic.
std::string Joined(std::initializer_list<std::string_view>);

// The phrase as the translators wrote it: arguments are not filled in, Arabic is not prepared for the screen.
std::string GetRawTranslation(std::string_view key);  // the key, when there is none
std::string GetRawTranslation(LanguageId, std::string_view key);
bool TryGetRawTranslation(std::string_view isoCode, std::string_view key, std::string& translation);

// For numbers and dates in the language of the player. Those inside translated texts are written the English way.
const CultureInfo& FormattingCulture();
const CultureInfo& GetDateTimeFormatInfo();  // with the names of the months

}  // namespace game::Language
