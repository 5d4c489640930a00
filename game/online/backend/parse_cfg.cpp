#include "game/online/backend/parse_cfg.h"

#include <cstdlib>
#include <sstream>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/types/type.h"
#include "game/framework/core/version.h"

using namespace engine;

namespace game {
namespace {

std::optional<std::string> _runtimeProductionID, _runtimeProductionKey, _runtimeProductionUrl;

template <class T> T Setting(T ParseCfg::* field) {
    const ParseCfg* const asset = Config::TryGet<ParseCfg>();
    return asset ? asset->*field : T{};
}

ParseConfigurationParams Overridden(ParseConfigurationParams set) {
    set.id = _runtimeProductionID.value_or(set.id);
    set.key = _runtimeProductionKey.value_or(set.key);
    set.url = _runtimeProductionUrl.value_or(set.url);
    return set;
}

// "address id key", as server/backend/start prints them.
void TakeOverridesFromEnvironment() {
    _runtimeProductionID = _runtimeProductionKey = _runtimeProductionUrl = std::nullopt;
    const char* const line = std::getenv("GRAVELMAW_BACKEND");
    std::string url, id, key;
    if (!line || !(std::istringstream(line) >> url >> id >> key)) return;
    ParseCfg::SetRuntimeOverrideUrl(url);
    ParseCfg::SetRuntimeOverrideID(id);
    ParseCfg::SetRuntimeOverrideKey(key);
}
const StartupHook hook{Startup::Earliest, &TakeOverridesFromEnvironment};

}  // namespace

ParseConfigurationParams ParseCfg::GetConfigurationParams() {
    if (DevelopmentConfigurationAvailable()) return Setting(&ParseCfg::developmentConfiguration);
    return Overridden(Setting(&ParseCfg::productionConfiguration));
}
bool ParseCfg::IsUsingProductionConfiguration() {
    return GetConfigurationParams().id == Setting(&ParseCfg::productionConfiguration).id;
}

void ParseCfg::SetRuntimeOverrideID(std::optional<std::string> id) {
    Log::Info(std::string("Setting runtime override for Parse ID: ") + (id ? "" : "NULL"));
    _runtimeProductionID = std::move(id);
}
void ParseCfg::SetRuntimeOverrideKey(std::optional<std::string> key) {
    Log::Info(std::string("Setting runtime override for Parse Key: ") + (key ? "" : "NULL"));
    _runtimeProductionKey = std::move(key);
}
void ParseCfg::SetRuntimeOverrideUrl(std::optional<std::string> url) {
    Log::Info("Setting runtime override for Parse Url: " + url.value_or("NULL"));
    _runtimeProductionUrl = std::move(url);
}

ParseCfg::ConfigurationOption ParseCfg::ForcedConfiguration() { return Setting(&ParseCfg::forcedConfiguration); }
std::vector<Ref<BeforeParseInitializeProcess>> ParseCfg::BeforeInitProcesses() {
    return Setting(&ParseCfg::beforeInitProcesses);
}
AssetKey ParseCfg::UserInterface::LoginMenuAsset() { return Setting(&ParseCfg::loginMenuAsset); }

std::string ParseCfg::BuildBranch() { return Version::Application().branch; }
bool ParseCfg::BuildBranchIsMain() {
    std::string branch = BuildBranch();
    branch.erase(0, branch.find_first_not_of('/'));
    return branch == "main" || branch == "master";
}

ParseConfigurationParams ParseCfg::GetUnitTestConfigurationParams() {
    return Overridden(Setting(&ParseCfg::unitTestConfiguration));
}
std::string ParseCfg::UnitTestUsername() { return Setting(&ParseCfg::unitTestUsername); }
std::string ParseCfg::UnitTestPassword() { return Setting(&ParseCfg::unitTestPassword); }
Path ParseCfg::LocalCachePath() {
    const std::string folder = Setting(&ParseCfg::localCachePath);
    return folder.empty() ? Application::Info().cache : Files::In(Application::Info().cache, folder);
}
bool ParseCfg::DevelopmentConfigurationAvailable() { return ForcedConfiguration() == ConfigurationOption::ForceDevelopment; }
bool ParseCfg::BuildDefaultsToDevelopmentConfiguration() { return Application::Info().development; }

void ParseConfigurationParams::Describe(Type<ParseConfigurationParams>& t) {
    t.Name("ParseConfigurationParams");
    t.Field("displayName", &ParseConfigurationParams::displayName);
    t.Field("id", &ParseConfigurationParams::id);
    t.Field("key", &ParseConfigurationParams::key);
    t.Field("url", &ParseConfigurationParams::url);
    t.Field("floorIsLavaGroupId", &ParseConfigurationParams::floorIsLavaGroupId);
    t.Field("leagueStandingsUrl", &ParseConfigurationParams::leagueStandingsUrl);
}

void BeforeParseInitializeProcess::Describe(Type<BeforeParseInitializeProcess>& t) {
    t.Name("BeforeParseInitializeProcess").Base<DataAsset>();
}

void Describe(Type<ParseCfg::ConfigurationOption>& t) {
    using enum ParseCfg::ConfigurationOption;
    t.Name("ParseCfg+ConfigurationOption").Value("Default", Default);
    t.Value("ForceDevelopment", ForceDevelopment).Value("ForceProduction", ForceProduction);
}

void ParseCfg::Describe(Type<ParseCfg>& t) {
    t.Name("ParseCfg").Base<Config>();
    t.Field("m_localCachePath", &ParseCfg::localCachePath);
    t.Field("m_productionConfiguration", &ParseCfg::productionConfiguration);
    t.Field("m_developmentConfiguration", &ParseCfg::developmentConfiguration);
    t.Field("m_forcedConfiguration", &ParseCfg::forcedConfiguration);
    t.Field("m_unitTestConfiguration", &ParseCfg::unitTestConfiguration);
    t.Field("m_unitTestUsername", &ParseCfg::unitTestUsername);
    t.Field("m_unitTestPassword", &ParseCfg::unitTestPassword);
    t.Field("m_beforeInitProcesses", &ParseCfg::beforeInitProcesses);
    t.Field("m_loginMenuAsset", &ParseCfg::loginMenuAsset);
}

}  // namespace game
