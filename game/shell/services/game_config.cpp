#include "game/shell/services/game_config.h"

#include <fmt/format.h>
#include <optional>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/types/convert.h"
#include "engine/types/type.h"
#include "game/OnlineServices/Parse/parse_util.h"

using namespace engine;

namespace game::GameConfig {
namespace {

using Map = ParseUtil::Map;

constexpr double CACHE_DURATION = 3600, kTimeout = 5;  // seconds

struct State {
    std::optional<Map> _config, _features;
    std::vector<Value> _merchItems;
    std::optional<double> _lastFetch;  // real time
    int account = 0;                   // counts logins and logouts
    Subscription login, logout;
} state;

// What the answer leaves out stays as it is.
template <class T, class To> void Take(const Map& answer, const char* key, To& to) {
    const auto found = answer.find(key);
    if (found == answer.end()) return;
    const T* const value = found->second.As<T>();
    to = value ? To(*value) : To();
}

const Value* Find(const std::optional<Map>& map, const std::string& key) {
    if (!map) return nullptr;
    const auto found = map->find(key);
    return found == map->end() ? nullptr : &found->second;
}

template <class T> std::optional<T> As(const Value& value) {
    if (value.IsNone()) return T{};
    const std::optional<Value> converted = Convert(value, RecordOf<T>());
    return converted ? std::optional(*converted->As<T>()) : std::nullopt;
}

void OnAccountChanged() {
    state._features.reset();
    state._lastFetch.reset();
    state.account++;
    Initialize().Forget();
}

void RegisterAccountHooks() {
    state = {};
    state.login = ParseAccountAPI::OnLogin.Add(&OnAccountChanged);
    state.logout = ParseAccountAPI::OnLogout.Add(&OnAccountChanged);
}
const StartupHook hook{Startup::BeforeFirstScene, &RegisterAccountHooks};

}  // namespace

Task<bool> Initialize() {
    if (state._lastFetch && Time::Real() - *state._lastFetch < CACHE_DURATION) co_return true;
    const int account = state.account;
    const Response<Map> answer = co_await ParseUtil::CallCloudFunc("GetGameConfig_v2", {}, kTimeout);
    if (account != state.account) co_return true;  // it is meant for somebody else, and the next one is on its way
    if (!answer.Success()) {
        Log::Warning("[GameConfig] GetGameConfig failed: " + ParseUtil::WhyFailed(answer));
        co_return true;
    }
    std::optional<bool> success;
    Take<bool>(answer.Value(), "success", success);
    if (success != true) co_return false;

    Take<Map>(answer.Value(), "config", state._config);
    Take<Map>(answer.Value(), "features", state._features);
    Take<std::vector<Value>>(answer.Value(), "merchItems", state._merchItems);
    state._lastFetch = Time::Real();
    OnFeaturesChanged.Raise();
    co_return true;
}

int GetInt(const std::string& key, int defaultValue) {
    const Value* const value = Find(state._config, key);
    if (!value) return defaultValue;
    if (const auto number = As<int>(*value)) return *number;
    Log::Warning(fmt::format("Config key '{}' exists but cannot be converted to int. Using default: {}", key, defaultValue));
    return defaultValue;
}

std::string GetString(const std::string& key, std::string_view defaultValue) {
    const Value* const value = Find(state._config, key);
    return value && !value->IsNone() ? value->Text() : std::string(defaultValue);
}

bool IsFeatureEnabled(const std::string& key, bool fallback) {
    const Value* const value = Find(state._features, key);
    if (!value) return fallback;
    if (const auto enabled = As<bool>(*value)) return *enabled;
    Log::Warning(fmt::format("Feature '{}' returned a non-boolean value. Using fallback: {}", key, fallback));
    return fallback;
}

bool FeaturesLoaded() { return state._features.has_value(); }
const std::vector<Value>& MerchItems() { return state._merchItems; }

}  // namespace game::GameConfig
