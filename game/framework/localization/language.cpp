#include "game/framework/localization/language.h"

#include <fmt/format.h>

#include <algorithm>
#include <memory>
#include <optional>

#include "engine/app/machine.h"
#include "engine/core/error.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/types/codec.h"
#include "game/framework/diagnostics/bug.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/localization_service.h"
#include "game/framework/localization/right_to_left.h"
#include "game/framework/util/words.h"

using namespace engine;

namespace game::Language {
namespace {

struct Languages {
    const LanguageConfig& config = Config::Get<LanguageConfig>();
    std::vector<LanguageInfo> supported;
    LanguageInfo current = *LanguageInfo::TryGetLanguageInfo(LanguageId::Unknown);
};
std::unique_ptr<Languages> languages;

// The settings are assets of the engine, so they are forgotten when it starts anew.
const StartupHook forget{Startup::Earliest, [] { languages = nullptr; }};

Languages& All() {
    if (languages) return *languages;
    auto all = std::make_unique<Languages>();
    for (const LanguageId id : all->config.supportedLanguages)
        if (const auto info = LanguageInfo::TryGetLanguageInfo(id)) all->supported.push_back(*info);
    languages = std::move(all);

    const LanguageId device = LanguageCalled(Machine::Facts().language);
    SetLanguage(device != LanguageId::Unknown && FindSupportedLanguage(device) ? device : LanguageId::English);
    return *languages;
}

std::optional<std::string_view> FindPhrase(std::string_view isoCode, std::string_view key) {
    for (const auto& service : All().config.localizationServices)
        if (const auto phrase = service->GetLocalizedString(isoCode, key)) return phrase;
    return std::nullopt;
}

// What a language lacks is shown in English.
std::optional<std::string_view> FindPhraseOrEnglish(std::string_view isoCode, std::string_view key) {
    const auto phrase = FindPhrase(isoCode, key);
    return phrase || isoCode == "en" ? phrase : FindPhrase("en", key);
}

std::string UnsupportedLanguage(LanguageId language) { return "#Unsupported_Language | " + std::string(NameOf(language)); }

std::string Translate(const LanguageInfo&, const LanguageKey&);

std::string FillIn(const LanguageInfo& language, const LanguageKey& key, int used, std::string_view phrase) {
    List<Value> arguments;
    for (int i = used; i < key.ArgumentCount(); i++) {
        const Value& argument = key.GetArgument(i);
        const auto* nested = argument.As<LanguageKey>();
        const auto* text = argument.As<std::string>();  // some callers pass a text that is translated already
        arguments.push_back(nested ? Value(Translate(language, *nested))
                            : text ? Value(EscapeRichText(language.isRightToLeft ? InReadingOrder(*text) : *text))
                                   : argument);
    }
    try {
        return CompositeFormat(phrase, {arguments.data(), arguments.size()});
    } catch (const FormatError&) {
        throw ArgumentError(
            fmt::format("The number of arguments passed to key does not match the number of arguments required "
                        "by the translation. key: {} language: {} phrase: ||{}|| arg count: {}",
                        key.Key(), language.isoCode, phrase, key.ArgumentCount()));
    }
}

// The translated text in reading order: not yet prepared for the screen.
std::string Translate(const LanguageInfo& language, const LanguageKey& key) {
    if (key.Key().empty()) return {};
    if (key.Key() == LanguageKey::kRawFormat) {
        const std::string text = key.ArgumentCount() > 0 ? key.GetArgument(0).Text() : "";
        return key.ArgumentCount() > 1 ? FillIn(language, key, 1, text) : text;
    }
    const auto found = FindPhraseOrEnglish(language.isoCode, key.Key());
    const std::string_view phrase = found ? *found : key.HasEnglish() ? key.English() : key.Key();
    return key.ArgumentCount() > 0 ? FillIn(language, key, 0, phrase) : std::string(phrase);
}

void Tell(const LanguageInfo& language, const LanguageKey& key, std::string& shown) {
    if (onLookup)
        onLookup({.key = key.Key(),
                  .english = Translate(*FindSupportedLanguage(LanguageId::English), key),
                  .shown = shown,
                  .isTranslated = FindPhrase(language.isoCode, key.Key()).has_value()});
}

std::string TranslateForScreen(const LanguageInfo& language, const LanguageKey& key) {
    std::string text = Translate(language, key);
    const bool isTranslated = key.Key() == LanguageKey::kRawFormat && key.ArgumentCount() == 1 && HasJoinedForms(text);
    if (language.isRightToLeft && !isTranslated) text = FixRightToLeft(text);
    Tell(language, key, text);
    return text;
}

std::string RawPhrase(const LanguageInfo& language, std::string_view key) {
    std::string text(FindPhraseOrEnglish(language.isoCode, key).value_or(key));
    Tell(language, LanguageKey::FromData(key), text);
    return text;
}

}  // namespace

const LanguageInfo& Current() { return All().current; }
bool Supported(LanguageId language) { return FindSupportedLanguage(language); }

const LanguageInfo* FindSupportedLanguage(LanguageId language) {
    const auto& supported = All().supported;
    const auto found = std::ranges::find(supported, language, &LanguageInfo::language);
    return found == supported.end() ? nullptr : &*found;
}
const LanguageInfo* FindSupportedLanguage(std::string_view isoCode) {
    const auto& supported = All().supported;
    const auto found = std::ranges::find(supported, isoCode, &LanguageInfo::isoCode);
    return found == supported.end() ? nullptr : &*found;
}

void SetLanguage(LanguageId language) {
    Languages& all = All();
    if (language == all.current.language) return;
    const LanguageInfo* info = FindSupportedLanguage(language);
    if (!info) throw Error("Unable to load unsupported language " + std::string(NameOf(language)) + ".");
    all.current = *info;
    Bug::SetTag("vyrframework_language", info->isoCode);
    Log::Info("Language set: " + std::string(info->isoCode));
    OnLanguageChanged.Raise(language);
}

std::string GetTranslation(const LanguageKey& key) { return TranslateForScreen(Current(), key); }
std::string GetTranslation(LanguageId language, const LanguageKey& key) {
    const LanguageInfo* info = FindSupportedLanguage(language);
    return info ? TranslateForScreen(*info, key) : UnsupportedLanguage(language);
}

std::string Joined(std::initializer_list<std::string_view> texts) {
    const bool isFromRight = Current().isRightToLeft;
    std::string all;
    for (const std::string_view text : texts) all += isFromRight ? InReadingOrder(text) : std::string(text);
    return isFromRight ? FixRightToLeft(all) : all;
}

std::string GetRawTranslation(std::string_view key) { return RawPhrase(Current(), key); }
std::string GetRawTranslation(LanguageId language, std::string_view key) {
    const LanguageInfo* info = FindSupportedLanguage(language);
    return info ? RawPhrase(*info, key) : UnsupportedLanguage(language);
}
bool TryGetRawTranslation(std::string_view isoCode, std::string_view key, std::string& translation) {
    const auto phrase = FindPhrase(isoCode, key);
    translation = phrase ? *phrase : "#" + std::string(key) + " | " + std::string(isoCode);
    return phrase.has_value();
}

const CultureInfo& FormattingCulture() {
    const LanguageInfo& language = Current();
    return CultureInfo::IsNeutral(language.cultureCode) ? CultureInfo::Invariant() : language.Culture();
}
const CultureInfo& GetDateTimeFormatInfo() { return Current().Culture(); }

}  // namespace game::Language
