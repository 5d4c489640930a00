#include "game/framework/localization/ordinals.h"

#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"

namespace game {

// 1, 2 or 3 for places that are written like these; 0 for all others.
static int Ending(int place) {
    const bool isTeen = place % 100 >= 11 && place % 100 <= 13;
    return isTeen || place % 10 > 3 ? 0 : place % 10;
}

std::string ToFormattedOrdinal(int place) {
    constexpr const char* kSuffixes[] = {"th", "st", "nd", "rd"};
    return FormatNumber(place, "N0") + (place < 1 ? "" : kSuffixes[Ending(place)]);
}

LanguageKey OrdinalKey(int place) {
    static const LanguageKey keys[] = {{"ordinal_n"}, {"ordinal_1"}, {"ordinal_2"}, {"ordinal_3"}};
    const std::string number = FormatNumber(place, "N0");
    return place < 1 ? LanguageKey::Raw(number) : keys[Ending(place)].With(number);
}
std::string ToLocalizedOrdinal(int place) { return Language::GetTranslation(OrdinalKey(place)); }

}  // namespace game
