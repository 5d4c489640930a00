#include "game/screens/designer/prompts.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <cstdint>

#include "game/framework/localization/language.h"
#include "game/framework/util/trim.h"
#include "game/shell/notifications/notifications_manager.h"

namespace game {

std::string StripNamePlacement(std::string_view style) {
    constexpr std::string_view kOpen = "<name-placement>", kClose = "</name-placement>";
    std::string text(style);
    for (std::size_t from; (from = text.find(kOpen)) != text.npos;) {
        const std::size_t to = text.find(kClose, from);
        if (to == text.npos) break;
        text = std::string(Trim(std::string_view(text).substr(0, from))) + " " +
               std::string(Trim(std::string_view(text).substr(to + kClose.size())));
    }
    return std::string(Trim(text));
}

int CountWords(std::string_view text) {
    int words = 0;
    bool before = false;
    for (const char letter : text) {
        const bool blank = std::string_view(" \t\r\n\v\f").contains(letter);
        if (!blank && !before) words++;
        before = !blank;
    }
    return words;
}

std::string TruncatePrompt(std::string_view text, int limit) {
    const std::string_view trimmed = Trim(text);
    int units = 0;
    for (std::size_t i = 0; i < trimmed.size(); i++) {
        const auto byte = uint8_t(trimmed[i]);
        if ((byte & 0xC0) == 0x80) continue;  // a later byte of the same letter
        units += byte >= 0xF0 ? 2 : 1;
        if (units > limit) return std::string(Trim(trimmed.substr(0, i))) + "…";
    }
    return std::string(trimmed);
}

LanguageKey CreativityText(float temperature) {
    const LanguageKey word = temperature < 0.5f   ? LanguageKey("livery_consistent", "Consistent")
                             : temperature < 1.2f ? LanguageKey("livery_balanced", "Balanced")
                                                  : LanguageKey("livery_creative", "Creative");
    return LanguageKey("livery_creativity_label", "Creativity: {0} ({1})").With(word, fmt::format("{:.1f}", temperature));
}

void SayUnknownWords(const GenerationRecord& made) {
    const std::vector<std::string> words = made.unknownWords();
    if (!words.empty())
        StandaloneNotificationUI::ShowNotification(
            Language::GetTranslation({"livery_unknown_words", "The painter doesn't know these words"}),
            fmt::to_string(fmt::join(words, ", ")), nullptr, StandaloneNotificationUI::Corner::LowerLeft);
}

}  // namespace game
