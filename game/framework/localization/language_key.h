#pragma once

#include <array>
#include <compare>
#include <concepts>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/types/value.h"
#include "game/framework/localization/key_text.h"

namespace game {

// Any text that a player sees, before it is translated: a key, its English default, and what fills its {0}, {1} ...
//     LanguageKey("race_won", "You won {0}!", "Under the trophy").With(prize)
// Language::GetTranslation gives the text; a Localizer keeps it on a label. Making, copying and comparing one is cheap
// enough for every frame.
class LanguageKey {
public:
    LanguageKey() = default;  // the same as None
    LanguageKey(KeyText key, KeyText english = {}, std::string_view noteForTranslators = {});

    static LanguageKey FromData(KeyText key);    // a key from files or records; null gives None
    static LanguageKey Raw(engine::Value text);  // shown as it is, untranslated
    static LanguageKey Format(std::string_view format, engine::Value, engine::Value);  // untranslated too, but filled in

    // Sets the arguments, and drops earlier ones. They may be numbers, texts, dates, or other keys.
    template <class... A> requires(sizeof...(A) > 0 && (... && std::convertible_to<A, engine::Value>))
    LanguageKey With(const A&... arguments) const {
        const std::array<engine::Value, sizeof...(A)> all{engine::Value(arguments)...};
        return WithAll(all);
    }
    LanguageKey WithAll(std::span<const engine::Value> arguments) const;

    std::string_view Key() const { return key_.View(); }
    std::string_view English() const { return english_.View(); }
    bool HasKey() const { return !key_.IsNull(); }
    bool HasEnglish() const { return !english_.IsNull(); }
    int ArgumentCount() const { return count_; }
    const engine::Value& GetArgument(int index) const;

    // Compares keys and arguments, but not the English defaults.
    bool operator==(const LanguageKey&) const;
    std::partial_ordering operator<=>(const LanguageKey&) const;  // unordered: arguments that cannot be compared
    std::size_t GetHashCode() const;

    static const LanguageKey None;
    static constexpr std::string_view kRawFormat = "$raw";  // the key of texts that are shown as they are

    static void Describe(engine::Type<LanguageKey>&);

private:
    static constexpr int kInline = 3;

    KeyText key_, english_;
    int count_ = 0;
    std::array<engine::Value, kInline> first_;
    std::vector<engine::Value> more_;
};

}  // namespace game

template <> struct std::hash<game::LanguageKey> {
    std::size_t operator()(const game::LanguageKey& key) const noexcept { return key.GetHashCode(); }
};
