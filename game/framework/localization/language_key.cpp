#include "game/framework/localization/language_key.h"

#include <algorithm>

#include "engine/core/error.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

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
    : key_(key.Trimmed()), english_(std::move(english)) {}

LanguageKey LanguageKey::FromData(KeyText key) { return LanguageKey(std::move(key)); }
LanguageKey LanguageKey::Raw(Value text) { return LanguageKey("$raw").With(text); }
LanguageKey LanguageKey::Format(std::string_view format, Value first, Value second) {
    return LanguageKey("$raw").With(format, first, second);
}

LanguageKey LanguageKey::WithAll(std::span<const Value> arguments) const {
    LanguageKey key;
    key.key_ = key_;
    key.english_ = english_;
    key.count_ = int(arguments.size());
    const auto here = arguments.first(std::min<std::size_t>(arguments.size(), kInline));
    std::ranges::copy(here, key.first_.begin());
    key.more_.assign(arguments.begin() + here.size(), arguments.end());
    return key;
}

const Value& LanguageKey::GetArgument(int index) const {
    if (index < 0 || index >= count_)
        throw ArgumentError("Index must be greater than zero and less than the argument count.", "index");
    return index < kInline ? first_[index] : more_[index - kInline];
}

bool LanguageKey::operator==(const LanguageKey& other) const {
    return key_ == other.key_ && count_ == other.count_ && first_ == other.first_ && more_ == other.more_;
}

std::partial_ordering LanguageKey::operator<=>(const LanguageKey& other) const {
    if (const auto order = key_ <=> other.key_; order != 0) return order;
    for (int i = 0; i < std::min(count_, other.count_); i++) {
        const Value &mine = GetArgument(i), &its = other.GetArgument(i);
        if (mine.IsNone() || its.IsNone()) {
            if (mine.IsNone() != its.IsNone()) return its.IsNone() <=> mine.IsNone();
        } else if (const auto order = mine <=> its; order != 0) return order;
    }
    return count_ <=> other.count_;
}

std::size_t LanguageKey::GetHashCode() const {
    std::size_t hash = std::hash<std::string_view>()(Key());
    for (int i = 0; i < count_; i++) hash = hash * 31 + GetArgument(i).Hash();
    return hash;
}

void LanguageKey::Describe(Type<LanguageKey>& t) { t.Name("VYRFramework.LanguageKey"); }

}  // namespace game
