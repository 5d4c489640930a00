#include "game/multiplayer/finding/region_ping_service.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/net/session/line.h"
#include "engine/net/session/regions.h"
#include "game/data/store/settings.h"
#include "game/framework/diagnostics/bug.h"

using namespace engine;
using namespace game;

namespace game::RegionPingService {
namespace {

using Setting = Database::SystemPropertyEnum;

constexpr std::string_view BestRegionPrefsKey = "MultiplayerBestRegion";
constexpr double RefreshIntervalSeconds = 120;
constexpr int DefaultMaxPingMs = 250;  // used while the settings can't be read

constexpr std::pair<std::string_view, std::string_view> s_regionNames[] = {
    {"asia", "Asia"},      {"au", "Australia"},     {"cae", "Canada East"}, {"cn", "China"},
    {"eu", "Europe"},      {"hk", "Hong Kong"},     {"in", "India"},        {"jp", "Japan"},
    {"kr", "South Korea"}, {"sa", "South America"}, {"tr", "Turkey"},       {"uae", "UAE"},
    {"us", "US East"},     {"usw", "US West"},      {"ussc", "US Central"}, {"za", "South Africa"},
};

List<RegionPing> s_pings;  // the fastest first
std::optional<double> m_lastPingTime;
bool m_pinging = false;

const StartupHook forget{Startup::Earliest, [] { s_pings.clear(), m_lastPingTime.reset(), m_pinging = false; }};

Task<> Measure() {
    m_pinging = true;
    List<RegionPing> pings = co_await Regions::Measure();
    m_pinging = false;
    if (pings.empty()) co_return Log::Warning("[MP][Ping] No region has answered");
    std::ranges::sort(pings, {}, &RegionPing::milliseconds);
    s_pings = std::move(pings);
    m_lastPingTime = Time::Real();
    Preferences::Set(BestRegionPrefsKey, s_pings.front().region);
    Bug::Breadcrumb(fmt::format("[MP][Ping] Regions: {} best={}", fmt::join(RegionKeys(), ", "), BestRegionKey()));
    OnPingsUpdated.Raise();
}

// The stored region, if the backend still names its relay.
std::string IfKnown(std::string key) { return !key.empty() && Regions::Find(key) ? key : ""; }

}  // namespace

bool HasRelay() { return Line::standIn || !Regions::all.front().address.empty(); }

void EnsureStarted() {
    if (!m_pinging && (!m_lastPingTime || Time::Real() - *m_lastPingTime >= RefreshIntervalSeconds)) Measure().Forget();
}

bool IsReady() { return !s_pings.empty(); }

std::vector<std::string> RegionKeys() {
    std::vector<std::string> keys;
    for (const RegionPing& ping : s_pings) keys.push_back(ping.region);
    return keys;
}

std::optional<int> TryGetPing(std::string_view key) {
    const auto found = std::ranges::find(s_pings, key, &RegionPing::region);
    return found == s_pings.end() ? std::nullopt : std::optional(found->milliseconds);
}

bool IsWithinLimit(std::string_view key, int maximum) {
    return maximum < 1 || (TryGetPing(key) && *TryGetPing(key) <= maximum);
}

// ---- The player's choices

std::string PreferredRegion() {
    const auto setting = Database::GetSystemProperty(Setting::MultiplayerRegion);
    return setting ? IfKnown(setting->valString) : "";
}
void SetPreferredRegion(std::string_view key) { Database::SetSystemProperty(Setting::MultiplayerRegion, key); }

int MaxPingMs() {
    const auto setting = Database::GetSystemProperty(Setting::MultiplayerMaxPing);
    return setting ? setting->valInt : DefaultMaxPingMs;
}
void SetMaxPingMs(int most) { Database::SetSystemProperty(Setting::MultiplayerMaxPing, most); }

std::string BestRegionKey() {
    const std::string best = IfKnown(Preferences::Text(BestRegionPrefsKey));
    return best.empty() && !Regions::all.empty() ? Regions::all.front().key : best;
}

std::string HomeRegionKey() {
    const std::string preferred = PreferredRegion();
    return preferred.empty() ? BestRegionKey() : preferred;
}

std::vector<std::string> SearchRegions() {
    const std::string home = HomeRegionKey();
    std::vector<std::string> order = RegionKeys();
    std::erase_if(order,
                  [&, most = MaxPingMs()](const std::string& key) { return key == home || !IsWithinLimit(key, most); });
    if (!home.empty()) order.insert(order.begin(), home);
    return order;
}

// ---- Names

std::string DisplayName(std::string_view key) {
    for (const auto& [known, name] : s_regionNames)
        if (known == key) return std::string(name);
    std::string name(key);
    for (char& letter : name)
        if (letter >= 'a' && letter <= 'z') letter += 'A' - 'a';
    return name;
}

std::string Describe(std::string_view key) {
    const auto ping = TryGetPing(key);
    return ping ? fmt::format("{0} ({1}ms)", DisplayName(key), *ping) : DisplayName(key);
}

}  // namespace game::RegionPingService
