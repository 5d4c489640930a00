#include "game/qa/client/snagwire_config.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <sstream>

#include "engine/app/application.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

// "address key", as server/qa/start prints them.
static void TakeEnvironment(SnagwireConfig& config) {
    const char* const line = std::getenv("GRAVELMAW_QA");
    std::string url, key;
    if (line && std::istringstream(line) >> url >> key) config.serverUrl = url, config.apiKey = key;
}

const SnagwireConfig* SnagwireConfig::Load() {
    SnagwireConfig* const config = Config::TryGet<SnagwireConfig>();
    if (config) TakeEnvironment(*config);
    return config;
}

std::string SnagwireConfig::HttpBaseUrl() const {
    std::string url = serverUrl.substr(0, serverUrl.find_last_not_of('/') + 1);
    if (url.starts_with("ws://") || url.starts_with("wss://")) url.replace(0, 2, "http");
    return url;
}

std::vector<SnagwireAttachmentRule> EffectiveAttachmentRules() {
    const SnagwireConfig* const config = SnagwireConfig::Load();
    std::vector<SnagwireAttachmentRule> rules = config ? config->attachmentRules : std::vector<SnagwireAttachmentRule>();
    std::ranges::move(SnagwireRuntime::AttachmentRules(), std::back_inserter(rules));
    return rules;
}

std::optional<Path> ResolvePathToken(std::string_view path) {
    const AppInfo& app = Application::Info();
    const std::pair<std::string_view, const Path&> tokens[] = {
        {"[PersistentDataPath]", app.persistent}, {"[TemporaryCachePath]", app.cache}, {"[DataPath]", app.installed}};
    for (const auto& [token, folder] : tokens)
        if (path.starts_with(token)) return Path(folder.string() + std::string(path.substr(token.size())));
    return {};
}

void Describe(Type<SnagwireConfig::StartMode>& t) {
    using enum SnagwireConfig::StartMode;
    t.Name("VYRGames.SnagwireSdk.SnagwireConfig.StartMode");
    t.Value("Disabled", Disabled).Value("Forced", Forced).Value("Automatic", Automatic);
}

void SnagwireConfig::Describe(Type<SnagwireConfig>& t) {
    t.Name("VYRGames.SnagwireSdk.SnagwireConfig").Base<Config>();
    t.Field("startMode", &SnagwireConfig::startMode);
    t.Field("serverUrl", &SnagwireConfig::serverUrl);
    t.Field("apiKey", &SnagwireConfig::apiKey);
    t.Field("attachmentRules", &SnagwireConfig::attachmentRules);
    t.Field("videoBufferSeconds", &SnagwireConfig::videoBufferSeconds);
    t.Field("bugReportVideoFps", &SnagwireConfig::bugReportVideoFps);
    t.Field("audioCaptureEnabled", &SnagwireConfig::audioCaptureEnabled);
}

}  // namespace game
