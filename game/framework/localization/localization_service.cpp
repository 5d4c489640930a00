#include "game/framework/localization/localization_service.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

// Comma-separated values as RFC 4180 has them. Takes what it reads from the front of the text.
std::string TakeField(std::string_view& text) {
    std::string field;
    if (text.starts_with('"')) {
        text.remove_prefix(1);
        while (!text.empty()) {
            const std::size_t end = std::min(text.find('"'), text.size());
            field += text.substr(0, end);
            text.remove_prefix(std::min(end + 1, text.size()));
            if (!text.starts_with('"')) break;
            field += '"';
            text.remove_prefix(1);
        }
    }
    const std::size_t end = std::min(text.find_first_of(",\n"), text.size());
    field += text.substr(0, end);
    text.remove_prefix(end);
    if (field.ends_with('\r') && !text.starts_with(',')) field.pop_back();
    return field;
}
std::vector<std::string> TakeRow(std::string_view& text) {
    std::vector<std::string> row{TakeField(text)};
    while (text.starts_with(',')) {
        text.remove_prefix(1);
        row.push_back(TakeField(text));
    }
    text.remove_prefix(std::min<std::size_t>(1, text.size()));
    return row;
}

std::string WithLineBreaks(std::string text) {
    for (std::size_t at = 0; (at = text.find("\\n", at)) != text.npos; at++) text.replace(at, 2, "\n");
    return text;
}

}  // namespace

SimpleLocalizationService::Table SimpleLocalizationService::Load(std::string_view isoCode) {
    Table table;
    auto* asset = Assets::Load<TextAsset>("Localization/PerLanguage/" + std::string(isoCode));
    if (!asset) return table;
    std::string_view text = asset->Text();
    TakeRow(text);
    while (!text.empty())
        if (auto row = TakeRow(text); row.size() > 1 && !row[0].empty())
            table.try_emplace(std::move(row[0]), WithLineBreaks(std::move(row[1])));
    return table;
}

std::optional<std::string_view> SimpleLocalizationService::GetLocalizedString(std::string_view isoCode,
                                                                              std::string_view key) {
    if (isoCode.empty()) return std::nullopt;
    auto table = tables_.find(isoCode);
    if (table == tables_.end()) table = tables_.emplace(isoCode, Load(isoCode)).first;
    const auto phrase = table->second.find(key);
    return phrase == table->second.end() ? std::nullopt : std::optional<std::string_view>(phrase->second);
}

void ScriptableLocalizationService::Describe(Type<ScriptableLocalizationService>& t) {
    t.Name("VYRFramework.ScriptableLocalizationService").Base<DataAsset>();
}
void SimpleLocalizationService::Describe(Type<SimpleLocalizationService>& t) {
    t.Name("VYRFramework.SimpleLocalizationService").Base<ScriptableLocalizationService>();
}
void LanguageConfig::Describe(Type<LanguageConfig>& t) {
    t.Name("VYRFramework.LanguageConfig").Base<Config>();
    t.Field("m_localizationServices", &LanguageConfig::localizationServices);
    t.Field("m_supportedLanguages", &LanguageConfig::supportedLanguages);
}

}  // namespace game
