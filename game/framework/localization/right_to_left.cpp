#include "game/framework/localization/right_to_left.h"

#include <fribidi.h>

#include <algorithm>
#include <numeric>
#include <ranges>
#include <span>
#include <vector>

#include "engine/ui/rich_text.h"
#include "engine/ui/units.h"

using namespace engine::ui;

namespace game {

bool HasRightToLeft(std::string_view text) {
    for (; !text.empty(); text.remove_prefix(std::size_t(FirstLetter(text).bytes)))
        if (IsFromRight(FirstLetter(text).code)) return true;
    return false;
}

bool HasJoinedForms(std::string_view text) {
    for (; !text.empty(); text.remove_prefix(std::size_t(FirstLetter(text).bytes))) {
        const char32_t code = FirstLetter(text).code;
        if ((code >= 0xFB50 && code <= 0xFDFF) || (code >= 0xFE70 && code <= 0xFEFC)) return true;
    }
    return false;
}

std::string Reversed(std::string_view text) {
    std::string reversed;
    reversed.reserve(text.size());
    for (std::size_t end = text.size(); end > 0;) {
        std::size_t begin = end - 1;
        while (begin > 0 && (text[begin] & 0xC0) == 0x80) begin--;
        reversed += text.substr(begin, end - begin);
        end = begin;
    }
    return reversed;
}

static constexpr std::string_view kTurned = "\u200B";  // stands on both sides of a turned tag: so the engine knows it

// How many bytes the tag takes with which the text begins, turned or not; 0: it begins with none.
static std::size_t TagAt(std::string_view text) {
    const bool isTurned = text.starts_with(kTurned);
    const std::size_t begin = isTurned ? kTurned.size() : 0;
    if (text.size() <= begin || text[begin] != (isTurned ? '>' : '<')) return 0;
    const std::size_t end = text.find_first_of("<>", begin + 1);
    return end == text.npos || text[end] == text[begin] ? 0 : end + 1 + begin;
}

// A plus or minus stands to the left of its number also in Arabic, but would only stay there between two numbers.
static void JoinSigns(std::span<FriBidiCharType> types) {
    for (std::size_t i = 0; i + 1 < types.size(); i++) {
        const bool isAlone = i == 0 || !(FRIBIDI_IS_LETTER(types[i - 1]) || FRIBIDI_IS_NUMBER(types[i - 1]));
        if (types[i] == FRIBIDI_TYPE_ES && types[i + 1] == FRIBIDI_TYPE_EN && isAlone) types[i] = FRIBIDI_TYPE_EN;
    }
}

enum class Turn { ToScreen, Back };

static std::string FixLine(std::string_view text, Turn turn) {
    FriBidiParType direction = HasRightToLeft(text) ? FRIBIDI_PAR_RTL : FRIBIDI_PAR_LTR;  // a path begins with its slash
    // One letter without a direction of its own stands for each tag.
    constexpr FriBidiChar kObject = 0xFFFC;
    std::vector<FriBidiChar> letters;
    std::vector<std::string_view> tags;  // for each letter, the tag that it stands for; empty: none
    while (!text.empty()) {
        const Letter letter = FirstLetter(text);
        const std::size_t tag = TagAt(text);
        const std::size_t bytes = tag ? tag : std::size_t(letter.bytes);
        letters.push_back(tag ? kObject : letter.code);
        tags.push_back(text.substr(0, tag));
        text.remove_prefix(bytes);
    }

    const std::size_t count = letters.size();
    const auto length = FriBidiStrIndex(count);
    std::vector<FriBidiCharType> types(count);
    std::vector<FriBidiBracketType> brackets(count);
    std::vector<FriBidiLevel> levels(count);
    std::vector<FriBidiArabicProp> joining(count);
    std::vector<FriBidiStrIndex> order(count);  // where each letter on the screen comes from
    std::iota(order.begin(), order.end(), 0);
    fribidi_get_bidi_types(letters.data(), length, types.data());
    JoinSigns(types);
    // A dollar sign doesn't stay with its number after an Arabic letter, but does after a Hebrew one. On the way back, letters
    // stand before numbers that they followed, so all count as Hebrew.
    if (turn == Turn::Back) std::ranges::replace(types, FRIBIDI_TYPE_AL, FRIBIDI_TYPE_RTL);
    fribidi_get_bracket_types(letters.data(), length, types.data(), brackets.data());
    if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), length, &direction, levels.data()))
        throw std::bad_alloc();
    fribidi_get_joining_types(letters.data(), length, joining.data());
    fribidi_join_arabic(types.data(), length, levels.data(), joining.data());
    // On the way back, only brackets change: the alef and lam of an article stand on the screen as a lam and alef do, which
    // would become one letter.
    const FriBidiFlags shaped =
        turn == Turn::ToScreen ? FRIBIDI_FLAGS_DEFAULT | FRIBIDI_FLAGS_ARABIC : FRIBIDI_FLAG_SHAPE_MIRRORING;
    fribidi_shape(shaped, levels.data(), length, joining.data(), letters.data());
    if (!fribidi_reorder_line(FRIBIDI_FLAG_REORDER_NSM, types.data(), length, 0, direction, levels.data(), letters.data(),
                              order.data()))
        throw std::bad_alloc();

    std::string fixed;
    for (std::size_t i = 0; i < count; i++) {
        const std::string_view tag = tags[std::size_t(order[i])];
        if (tag.empty()) Append(fixed, letters[i]);
        else if (tag.starts_with(kTurned)) fixed += Reversed(tag.substr(kTurned.size(), tag.size() - 2 * kTurned.size()));
        else fixed.append(kTurned).append(Reversed(tag)).append(kTurned);
    }
    return fixed;
}

// The engine turns the whole text round again, so its last line comes first.
static std::string Turned(std::string_view text, Turn turn) {
    std::string turned;
    for (const auto line : std::views::split(text, '\n')) turned = FixLine(std::string_view(line), turn) + '\n' + turned;
    turned.pop_back();
    return turned;
}

std::string FixRightToLeft(std::string_view text) {
    return HasRightToLeft(text) ? Turned(text, Turn::ToScreen) : std::string(text);
}

// Turning a text round twice restores its reading order, while its letters stay joined.
std::string InReadingOrder(std::string_view text) {
    return HasJoinedForms(text) ? Turned(text, Turn::Back) : std::string(text);
}

}  // namespace game
