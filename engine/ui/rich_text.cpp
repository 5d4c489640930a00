#include "engine/ui/rich_text.h"

#include <fribidi.h>

#include <algorithm>
#include <charconv>
#include <numeric>
#include <optional>
#include <span>
#include <string>

#include "engine/ui/capitals.h"
#include "engine/ui/units.h"

namespace engine::ui {
namespace {

constexpr char32_t kZeroWidthSpace = 0x200B;

// Hamza and the stretching line have one form only: they look the same in texts that are shaped.
bool IsUnshapedArabic(char32_t letter) {
    return letter >= 0x0620 && letter <= 0x064A && letter != 0x0621 && letter != 0x0640;
}

std::vector<RichLetter> LettersOf(std::string_view text) {
    std::vector<RichLetter> letters;
    letters.reserve(text.size());
    for (int unit = 0; !text.empty();) {
        const Letter letter = FirstLetter(text);
        letters.push_back({letter.code, unit, 0});
        unit += letter.Units();
        text.remove_prefix(std::size_t(letter.bytes));
    }
    return letters;
}

// What players type has not gone through the shaper of translated texts: letters take their joined forms here, and come
// into the order in which they stand on the screen.
void ShapeTyped(std::span<RichLetter> letters) {
    const std::size_t count = letters.size();
    const auto length = FriBidiStrIndex(count);
    std::vector<FriBidiChar> codes(count);
    std::vector<FriBidiCharType> types(count);
    std::vector<FriBidiBracketType> brackets(count);
    std::vector<FriBidiLevel> levels(count);
    std::vector<FriBidiArabicProp> joining(count);
    std::vector<FriBidiStrIndex> order(count);
    std::ranges::transform(letters, codes.begin(), &RichLetter::code);
    std::iota(order.begin(), order.end(), 0);

    FriBidiParType direction = FRIBIDI_PAR_RTL;
    fribidi_get_bidi_types(codes.data(), length, types.data());
    fribidi_get_bracket_types(codes.data(), length, types.data(), brackets.data());
    if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), length, &direction, levels.data())) return;
    fribidi_get_joining_types(codes.data(), length, joining.data());
    fribidi_join_arabic(types.data(), length, levels.data(), joining.data());
    fribidi_shape(FRIBIDI_FLAGS_DEFAULT | FRIBIDI_FLAGS_ARABIC, levels.data(), length, joining.data(), codes.data());
    if (!fribidi_reorder_line(FRIBIDI_FLAG_REORDER_NSM, types.data(), length, 0, direction, levels.data(), codes.data(),
                              order.data()))
        return;
    const std::vector<RichLetter> typed(letters.begin(), letters.end());
    for (std::size_t i = 0; i < count; i++) {
        letters[i] = typed[std::size_t(order[i])];
        letters[i].code = codes[i];
    }
}

void ShapeTyped(std::vector<RichLetter>& letters) {
    for (auto first = letters.begin(); first != letters.end();) {
        const auto last = std::ranges::find(first, letters.end(), U'\n', &RichLetter::code);
        ShapeTyped({first, last});
        std::reverse(first, last);
        first = last == letters.end() ? last : last + 1;
    }
}

// ---- Tags

struct NamedColour {
    std::string_view name;
    Colour colour;
};
constexpr NamedColour kColours[] = {
    {"white", {1, 1, 1}},         {"black", {0, 0, 0}},         {"red", {1, 0, 0}},       {"green", {0, 1, 0}},
    {"blue", {0, 0, 1}},          {"yellow", {1, 0.92f, 0}},    {"orange", {1, 0.5f, 0}}, {"purple", {0.63f, 0.13f, 0.94f}},
    {"grey", {0.5f, 0.5f, 0.5f}}, {"gray", {0.5f, 0.5f, 0.5f}}, {"cyan", {0, 1, 1}},      {"magenta", {1, 0, 1}},
};

std::optional<Colour> ReadColour(std::string_view value) {
    if (const auto named = std::ranges::find(kColours, value, &NamedColour::name); named != std::end(kColours))
        return named->colour;
    return value.starts_with('#') ? Colour::FromHex(value) : std::nullopt;
}

std::optional<float> ReadNumber(std::string_view value) {
    float number = 0;
    if (value.starts_with('+')) value.remove_prefix(1);
    const auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), number);
    return error == std::errc() && end == value.data() + value.size() ? std::optional(number) : std::nullopt;
}

uint16_t NumberOf(RichText& text, const LetterStyle& style) {
    const auto known = std::ranges::find(text.styles, style) - text.styles.begin();
    if (std::size_t(known) == text.styles.size()) text.styles.push_back(style);
    return uint16_t(known);
}

class TagReader {
public:
    TagReader(RichText& text, const TextStyle& whole) : text_(text), size_(whole.size) {
        styles_.push_back({whole.colour, 1, whole.style});
        text_.styles = styles_;
    }

    void Read(std::span<const RichLetter> letters, bool markup) {
        for (std::size_t i = 0; i < letters.size(); i++) {
            if (markup && letters[i].code == '<')
                if (const std::size_t length = ReadTag(letters.subspan(i))) {
                    i += length - 1;
                    continue;
                }
            RichLetter letter = letters[i];
            letter.style = style_;
            text_.letters.push_back(letter);
        }
    }

private:
    enum Kind { ColourTag, SizeTag, BoldTag, ItalicTag, StrikeTag, kKinds };

    // Gives the tag's length; 0: this is no tag, and is shown as text.
    std::size_t ReadTag(std::span<const RichLetter> letters) {
        constexpr std::size_t kLongest = 64;
        std::string tag;
        std::size_t length = 1;
        for (; length < letters.size() && letters[length].code != '>'; length++) {
            if (length > kLongest || letters[length].code >= 0x80) return 0;
            tag += char(letters[length].code);
        }
        if (length == letters.size()) return 0;
        return Apply(tag, letters[0].unit) ? length + 1 : 0;
    }

