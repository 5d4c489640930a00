#include "game/multiplayer/finding/matchmaking_coordinator.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"

using namespace engine;

namespace MultiplayerFusion {
namespace {

constexpr double TierIntervalSeconds = 15, RegionListWaitSeconds = 5, PollIntervalSeconds = 1, ListIntervalSeconds = 2;
constexpr double ReachMargin = 0.85;  // of another host's ping limit
constexpr std::size_t MaxListedRegions = 4, MaxListedBusyRegions = 3;

const SessionInfo* OwnSession() { return FusionUtility::Runner() ? FusionUtility::Runner()->Info() : nullptr; }

bool IsJoinableMatch(const SessionDirectory::Listing& other, const SessionInfo& own, std::string_view gamemodeKey) {
    const auto ours = [&](std::string_view key) {
        const auto found = own.properties.find(key);
        return found == own.properties.end() ? "" : found->second.Text();
    };
    return other.Kind == "matchmaking" && other.GameMode == gamemodeKey && other.LevelName == ours("LevelName") &&
           other.LevelId == ours("LevelID") && other.RunMode == ours("RunMode") &&
           std::to_string(other.MaxPlayers) == ours("MaxPlayers") && other.Players < other.MaxPlayers;
}

}  // namespace

void MatchmakingCoordinator::BeginExpandingSearch(std::string gamemodeKey) {
    Stop();
    if (!FusionUtility::Runner() || !FusionUtility::Runner()->IsMaster()) return;
    SceneObject& object = SceneObject::Create("MatchmakingCoordinator");
    object.KeepAcrossLoads();
    s_instance = &object.Add<MatchmakingCoordinator>();
    s_instance->m_gamemodeKey = std::move(gamemodeKey);
    s_instance->StartRoutine(s_instance->Run());
}

void MatchmakingCoordinator::Stop() {
    if (const auto running = std::exchange(s_instance, {})) Destroy(&running->GetObject());
}

// ---- Searching

Task<> MatchmakingCoordinator::Run() {
    for (const double latest = Time::Real() + RegionListWaitSeconds; !RegionPingService::IsReady() && Time::Real() < latest;)
        if (!co_await TickStillSearching()) co_return;
    m_regionOrder = RegionPingService::SearchRegions();
    if (m_regionOrder.empty()) co_return Stop();
    while (true) {
        if (m_nextRegion < m_regionOrder.size() && Time::Real() >= m_nextWidenAt)
            m_nextRegion++, m_nextWidenAt = Time::Real() + TierIntervalSeconds;
        if (listing.Done() && Time::Real() >= m_nextListAt) listing = RefreshList();
        if (!co_await TickStillSearching()) co_return;
        if (!OwnSession() || !m_snapshot) continue;
        if (const Listing* best = ChooseMove(*OwnSession(), m_gamemodeKey, m_snapshot->Sessions, Searched()))
            co_return MigrateInto(best->SessionKey, best->Region).Forget();
    }
}

Task<bool> MatchmakingCoordinator::TickStillSearching() {
    co_await RealSeconds(PollIntervalSeconds);
    if (s_instance != this) co_return false;
    const bool isAlone = FusionUtility::Runner() && FusionUtility::Runner()->Players().size() < 2;
    if (isAlone || FusionUtility::Instance->FusionLauncher->IsReconnecting()) co_return true;
    Stop();
    co_return false;
}

Task<> MatchmakingCoordinator::RefreshList() {
    const auto answer = co_await SessionDirectory::ListAsync(OwnSession() ? OwnSession()->name : "", Life());
    m_nextListAt = Time::Real() + ListIntervalSeconds;
    if (answer.Success()) m_snapshot = answer.Value();
}

// ---- Moving

// Our ping to him stands in for his to us.
bool MatchmakingCoordinator::CanReachUs(const Listing& other, std::string_view ownRegion) {
    const auto ping = RegionPingService::TryGetPing(other.Region);
    return other.Region == ownRegion || other.MaxPing < 1 || (ping && *ping <= other.MaxPing * ReachMargin);
}

const SessionDirectory::Listing* MatchmakingCoordinator::ChooseMove(const SessionInfo& own, std::string_view gamemodeKey,
                                                                    std::span<const Listing> all,
                                                                    std::span<const std::string> searchedRegions) {
    const auto beats = [](const Listing& one, int players, const std::string& name) {
        return one.Players > players || (one.Players == players && one.SessionKey < name);
    };
    const Listing* best = nullptr;
    bool isReached = false;
    for (const Listing& other : all) {
        if (other.SessionKey.empty() || other.SessionKey == own.name ||
            std::ranges::count(searchedRegions, other.Region) == 0 || !IsJoinableMatch(other, own, gamemodeKey))
            continue;
        if (!best || beats(other, best->Players, best->SessionKey)) best = &other;
        isReached |= CanReachUs(other, own.region);
    }
    return best && (beats(*best, own.players, own.name) || !isReached) ? best : nullptr;
}

Task<> MatchmakingCoordinator::MigrateInto(std::string sessionName, std::string region) {
    const Ref<FusionLauncher> launcher = FusionUtility::Instance->FusionLauncher;
    launcher->networkRunner->SetOpen(false);
    const bool moved = co_await launcher->SwitchSession(sessionName, region);
    if (!moved && launcher && !launcher->IsLeavingIntentionally() && !launcher->IsReconnecting()) launcher->LeaveSession();
    Stop();
}

// ---- For the player who waits

std::string MatchmakingCoordinator::DescribeSearch() {
    if (!s_instance || s_instance->Searched().empty()) return {};
    std::vector<std::string> names;
    for (const std::string& region : s_instance->Searched()) names.push_back(RegionPingService::DisplayName(region));
    const std::string where = names.size() > MaxListedRegions ? fmt::format("Searching {0} regions", names.size())
                                                              : fmt::format("Searching {}", fmt::join(names, " · "));
    return where + "\n" + s_instance->DescribeOthers() + "\n" + s_instance->DescribeNextStep();
}

std::string MatchmakingCoordinator::DescribeOthers() const {
    if (!m_snapshot) return "Checking who's online...";
    std::multimap<int, std::string, std::greater<>> busiest;
    for (const std::string& region : Searched())
        if (const auto found = m_snapshot->PlayersByRegion.find(region);
            found != m_snapshot->PlayersByRegion.end() && found->second > 0)
            busiest.emplace(found->second, region);
    std::vector<std::string> items;
    for (const auto& [players, region] : busiest)
        if (items.size() < MaxListedBusyRegions)
            items.push_back(fmt::format("{0} in {1}", players, RegionPingService::DisplayName(region)));
    return items.empty() ? "No one else online in these regions" : fmt::format("Playing now: {}", fmt::join(items, " · "));
}

std::string MatchmakingCoordinator::DescribeNextStep() const {
    if (m_nextRegion < m_regionOrder.size())
        return fmt::format("Expanding to {0} in {1}s", RegionPingService::Describe(m_regionOrder[m_nextRegion]),
                           std::max(0, int(std::ceil(m_nextWidenAt - Time::Real()))));
    const int limit = RegionPingService::MaxPingMs();
    return limit < 1 ? "Covering every region" : fmt::format("Covering every region under your {0}ms ping limit", limit);
}

void MatchmakingCoordinator::Describe(Type<MatchmakingCoordinator>& t) {
    t.Name("MultiplayerFusion.MatchmakingCoordinator").Base<Behaviour>();
}

}  // namespace MultiplayerFusion
