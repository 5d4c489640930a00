#include "game/framework/localization/culture.h"

#include <unicode/datefmt.h>
#include <unicode/decimfmt.h>
#include <unicode/dtfmtsym.h>
#include <unicode/smpdtfmt.h>

#include <algorithm>
#include <map>
#include <memory>

namespace game {
namespace {

std::string Text(const icu::UnicodeString& text) {
    std::string utf8;
    return text.toUTF8String(utf8);
}

template <std::size_t N> void Take(std::array<std::string, N>& names, const icu::UnicodeString* from, int count) {
    std::transform(from, from + std::min<int>(count, N), names.begin(), Text);
}

// The library's patterns differ from ours in three letters, and have one letter where ours has a number of them.
std::string Pattern(const icu::DateFormat* format) {
    icu::UnicodeString theirs;
    if (auto* simple = dynamic_cast<const icu::SimpleDateFormat*>(format)) simple->toPattern(theirs);
    const std::string from = Text(theirs);
    std::string pattern;
    for (std::size_t i = 0; i < from.size(); i++) {
        const bool alone = from.find(from[i], i + 1) != i + 1 && (i == 0 || from[i - 1] != from[i]);
        switch (from[i]) {
            case 'E': pattern += alone ? "ddd" : "d"; break;
            case 'a': pattern += "tt"; break;
            case 'L': pattern += 'M'; break;
            case 'y': pattern += alone ? "yyyy" : "y"; break;
            case 'G': break;
            default: pattern += from[i];
        }
    }
    return pattern;
}

CultureInfo Load(int cultureCode) {
    UErrorCode error = U_ZERO_ERROR;
    char name[ULOC_FULLNAME_CAPACITY];
    uloc_getLocaleForLCID(uint32_t(cultureCode), name, sizeof name, &error);
    if (U_FAILURE(error)) return CultureInfo::English();
    const icu::Locale locale((std::string(name) + "@numbers=latn;calendar=gregorian").c_str());

    CultureInfo culture;
    const icu::DecimalFormatSymbols numbers(locale, error);
    const icu::DateFormatSymbols dates(locale, error);
    if (U_FAILURE(error)) return CultureInfo::English();
    using Numbers = icu::DecimalFormatSymbols;
    culture.decimalSeparator = Text(numbers.getSymbol(Numbers::kDecimalSeparatorSymbol));
    culture.groupSeparator = Text(numbers.getSymbol(Numbers::kGroupingSeparatorSymbol));
    culture.currency = Text(numbers.getSymbol(Numbers::kCurrencySymbol));

    using Dates = icu::DateFormatSymbols;
    int count;
    const auto* days = dates.getWeekdays(count, Dates::FORMAT, Dates::WIDE);  // the first is empty
    Take(culture.days, days + 1, count - 1);
    days = dates.getWeekdays(count, Dates::FORMAT, Dates::ABBREVIATED);
    Take(culture.shortDays, days + 1, count - 1);
    Take(culture.months, dates.getMonths(count, Dates::FORMAT, Dates::WIDE), count);
    Take(culture.shortMonths, dates.getMonths(count, Dates::FORMAT, Dates::ABBREVIATED), count);
    const auto* halves = dates.getAmPmStrings(count);
    culture.am = Text(halves[0]);
    culture.pm = Text(halves[1]);

    using Format = icu::DateFormat;
    const auto date = [&](Format::EStyle style) {
        return Pattern(std::unique_ptr<Format>(Format::createDateInstance(style, locale)).get());
    };
    const auto time = [&](Format::EStyle style) {
        return Pattern(std::unique_ptr<Format>(Format::createTimeInstance(style, locale)).get());
    };
    culture.shortDate = date(Format::kShort);
    culture.longDate = date(Format::kFull);
    culture.shortTime = time(Format::kShort);
    culture.longTime = time(Format::kMedium);
    return culture;
}

}  // namespace

const CultureInfo& CultureInfo::English() {
    static const CultureInfo english;
    return english;
}

const CultureInfo& CultureInfo::Invariant() {
    static const CultureInfo invariant = [] {
        CultureInfo culture;
        culture.currency = "¤";
        culture.shortDate = "MM/dd/yyyy";
        culture.longDate = "dddd, dd MMMM yyyy";
        culture.shortTime = "HH:mm";
        culture.longTime = "HH:mm:ss";
        return culture;
    }();
    return invariant;
}

const CultureInfo& CultureInfo::Get(int cultureCode) {
    static std::map<int, CultureInfo> known{{1033, English()}};
    const auto found = known.find(cultureCode);
    return found == known.end() ? known.emplace(cultureCode, Load(cultureCode)).first->second : found->second;
}

bool CultureInfo::IsNeutral(int cultureCode) { return cultureCode < 0x400 || cultureCode >= 0x7C00; }

}  // namespace game
