#include "game/multiplayer/worlds/roster.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/net/session/session.h"
#include "engine/types/type.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/multiplayer/worlds/world_entry.h"

using namespace engine;

namespace game {

static constexpr double kHeartbeat = 45, kAnnounceRetry = 10, kLeastBetweenFetches = 5, kOldest = 60;  // seconds

std::string BuildRosterReporter::LocalRole() { return instance ? instance->role_ : ""; }
bool BuildRosterReporter::LocalCanModerate() { return LocalRole() == "owner" || LocalRole() == "admin"; }
std::string BuildRosterReporter::LocalUserId() { return FusionUtility::LocalObjectId(); }

void BuildRosterReporter::LeaveIfActive(const NetworkSession* runner) {
    if (const auto world = BuildServerSession::TryGetWorldId(runner))
        BuildRosterClient::LeaveRosterAsync(*world, runner->Local().number).Forget();
}

void BuildRosterReporter::OnUpdate() {
    const NetworkSession* const runner = FusionUtility::Runner();
    if (!runner || !runner->Running() || !runner->Local() || Time::Unscaled() < nextBeat_) return;
    const auto world = BuildServerSession::TryGetWorldId(runner);
    if (!world) return;
    lastBeat_ = Time::Unscaled();
    nextBeat_ = lastBeat_ + kHeartbeat;
    AnnounceAndApplyRole(*world).Forget();
}
void BuildRosterReporter::AnnounceSoon() { nextBeat_ = std::min(nextBeat_, lastBeat_ + kLeastBetweenFetches); }

Task<> BuildRosterReporter::AnnounceAndApplyRole(std::string worldId) {
    const Ref<BuildRosterReporter> self = this;
    const BuildWorldWord word = co_await BuildRosterClient::AnnounceAsync(worldId, FusionUtility::Runner()->Local().number);
    if (!self) co_return;
    if (BuildDirector* const director = BuildDirector::instance.Get(); director && director->LeaveIfOver(word)) co_return;
    if (word.role.empty()) {
        nextBeat_ = std::min(nextBeat_, Time::Unscaled() + kAnnounceRetry);
        co_return;
    }
    role_ = word.role;
    if (NetworkPlayer* const own = NetworkPlayer::local.Get(); own && own->IsMine())
        own->isTrustedMember = role_ == "trusted";
}

Task<> BuildRosterReporter::FetchRosterAsync(std::string worldId) {
    const Ref<BuildRosterReporter> self = this;
    loading_ = true;
    const double begun = attemptAt_ = Time::Unscaled();
    const auto answer = co_await BuildRosterClient::LoadRosterAsync(worldId);
    if (!self) co_return;
    loading_ = false;
    if (answer.Success()) roster_ = answer.Value(), freshFrom_ = begun;
}

Task<> BuildRosterReporter::RefreshRosterAsync() {
    const Ref<BuildRosterReporter> self = this;
    const double asked = Time::Unscaled();
    while (loading_ || Time::Unscaled() < attemptAt_ + kLeastBetweenFetches) {
        if (!loading_ && freshFrom_ >= asked) co_return;
        co_await NextFrame();
        if (!self) co_return;
    }
    const auto world = BuildServerSession::TryGetWorldId(FusionUtility::Runner());
    if (world && freshFrom_ < asked) co_await FetchRosterAsync(*world);
}

std::optional<BuildRosterEntry> BuildRosterReporter::TryGetVerified(PlayerRef player) const {
    const NetworkPlayer* const there = player ? NetworkPlayer::GetPlayer(player) : nullptr;
    const std::string claimed = there ? there->Account() : "";
    const auto found = std::ranges::find_if(
        roster_, [&](const BuildRosterEntry& entry) { return entry.fusionId == player.number && entry.userId == claimed; });
    return found == roster_.end() ? std::nullopt : std::optional(*found);
}

Task<std::optional<BuildRosterEntry>> BuildRosterReporter::VerifyAsync(PlayerRef player) {
    const Ref<BuildRosterReporter> self = this;
    if (!TryGetVerified(player) || Time::Unscaled() - freshFrom_ > kOldest) co_await RefreshRosterAsync();
    co_return self ? TryGetVerified(player) : std::nullopt;
}

Task<bool> BuildRosterReporter::MayBuildEverywhere(PlayerRef player) {
    const auto entry = co_await VerifyAsync(player);
    co_return entry&& BuildRosterClient::IsWriterRole(entry->role);
}

void BuildRosterReporter::Describe(Type<BuildRosterReporter>& t) {
    t.Name("MultiplayerFusion.BuildRosterReporter").Base<Behaviour>();
}

}  // namespace game
