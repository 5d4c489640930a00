#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/assets/data_asset.h"
#include "game/framework/core/config.h"
#include "game/framework/localization/language_info.h"

namespace game {

// Knows the phrases of keys.
class ILocalizationService {
public:
    virtual ~ILocalizationService() = default;
    // Nothing: it has none. The text lasts as long as the service.
    virtual std::optional<std::string_view> GetLocalizedString(std::string_view isoCode, std::string_view key) = 0;
};

// A localization service that settings can refer to.
class ScriptableLocalizationService : public engine::DataAsset, public ILocalizationService {
public:
    static void Describe(engine::Type<ScriptableLocalizationService>&);
};

// Answers from tables: "Localization/PerLanguage/" and the ISO code, as comma-separated values with a header row. Their
// columns are key and text, where \n stands for a line break.
class SimpleLocalizationService final : public ScriptableLocalizationService {
public:
    std::optional<std::string_view> GetLocalizedString(std::string_view isoCode, std::string_view key) override;

    static void Describe(engine::Type<SimpleLocalizationService>&);

private:
    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };
    template <class V> using Map = std::unordered_map<std::string, V, Hash, std::equal_to<>>;
    using Table = Map<std::string>;

    static Table Load(std::string_view isoCode);

    Map<Table> tables_;
};

// The languages that the game is translated into, and who knows the translations; the first one that has a phrase wins.
class LanguageConfig final : public Config {
public:
    std::vector<engine::Ref<ScriptableLocalizationService>> localizationServices;
    std::vector<LanguageId> supportedLanguages;  // with English

    static void Describe(engine::Type<LanguageConfig>&);
};

}  // namespace game
