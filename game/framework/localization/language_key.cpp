#include "game/framework/localization/language_key.h"

#include <algorithm>

#include "engine/core/error.h"
#include "engine/types/type.h"

using namespace engine;

namespace VYRFramework {

KeyText KeyText::Trimmed() const {
    constexpr std::string_view kSpace = " \t\n\v\f\r";
    KeyText trimmed = *this;
    const std::size_t first = std::min(view_.find_first_not_of(kSpace), view_.size());
    trimmed.view_.remove_prefix(first);
    trimmed.view_.remove_suffix(trimmed.view_.size() - (trimmed.view_.find_last_not_of(kSpace) + 1));
    return trimmed;
}

const LanguageKey LanguageKey::None{};

LanguageKey::LanguageKey(KeyText key, KeyText english, std::string_view)
    : m_key(key.Trimmed()), m_english(std::move(english)) {}

LanguageKey LanguageKey::FromData(KeyText key) { return LanguageKey(std::move(key)); }
LanguageKey LanguageKey::Raw(Value text) { return LanguageKey("$raw").With(text); }
LanguageKey LanguageKey::Format(std::string_view format, Value first, Value second) {
    return LanguageKey("$raw").With(format, first, second);
}

LanguageKey LanguageKey::WithAll(std::span<const Value> arguments) const {
    LanguageKey key;
    key.m_key = m_key;
    key.m_english = m_english;
    key.m_count = int(arguments.size());
    const auto here = arguments.first(std::min<std::size_t>(arguments.size(), kInline));
    std::ranges::copy(here, key.m_first.begin());
    key.m_more.assign(arguments.begin() + here.size(), arguments.end());
    return key;
}

const Value& LanguageKey::GetArgument(int index) const {
    if (index < 0 || index >= m_count)
        throw ArgumentError("Index must be greater than zero and less than the argument count.", "index");
    return index < kInline ? m_first[index] : m_more[index - kInline];
}

bool LanguageKey::operator==(const LanguageKey& other) const {
    return m_key == other.m_key && m_count == other.m_count && m_first == other.m_first && m_more == other.m_more;
}

std::partial_ordering LanguageKey::operator<=>(const LanguageKey& other) const {
    if (const auto order = m_key <=> other.m_key; order != 0) return order;
    for (int i = 0; i < std::min(m_count, other.m_count); i++) {
        const Value &mine = GetArgument(i), &its = other.GetArgument(i);
        if (mine.IsNone() || its.IsNone()) {
            if (mine.IsNone() != its.IsNone()) return its.IsNone() <=> mine.IsNone();
        } else if (const auto order = mine <=> its; order != 0) return order;
    }
    return m_count <=> other.m_count;
}

std::size_t LanguageKey::GetHashCode() const {
    std::size_t hash = std::hash<std::string_view>()(Key());
    for (int i = 0; i < m_count; i++) hash = hash * 31 + GetArgument(i).Hash();
    return hash;
}

void LanguageKey::Describe(Type<LanguageKey>& t) { t.Name("VYRFramework.LanguageKey"); }

}  // namespace VYRFramework
