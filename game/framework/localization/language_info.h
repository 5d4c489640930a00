#pragma once

#include <optional>
#include <string_view>

#include "game/framework/localization/culture.h"

namespace engine {
template <class T> class Type;
}

namespace game {

enum class LanguageId {
    Afrikaans,
    Arabic,
    Basque,
    Belarusian,
    Bulgarian,
    Catalan,
    Chinese,
    Czech,
    Danish,
    Dutch,
    English,
    Estonian,
    Faroese,
    Finnish,
    French,
    German,
    Greek,
    Hebrew,
    Hungarian,
    Icelandic,
    Indonesian,
    Italian,
    Japanese,
    Korean,
    Latvian,
    Lithuanian,
    Norwegian,
    Polish,
    Portuguese,
    Romanian,
    Russian,
    SerboCroatian,
    Slovak,
    Slovenian,
    Spanish,
    Swedish,
    Thai,
    Turkish,
    Ukrainian,
    Vietnamese,
    ChineseSimplified,
    ChineseTraditional,
    Hindi,
    Unknown,
};
void Describe(engine::Type<LanguageId>&);

std::string_view NameOf(LanguageId);          // "German"
LanguageId LanguageCalled(std::string_view);  // Unknown: there is none of this name

// Facts about a language, whether the game is translated into it or not.
struct LanguageInfo {
    LanguageId language;
    std::string_view isoCode;  // translations are looked up by it
    int cultureCode;           // a Windows locale identifier
    bool isRightToLeft = false;

    const CultureInfo& Culture() const { return CultureInfo::Get(cultureCode); }

    static std::optional<LanguageInfo> TryGetLanguageInfo(LanguageId);
};

}  // namespace game
