#include "game/shell/services/game_config.h"

#include <fmt/format.h>
#include <optional>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/backend/connection.h"

using namespace engine;

namespace game::GameConfig {
namespace {

using Parse::Data;
using Parse::Map;

constexpr double CACHE_DURATION = 3600, kTimeout = 5;  // seconds

struct State {
    std::optional<Map> config, features;
    std::vector<Data> merchItems;
    std::optional<double> lastFetch;  // real time
    int account = 0;                  // counts logins, logouts and changes of the server
    Subscription login, logout, otherServer;
} state;

// What the answer leaves out stays as it is.
void Take(const Map& answer, const char* key, std::optional<Map>& to) {
    if (answer.Has(key)) to = answer[key].To<Map>();
}

const Data* Find(const std::optional<Map>& map, const std::string& key) {
    return map && map->Has(key) ? &(*map)[key] : nullptr;
}

void OnAccountChanged() {
    state.features.reset();
    state.lastFetch.reset();
    state.account++;
    Initialize().Forget();
}
void OnOtherServer() {
    state.config.reset(), state.merchItems.clear();
    OnAccountChanged();
}

void RegisterAccountHooks() {
    state = {};
    state.login = ParseAccountAPI::OnLogin.Add(&OnAccountChanged);
    state.logout = ParseAccountAPI::OnLogout.Add(&OnAccountChanged);
    state.otherServer = ParseUtil::onOtherServer.Add(&OnOtherServer);
}
const StartupHook hook{Startup::BeforeFirstScene, &RegisterAccountHooks};

}  // namespace

Task<bool> Initialize() {
    if (state.lastFetch && Time::Real() - *state.lastFetch < CACHE_DURATION) co_return true;
    const int account = state.account;
    const Response<Map> answer = co_await ParseUtil::CallWithin<Map>(kTimeout, "GetGameConfig_v2");
    if (account != state.account) co_return true;  // the answer is for another account, and the next request is on its way
    if (!answer.Success()) {
        Log::Warning("[GameConfig] GetGameConfig failed: " + ParseUtil::WhyFailed(answer));
        co_return true;
    }
    if (!answer.Value()["success"].Bool()) co_return false;

    Take(answer.Value(), "config", state.config);
    Take(answer.Value(), "features", state.features);
    if (answer.Value().Has("merchItems")) state.merchItems = answer.Value()["merchItems"].List();
    state.lastFetch = Time::Real();
    OnFeaturesChanged.Raise();
    co_return true;
}

int GetInt(const std::string& key, int defaultValue) {
    const Data* const value = Find(state.config, key);
    if (!value) return defaultValue;
    if (const auto number = Conversion::ConvertTo<int>(*value)) return *number;
    Log::Warning(fmt::format("Config key '{}' exists but cannot be converted to int. Using default: {}", key, defaultValue));
    return defaultValue;
}

std::string GetString(const std::string& key, std::string_view defaultValue) {
    const Data* const value = Find(state.config, key);
    return value && *value ? Conversion::TextOf(*value) : std::string(defaultValue);
}

bool IsFeatureEnabled(const std::string& key, bool fallback) {
    const Data* const value = Find(state.features, key);
    if (!value) return fallback;
    if (const auto enabled = Conversion::ConvertTo<bool>(*value)) return *enabled;
    Log::Warning(fmt::format("Feature '{}' returned a non-boolean value. Using fallback: {}", key, fallback));
    return fallback;
}

bool FeaturesLoaded() { return state.features.has_value(); }
const std::vector<Data>& MerchItems() { return state.merchItems; }

}  // namespace game::GameConfig
