#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/path.h"
#include "game/framework/assets/asset_key.h"
#include "game/framework/core/config.h"

namespace game {

// The settings of one backend. Never log its id and key.
struct ParseConfigurationParams {
    std::string displayName, id, key, url;
    std::string floorIsLavaGroupId;  // id of the league for the mode Floor Is Lava
    std::string leagueStandingsUrl;

    static void Describe(engine::Type<ParseConfigurationParams>&);
};

// Runs before the connection starts; the place to set overrides.
class BeforeParseInitializeProcess : public engine::DataAsset {
public:
    virtual void Execute() = 0;

    static void Describe(engine::Type<BeforeParseInitializeProcess>&);
};

// Which backend the game talks to. A program without this asset has none.
class ParseCfg final : public Config {
public:
    enum class ConfigurationOption { Default, ForceDevelopment, ForceProduction };
    static constexpr ConfigurationOption DefaultParseConfiguration = ConfigurationOption::Default;

    std::string localCachePath;
    ParseConfigurationParams productionConfiguration, developmentConfiguration;
    ConfigurationOption forcedConfiguration = DefaultParseConfiguration;
    ParseConfigurationParams unitTestConfiguration;
    std::string unitTestUsername, unitTestPassword;
    std::vector<engine::Ref<BeforeParseInitializeProcess>> beforeInitProcesses;
    std::string loginMenuAsset;

    // Production with the overrides, in every build, unless development is forced.
    static ParseConfigurationParams GetConfigurationParams();
    static bool IsUsingProductionConfiguration();

    // These only have an effect until the connection has started. An empty value takes the override away.
    static void SetRuntimeOverrideID(std::optional<std::string>);
    static void SetRuntimeOverrideKey(std::optional<std::string>);
    static void SetRuntimeOverrideUrl(std::optional<std::string>);

    static ConfigurationOption ForcedConfiguration();
    static std::vector<engine::Ref<BeforeParseInitializeProcess>> BeforeInitProcesses();
    static std::string BuildBranch();
    static bool BuildBranchIsMain();
    struct UserInterface {
        static AssetKey LoginMenuAsset();
    };

    // Called by tools.
    static ParseConfigurationParams GetUnitTestConfigurationParams();
    static std::string UnitTestUsername();
    static std::string UnitTestPassword();
    static engine::Path LocalCachePath();
    static bool DevelopmentConfigurationAvailable();
    static bool BuildDefaultsToDevelopmentConfiguration();

    static void Describe(engine::Type<ParseCfg>&);
};
void Describe(engine::Type<ParseCfg::ConfigurationOption>&);

}  // namespace game
