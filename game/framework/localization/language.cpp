#include "game/framework/localization/language.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "engine/app/machine.h"
#include "engine/core/error.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "game/framework/diagnostics/bug.h"
#include "game/framework/localization/localization_service.h"

using namespace engine;

namespace VYRFramework::Language {
namespace {

struct Languages {
    const LanguageConfig& config = Config::Get<LanguageConfig>();
    std::vector<LanguageInfo> supported;
    LanguageInfo current = *LanguageInfo::TryGetLanguageInfo(LanguageId::Unknown);
};
std::unique_ptr<Languages> languages;

// The settings are assets: they go with the engine.
const StartupHook forget{Startup::Earliest, [] { languages = nullptr; }};

Languages& All() {
    if (languages) return *languages;
    auto all = std::make_unique<Languages>();
    for (const LanguageId id : all->config.m_supportedLanguages)
        if (const auto info = LanguageInfo::TryGetLanguageInfo(id)) all->supported.push_back(*info);
    languages = std::move(all);

    const LanguageId device = LanguageCalled(Machine::Facts().language);
    SetLanguage(device != LanguageId::Unknown && FindSupportedLanguage(device) ? device : LanguageId::English);
    return *languages;
}

std::optional<std::string_view> FindPhrase(std::string_view isoCode, std::string_view key) {
    for (const auto& service : All().config.m_localizationServices)
        if (const auto phrase = service->GetLocalizedString(isoCode, key)) return phrase;
    return std::nullopt;
}

std::string UnsupportedLanguage(LanguageId language) { return "#Unsupported_Language | " + std::string(NameOf(language)); }

std::string Translate(const LanguageInfo& language, const LanguageKey& key) {
    std::string phrase;
    int used = 0;
    if (key.Key() == LanguageKey::kRawFormat) {
        if (key.ArgumentCount() > 0) phrase = key.GetArgument(0).Text();
        used = 1;
    } else if (!key.Key().empty()) {
        phrase = FindPhrase(language.isoCode, key.Key()).value_or(key.HasEnglish() ? key.English() : key.Key());
    }
    for (int i = used; i < key.ArgumentCount(); i++) {
        const Value& argument = key.GetArgument(i);
        const auto* nested = argument.As<LanguageKey>();
        const std::string item = "{" + std::to_string(i - used) + "}",
                          text = nested ? Translate(language, *nested) : argument.Text();
        for (std::size_t at = 0; (at = phrase.find(item, at)) != phrase.npos; at += text.size())
            phrase.replace(at, item.size(), text);
    }
    return phrase;
}

}  // namespace

const LanguageInfo& Current() { return All().current; }
std::span<const LanguageInfo> Supported() { return All().supported; }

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

std::string GetTranslation(const LanguageKey& key) { return Translate(Current(), key); }
std::string GetTranslation(LanguageId language, const LanguageKey& key) {
    const LanguageInfo* info = FindSupportedLanguage(language);
    return info ? Translate(*info, key) : UnsupportedLanguage(language);
}

std::string GetRawTranslation(std::string_view key) { return std::string(FindPhrase(ISOCode(), key).value_or(key)); }
std::string GetRawTranslation(LanguageId language, std::string_view key) {
    const LanguageInfo* info = FindSupportedLanguage(language);
    return info ? std::string(FindPhrase(info->isoCode, key).value_or(key)) : UnsupportedLanguage(language);
}
bool TryGetRawTranslation(std::string_view isoCode, std::string_view key, std::string& translation) {
    const auto phrase = FindPhrase(isoCode, key);
    translation = phrase ? *phrase : "#" + std::string(key) + " | " + std::string(isoCode);
    return phrase.has_value();
}

}  // namespace VYRFramework::Language
