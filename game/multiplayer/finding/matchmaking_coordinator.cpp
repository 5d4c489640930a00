#include "game/multiplayer/finding/matchmaking_coordinator.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/multiplayer/finding/session_list_tracker.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"

using namespace engine;

namespace game {
namespace {

constexpr double TierIntervalSeconds = 15, RegionListWaitSeconds = 5, PollIntervalSeconds = 1, ListIntervalSeconds = 2;
constexpr double ReachMargin = 0.85;  // share of another host's ping limit that may be used up
constexpr std::size_t MaxListedRegions = 4, MaxListedBusyRegions = 3;

const SessionInfo* OwnSession() { return FusionUtility::Runner() ? FusionUtility::Runner()->Info() : nullptr; }

bool IsJoinableMatch(const SessionDirectory::Listing& other, const SessionInfo& own, std::string_view gamemodeKey) {
    const auto ours = [&](std::string_view key) {
        const auto found = own.properties.find(key);
        return found == own.properties.end() ? "" : found->second.Text();
    };
    return other.kind == "matchmaking" && other.gameMode == gamemodeKey && other.levelName == ours("LevelName") &&
           other.levelId == ours("LevelID") && other.runMode == ours("RunMode") &&
           std::to_string(other.maxPlayers) == ours("MaxPlayers") && other.players < other.maxPlayers;
}

}  // namespace

void MatchmakingCoordinator::BeginExpandingSearch(std::string gamemodeKey) {
    Stop();
    if (!FusionUtility::Runner() || !FusionUtility::Runner()->IsMaster()) return;
    SceneObject& object = SceneObject::Create("MatchmakingCoordinator");
    object.KeepAcrossLoads();
    instance_ = &object.Add<MatchmakingCoordinator>();
    instance_->gamemodeKey_ = std::move(gamemodeKey);
    auto& watcher = object.Add<NetworkSession>();
    watcher.AddTarget(*instance_);
    watcher.Watch(FusionUtility::instance->fusionLauncher->CurrentRegion()).Forget();
    instance_->StartRoutine(instance_->Run());
}

void MatchmakingCoordinator::Stop() {
    if (const auto running = std::exchange(instance_, {})) Destroy(&running->GetObject());
}

// ---- Searching

Task<> MatchmakingCoordinator::Run() {
    for (const double latest = Time::Real() + RegionListWaitSeconds; !RegionPingService::IsReady() && Time::Real() < latest;)
        if (!co_await TickStillSearching()) co_return;
    regionOrder_ = RegionPingService::SearchRegions();
    if (regionOrder_.empty()) co_return Stop();
    while (true) {
        if (nextRegion_ < regionOrder_.size() && Time::Real() >= nextWidenAt_)
            nextRegion_++, nextWidenAt_ = Time::Real() + TierIntervalSeconds;
        if (listing_.Done() && Time::Real() >= nextListAt_) listing_ = RefreshList();
        if (!co_await TickStillSearching()) co_return;
        if (!OwnSession()) continue;
        const std::vector<Listing> others = Others();
        if (const Listing* best = ChooseMove(*OwnSession(), gamemodeKey_, others, Searched()))
            co_return MigrateInto(best->sessionKey, best->region).Forget();
    }
}

Task<bool> MatchmakingCoordinator::TickStillSearching() {
    co_await RealSeconds(PollIntervalSeconds);
    if (instance_ != this) co_return false;
    const bool isAlone = FusionUtility::Runner() && FusionUtility::Runner()->Players().size() < 2;
    if (isAlone || FusionUtility::instance->fusionLauncher->IsReconnecting()) co_return true;
    Stop();
    co_return false;
}

Task<> MatchmakingCoordinator::RefreshList() {
    const auto answer = co_await SessionDirectory::ListAsync(OwnSession() ? OwnSession()->name : "", Life());
    nextListAt_ = Time::Real() + ListIntervalSeconds;
    if (answer.Success()) snapshot_ = answer.Value();
}

void MatchmakingCoordinator::OnSessionList(NetworkSession&, const List<SessionInfo>& sessions) {
    nearby_.clear();
    for (const SessionInfo& session : sessions) {
        const auto text = [&](std::string_view key) { return PropertyOf(session, key).Text(); };
        if (session.open && text("SessionVisibility") == "MATCHMAKING")
            nearby_.push_back({.sessionKey = session.name,
                               .kind = "matchmaking",
                               .region = session.region,
                               .players = session.players,
                               .maxPlayers = PropertyOf(session, "MaxPlayers").Int().value_or(0),
                               .gameMode = text("GameModeKey"),
                               .levelName = text("LevelName"),
                               .levelId = text("LevelID"),
                               .runMode = text("RunMode")});
    }
}

// Sessions that the relay names come first: it knows them better than the directory, whose list is older.
std::vector<SessionDirectory::Listing> MatchmakingCoordinator::Others() const {
    std::vector<Listing> all = nearby_;
    if (snapshot_)
        for (const Listing& one : snapshot_->sessions)
            if (!std::ranges::count(nearby_, one.sessionKey, &Listing::sessionKey)) all.push_back(one);
    return all;
}

// ---- Moving

// Whether the other host accepts our connection. Our ping to them is used, since it is about the same as theirs to us.
bool MatchmakingCoordinator::CanReachUs(const Listing& other, std::string_view ownRegion) {
    const auto ping = RegionPingService::TryGetPing(other.region);
    return other.region == ownRegion || other.maxPing < 1 || (ping && *ping <= other.maxPing * ReachMargin);
}

const SessionDirectory::Listing* MatchmakingCoordinator::ChooseMove(const SessionInfo& own, std::string_view gamemodeKey,
                                                                    std::span<const Listing> all,
                                                                    std::span<const std::string> searchedRegions) {
    const auto beats = [](const Listing& one, int players, const std::string& name) {
        return one.players > players || (one.players == players && one.sessionKey < name);
    };
    const Listing* best = nullptr;
    bool isReached = false;
    for (const Listing& other : all) {
        if (other.sessionKey.empty() || other.sessionKey == own.name ||
            std::ranges::count(searchedRegions, other.region) == 0 || !IsJoinableMatch(other, own, gamemodeKey))
            continue;
        if (!best || beats(other, best->players, best->sessionKey)) best = &other;
        isReached |= CanReachUs(other, own.region);
    }
    return best && (beats(*best, own.players, own.name) || !isReached) ? best : nullptr;
}

Task<> MatchmakingCoordinator::MigrateInto(std::string sessionName, std::string region) {
    const Ref<FusionLauncher> launcher = FusionUtility::instance->fusionLauncher;
    launcher->networkRunner->SetOpen(false);
    MultiplayerSpinner::ShowSpinner(LanguageKey("mp_found_match_joining", "Found a match in {0} — joining...")
                                        .With(RegionPingService::Describe(region)));
    const bool moved = co_await launcher->SwitchSession(sessionName, region);
    MultiplayerSpinner::CloseSpinner();
    if (!moved && launcher && !launcher->IsLeavingIntentionally() && !launcher->IsReconnecting()) {
        FusionLauncher::menuBegins = FusionLauncher::MenuBegins::WithRandomMatch;
        launcher->LeaveSession();
    }
    Stop();
}

// ---- For the player who waits

std::string MatchmakingCoordinator::DescribeSearch() {
    if (!instance_ || instance_->Searched().empty()) return {};
    std::vector<std::string> names;
    for (const std::string& region : instance_->Searched()) names.push_back(RegionPingService::DisplayName(region));
    const std::string where = names.size() > MaxListedRegions ? fmt::format("Searching {0} regions", names.size())
                                                              : fmt::format("Searching {}", fmt::join(names, " · "));
    return where + "\n" + instance_->DescribeOthers() + "\n" + instance_->DescribeNextStep();
}

std::string MatchmakingCoordinator::DescribeOthers() const {
    if (!snapshot_) return "Checking who's online...";
    std::multimap<int, std::string, std::greater<>> busiest;
    for (const std::string& region : Searched())
        if (const auto found = snapshot_->playersByRegion.find(region);
            found != snapshot_->playersByRegion.end() && found->second > 0)
            busiest.emplace(found->second, region);
    std::vector<std::string> items;
    for (const auto& [players, region] : busiest)
        if (items.size() < MaxListedBusyRegions)
            items.push_back(fmt::format("{0} in {1}", players, RegionPingService::DisplayName(region)));
    return items.empty() ? "No one else online in these regions" : fmt::format("Playing now: {}", fmt::join(items, " · "));
}

std::string MatchmakingCoordinator::DescribeNextStep() const {
    if (nextRegion_ < regionOrder_.size())
        return fmt::format("Expanding to {0} in {1}s", RegionPingService::Describe(regionOrder_[nextRegion_]),
                           std::max(0, int(std::ceil(nextWidenAt_ - Time::Real()))));
    const int limit = RegionPingService::MaxPingMs();
    return limit < 1 ? "Covering every region" : fmt::format("Covering every region under your {0}ms ping limit", limit);
}

void MatchmakingCoordinator::Describe(Type<MatchmakingCoordinator>& t) {
    t.Name("MultiplayerFusion.MatchmakingCoordinator").Base<Behaviour>();
}

}  // namespace game
