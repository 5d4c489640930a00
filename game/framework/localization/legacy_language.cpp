#include "game/framework/localization/legacy_language.h"

#include <cctype>
#include <string>

#include "engine/ui/sprite/label.h"
#include "game/framework/localization/language.h"

namespace game {

static std::string InCase(std::string_view key, bool upper, bool upperFirst) {
    std::string result(key);
    for (bool first = true; char& c : result) {
        const auto letter = static_cast<unsigned char>(c);
        c = char(upper || (first && upperFirst) ? std::toupper(letter) : std::tolower(letter));
        first = c == ' ';
    }
    return result;
}

// The tables write the keys in any letter case.
void LegacyLanguage::Update(engine::ui::sprite::Label* label, std::string_view key) {
    if (!label) return;
    for (const std::string_view isoCode : {Language::ISOCode(), std::string_view("en")})
        for (const std::string& form :
             {std::string(key), InCase(key, true, true), InCase(key, false, false), InCase(key, false, true)}) {
            std::string translation;
            if (!Language::TryGetRawTranslation(isoCode, form, translation)) continue;
            if (Language::onLookup) Language::onLookup({key, std::string(key), translation, isoCode == Language::ISOCode()});
            label->Set(translation);
            label->languageKey = key;
            return;
        }
    if (!Language::onLookup) return;
    std::string shown = label->Text();
    Language::onLookup({key, std::string(key), shown, false});
    label->Set(shown);
}

}  // namespace game
