#include <algorithm>
#include <charconv>
#include <string>

#include "engine/types/codec.h"
#include "game/framework/localization/composite_format.h"

using namespace engine;

namespace game {
namespace {

// A number as people write it, so that 2.675 rounds to 2.68, though no double is 2.675.
class Decimal {
public:
    explicit Decimal(const Value& number) {
        const std::string text = number.Text();  // the shortest that means this number: "-12.5", "1E-07"
        std::string_view rest = text;
        negative_ = rest.starts_with('-');
        for (const char c : rest.substr(negative_)) {
            if (c == 'E') break;
            if (c == '.') point_ = int(digits_.size());
            else digits_ += c;
        }
        if (!text.contains('.')) point_ = int(digits_.size());
        if (const std::size_t power = rest.find('E'); power != rest.npos) point_ += std::atoi(text.c_str() + power + 1);
        Trim();
    }

    bool IsZero() const { return digits_.empty(); }
    bool IsNegative() const { return negative_ && !IsZero(); }
    void Shift(int places) { point_ += places; }

    void Round(int decimals) {
        const int kept = point_ + decimals;
        if (kept >= int(digits_.size())) return;
        const bool up = kept >= 0 && digits_[std::size_t(kept)] >= '5';
        digits_.resize(std::size_t(std::max(kept, 0)));
        if (up) {
            while (digits_.ends_with('9')) digits_.pop_back();
            if (digits_.empty()) digits_ = "1", point_++;
            else digits_.back()++;
        }
        Trim();
    }

    // The number as a text, without its sign.
    std::string Text(int leastWhole, int leastDecimals, std::string_view point, std::string_view group) const {
        std::string text;
        for (int place = std::max(point_, leastWhole); place > 0; place--) {
            text += Digit(point_ - place);
            if (place > 1 && place % 3 == 1) text += group;
        }
        const int decimals = std::max(int(digits_.size()) - point_, leastDecimals);
        if (decimals > 0) text += point;
        for (int i = 0; i < decimals; i++) text += Digit(point_ + i);
        return text;
    }

private:
    char Digit(int i) const { return i >= 0 && std::size_t(i) < digits_.size() ? digits_[std::size_t(i)] : '0'; }
    void Trim() {
        while (digits_.ends_with('0')) digits_.pop_back();
        const std::size_t zeros = std::min(digits_.find_first_not_of('0'), digits_.size());
        digits_.erase(0, zeros);
        point_ = digits_.empty() ? 0 : point_ - int(zeros);
    }

    std::string digits_;  // without zeros at either end
    int point_ = 0;       // how many digits stand before the decimal point; may be negative
    bool negative_;
};

// A standard format: one letter, and perhaps how many digits.
std::string Standard(Decimal number, char letter, int digits, const CultureInfo& culture) {
    const std::string_view point = culture.decimalSeparator, group = culture.groupSeparator;
    const int decimals = digits < 0 ? 2 : digits;
    const auto sign = [&] { return number.IsNegative() ? "-" : ""; };
    switch (letter) {
        case 'D': number.Round(0); return sign() + number.Text(std::max(digits, 1), 0, point, {});
        case 'F': number.Round(decimals); return sign() + number.Text(1, decimals, point, {});
        case 'N': number.Round(decimals); return sign() + number.Text(1, decimals, point, group);
        case 'P':
            number.Shift(2);
            number.Round(decimals);
            return sign() + number.Text(1, decimals, point, group) + "%";
        default: throw FormatError(std::string("Numbers have no format ") + letter);
    }
}

// ---- Formats that are pictures of a number, such as "$#,##0.0#"

// What one section of a picture says: "$#,##0.0# cm".
struct Picture {
    std::string before, after;  // the texts before and after the number
    int leastWhole = 0, leastDecimals = 0, mostDecimals = 0;
    bool grouped = false, percent = false;

    explicit Picture(std::string_view section) {
        bool inNumber = false, afterPoint = false, comma = false;
        for (std::size_t i = 0; i < section.size(); i++) {
            const char c = section[i];
            std::string& literal = inNumber ? after : before;
            if (c == '0' || c == '#') {
                inNumber = true;
                grouped |= comma && !afterPoint;
                if (afterPoint) mostDecimals++;
                if (c == '0' && afterPoint) leastDecimals = mostDecimals;
                if (!afterPoint && (c == '0' || leastWhole)) leastWhole++;
            } else if (c == '.') inNumber = afterPoint = true;
            else if (c == ',') comma = inNumber;
            else if (c == '\\' && i + 1 < section.size()) literal += section[++i];
            else if (c == '\'' || c == '"') {
                const std::size_t end = std::min(section.find(c, i + 1), section.size());
                literal += section.substr(i + 1, end - i - 1);
                i = end;
            } else {
                percent |= c == '%';
                literal += c;
            }
        }
    }

    std::string Text(Decimal number, const CultureInfo& culture) const {
        const std::string digits = number.Text(leastWhole, leastDecimals, culture.decimalSeparator,
                                               grouped ? std::string_view(culture.groupSeparator) : std::string_view());
        return before + digits + after;
    }
    Decimal Rounded(Decimal number) const {
        if (percent) number.Shift(2);
        number.Round(mostDecimals);
        return number;
    }
};

std::vector<std::string_view> Sections(std::string_view format) {
    std::vector<std::string_view> sections;
    char quote = 0;
    std::size_t begin = 0;
    for (std::size_t i = 0; i < format.size(); i++) {
        if (quote) quote = format[i] == quote ? 0 : quote;
        else if (format[i] == '\'' || format[i] == '"') quote = format[i];
        else if (format[i] == ';') sections.push_back(format.substr(begin, i - begin)), begin = i + 1;
    }
    sections.push_back(format.substr(begin));
    return sections;
}

std::string Pictured(const Decimal& number, std::string_view format, const CultureInfo& culture) {
    const std::vector<std::string_view> sections = Sections(format);
    const bool ownNegative = number.IsNegative() && sections.size() > 1 && !sections[1].empty();
    const Picture picture(sections[ownNegative ? 1 : 0]);
    const Decimal rounded = picture.Rounded(number);
    if (rounded.IsZero() && sections.size() > 2) return Picture(sections[2]).Text(rounded, culture);
    return (rounded.IsNegative() && !ownNegative ? "-" : "") + picture.Text(rounded, culture);
}

}  // namespace

std::string FormatNumber(const Value& number, std::string_view format, const CultureInfo& culture) {
    const std::string plain = number.Text();
    if (format.empty() || plain.contains('N') || plain.contains('y')) return plain;  // NaN, Infinity
    const char letter = char(format[0] & ~0x20);
    int digits = -1;
    const auto [end, error] = std::from_chars(format.data() + 1, format.data() + format.size(), digits);
    const bool isStandard = letter >= 'A' && letter <= 'Z' && end == format.data() + format.size();
    return isStandard ? Standard(Decimal(number), letter, std::min(digits, 99), culture)
                      : Pictured(Decimal(number), format, culture);
}

}  // namespace game
