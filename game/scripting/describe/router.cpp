#include "game/scripting/describe/router.h"

#include <algorithm>

#include "engine/ui/units.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"

namespace game::AiRouter {
namespace {

// Translators give the words of their own language. English ones are understood everywhere.
struct WordList {
    const char *key, *english;
};

constexpr WordList kStyle{
    "ai_describe_words_style",
    "look|colour|color|font|style|theme|text|label|icon|transparent|background|outline|bold|size|bigger|"
    "smaller|larger|red|blue|green|yellow|orange|purple|pink|white|black|grey|gray|gold"},
    kPlace{"ai_describe_words_place", "move|top|bottom|left|right|corner|position|above|below|centre|center|place"},
    kRules{
        "ai_describe_words_rules",
        "rule|rules|point|points|goal|goals|win|wins|winner|lose|team|teams|round|rounds|second|seconds|minute|minutes|lap|"
        "laps|ball|truck|trucks|car|spawn|respawn|reset|kickoff|start|end|gravity|speed|faster|slower|boost|jump|damage|"
        "health|wreck|checkpoint|every|when|after|until|twice|double|half|add|remove|ai|bot|bots"};

bool Speaks(std::string_view prompt, const WordList& list) {
    std::string own;
    return Mentions(prompt, list.english) ||
           (Language::TryGetRawTranslation(Language::ISOCode(), list.key, own) && Mentions(prompt, own));
}

// Beyond ASCII, everything but punctuation counts as a letter.
bool IsOfWord(char32_t c) {
    if (c < 0x80) return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
    return c >= 0xC0 && c != 0x60C && c != 0x61B && c != 0x61F && (c < 0x2000 || c > 0x206F) && (c < 0x3000 || c > 0x303F);
}

bool EndsInWord(std::string_view text) {
    std::size_t at = text.size();
    while (at && (uint8_t(text[--at]) & 0xC0) == 0x80) {
    }
    return !text.empty() && IsOfWord(engine::ui::FirstLetter(text.substr(at)).code);
}

bool BeginsInWord(std::string_view text) { return !text.empty() && IsOfWord(engine::ui::FirstLetter(text).code); }

}  // namespace

bool Mentions(std::string_view text, std::string_view words) {
    const std::string where = InCapitals(text), all = InCapitals(words);
    for (std::string_view rest = all; !rest.empty();) {
        const std::size_t end = std::min(rest.find('|'), rest.size());
        const std::string_view word = Trim(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
        for (std::size_t at = where.find(word); !word.empty() && at != where.npos; at = where.find(word, at + 1))
            if (!EndsInWord(std::string_view(where).substr(0, at)) &&
                !BeginsInWord(std::string_view(where).substr(at + word.size())))
                return true;
    }
    return false;
}

bool IsAboutPlace(std::string_view prompt) { return Speaks(prompt, kPlace) && !Speaks(prompt, kStyle); }

bool HasUi(const AiEntryInfo& entry) {
    return std::ranges::any_of(entry.files, [](const auto& file) { return InCapitals(file.first).ends_with(".UXML"); });
}

ScriptProperties Adjustable(const AiEntryInfo& entry) {
    using enum ScriptPropertyKind;
    ScriptProperties own = entry.properties;
    std::erase_if(own, [](const ScriptPropertyInfo& each) {
        return each.kind == Object || each.kind == Prefab || each.kind == ObjectList;
    });
    return own;
}

std::string_view Pick(std::string_view prompt, const std::optional<AiEntryInfo>& entry, bool look) {
    if (!entry) return Create;
    const bool speaksOfLook = (Speaks(prompt, kPlace) || Speaks(prompt, kStyle)) && !Speaks(prompt, kRules);
    if (HasUi(*entry) && (look || speaksOfLook)) return Style;
    return look || Adjustable(*entry).empty() ? Tweak : Adjust;
}

}  // namespace game::AiRouter
