#include <algorithm>

#include "engine/types/codec.h"
#include "game/framework/localization/composite_format.h"

using namespace engine;

namespace game {
namespace {

std::string Padded(int number, std::size_t width) {
    std::string text = std::to_string(number);
    return text.size() < width ? std::string(width - text.size(), '0') + text : text;
}

// The text for a run of the same letter in a pattern, such as "yyyy".
std::string Part(DateTime date, char letter, std::size_t count, const CultureInfo& culture) {
    const DateTime::Calendar fields = date.Fields();
    const std::size_t weekday = std::size_t(date.Weekday()), month = std::size_t(fields.month - 1);
    const int hour = (fields.hour + 11) % 12 + 1;
    switch (letter) {
        case 'd':
            return count > 3 ? culture.days[weekday] : count == 3 ? culture.shortDays[weekday] : Padded(fields.day, count);
        case 'M':
            return count > 3 ? culture.months[month] : count == 3 ? culture.shortMonths[month] : Padded(fields.month, count);
        case 'y': return Padded(count > 2 ? fields.year : fields.year % 100, count);
        case 'h': return Padded(hour, std::min<std::size_t>(count, 2));
        case 'H': return Padded(fields.hour, std::min<std::size_t>(count, 2));
        case 'm': return Padded(fields.minute, std::min<std::size_t>(count, 2));
        case 's': return Padded(fields.second, std::min<std::size_t>(count, 2));
        case 'f': return Padded(fields.ticks, 7).substr(0, count);
        case 't': return fields.hour < 12 ? culture.am : culture.pm;
        default: return std::string(count, letter);
    }
}

std::string Pictured(DateTime date, std::string_view picture, const CultureInfo& culture) {
    std::string text;
    while (!picture.empty()) {
        const char c = picture[0];
        std::size_t used = std::min(picture.find_first_not_of(c), picture.size());
        if (c == '\'' || c == '"') {
            used = std::min(picture.find(c, 1), picture.size() - 1) + 1;
            text += picture.substr(1, used - 2);
        } else if (c == '\\') {
            used = std::min<std::size_t>(2, picture.size());
            text += picture.substr(1, used - 1);
        } else text += Part(date, c, used, culture);
        picture.remove_prefix(used);
    }
    return text;
}

std::string Standard(char letter, const CultureInfo& culture) {
    switch (letter) {
        case 'd': return culture.shortDate;
        case 'D': return culture.longDate;
        case 't': return culture.shortTime;
        case 'T': return culture.longTime;
        case 'f': return culture.longDate + " " + culture.shortTime;
        case 'F': return culture.longDate + " " + culture.longTime;
        case 'g': return culture.shortDate + " " + culture.shortTime;
        case 'G': return culture.shortDate + " " + culture.longTime;
        case 'm':
        case 'M': return "MMMM d";
        case 'y':
        case 'Y': return "MMMM yyyy";
        default: throw FormatError(std::string("Dates have no format ") + letter);
    }
}

}  // namespace

std::string FormatDate(DateTime date, std::string_view format, const CultureInfo& culture) {
    if (format == "o" || format == "O") return date.Text();
    return format.size() == 1 ? Pictured(date, Standard(format[0], culture), culture) : Pictured(date, format, culture);
}

}  // namespace game