    bool Apply(std::string_view tag, int unit) {
        const bool ends = tag.starts_with('/');
        if (ends) tag.remove_prefix(1);
        const std::size_t equals = std::min(tag.find('='), tag.size());
        const std::string_view name = tag.substr(0, equals);
        std::string_view value = tag.substr(std::min(equals + 1, tag.size()));
        if (value.size() > 1 && value.starts_with('"') && value.ends_with('"')) value = value.substr(1, value.size() - 2);

        if (name == "br" && !ends) return Put({'\n', unit, style_});
        if (name == "sprite" && !ends) {
            const auto number = ReadNumber(value);
            return number && Put({0xFFFC, unit, style_, int16_t(std::clamp(*number, 0.f, 32767.f))});
        }
        constexpr std::string_view kNames[] = {"color", "size", "b", "i", "s"};
        const auto kind = std::size_t(std::ranges::find(kNames, name) - kNames);
        return kind < kKinds && (ends ? End(Kind(kind)) : Begin(Kind(kind), value));
    }

    bool Put(RichLetter letter) {
        text_.letters.push_back(letter);
        return true;
    }

    bool Begin(Kind kind, std::string_view value) {
        LetterStyle next = styles_.back();
        switch (kind) {
            case ColourTag: {
                const auto colour = ReadColour(value);
                if (!colour) return false;
                next.colour = *colour;
                next.keepsColour = true;
                break;
            }
            case SizeTag: {
                const bool share = value.ends_with('%');
                const auto number = ReadNumber(value.substr(0, value.size() - std::size_t(share)));
                if (!number) return false;
                const bool more = value.starts_with('+') || value.starts_with('-');
                next.size = share ? *number / 100 : (*number + (more ? size_ : 0)) / std::max(size_, 1e-3f);
                next.size = std::clamp(next.size, 0.f, 100.f);
                break;
            }
            case BoldTag: next.style |= FontStyle::Bold; break;
            case ItalicTag: next.style |= FontStyle::Italic; break;
            case StrikeTag: next.style |= FontStyle::Strikethrough; break;
            case kKinds: break;
        }
        open_.push_back(kind);
        styles_.push_back(next);
        Use(next);
        return true;
    }

    // Closes the last open tag of this kind. Tags that were opened after it stay open.
    bool End(Kind kind) {
        const auto last = std::ranges::find(open_.rbegin(), open_.rend(), kind);
        if (last == open_.rend()) return true;
        const auto at = open_.rend() - last - 1;
        const LetterStyle before = styles_[std::size_t(at)], without = styles_.back();
        open_.erase(open_.begin() + at);
        styles_.erase(styles_.begin() + at + 1);
        LetterStyle& now = styles_.back();
        now = without;
        if (kind == ColourTag) now.colour = before.colour, now.keepsColour = before.keepsColour;
        if (kind == SizeTag) now.size = before.size;
        if (kind >= BoldTag) {
            const FontStyle flag = kind == BoldTag     ? FontStyle::Bold
                                   : kind == ItalicTag ? FontStyle::Italic
                                                       : FontStyle::Strikethrough;
            now.style = (now.style & ~flag) | (before.style & flag);
        }
        Use(now);
        return true;
    }

    void Use(const LetterStyle& style) { style_ = NumberOf(text_, style); }

    RichText& text_;
    float size_;
    std::vector<LetterStyle> styles_;  // of the open tags, the outermost first; before them that of the whole text
    std::vector<Kind> open_;
    uint16_t style_ = 0;
};

void ChangeCase(RichText& text) {
    constexpr float kSmallCapital = 0.8f;
    for (RichLetter& letter : text.letters) {
        LetterStyle style = text.styles[letter.style];
        const char32_t capital = Capital(letter.code);
        if (Has(style.style, FontStyle::SmallCaps) && capital != letter.code) {
            style.size *= kSmallCapital;
            letter.style = NumberOf(text, style);
        }
        if (Has(style.style, FontStyle::UpperCase) || Has(style.style, FontStyle::SmallCaps)) letter.code = capital;
        else if (Has(style.style, FontStyle::LowerCase)) letter.code = Small(letter.code);
    }
}

}  // namespace

bool IsFromRight(char32_t letter) {
    return (letter >= 0x0590 && letter <= 0x08FF) || (letter >= 0xFB1D && letter <= 0xFDFF) ||
           (letter >= 0xFE70 && letter <= 0xFEFC);
}

RichText ReadRichText(std::string_view text, const TextStyle& style) {
    RichText rich;
    std::vector<RichLetter> letters = LettersOf(text);
    const bool typed = std::ranges::any_of(letters, IsUnshapedArabic, &RichLetter::code);
    // Translations into right-to-left languages are stored in the order of the screen, with reversed tags. If one has tags
    // but no letter of such a script, it is known by the zero-width space that the shaper leaves at its end.
    rich.fromRight = typed || style.fromRight || text.find("\u200B>") != text.npos ||
                     std::ranges::any_of(letters, IsFromRight, &RichLetter::code);
    if (rich.fromRight && !typed && !style.fromRight) std::ranges::reverse(letters);
    TagReader(rich, style).Read(letters, style.markup);
    if (typed) ShapeTyped(rich.letters);
    std::erase_if(rich.letters, [](const RichLetter& letter) {
        return letter.code == kZeroWidthSpace || letter.code == 0xFEFF || letter.code == '\r';
    });
    ChangeCase(rich);
    return rich;
}

}  // namespace engine::ui
