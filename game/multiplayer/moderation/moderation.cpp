#include "game/multiplayer/moderation/moderation.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/types/type.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/moderation/moderation_client.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/multiplayer/worlds/world_entry.h"
#include "game/online/backend/account.h"

using namespace engine;

namespace game {

using Moderation = MultiplayerModeration;

static std::string AccountOf(PlayerRef player) {
    const NetworkPlayer* const known = NetworkPlayer::GetPlayer(player);
    return known && known->Network() ? known->Account() : "";
}

std::string MultiplayerServerOwner::ResolveOwnerObjectId() {
    const NetworkSession* const session = FusionUtility::Runner();
    if (BuildServerSession::TryGetWorldId(session))
        return BuildDirector::instance ? BuildDirector::instance->OwnerObjectId() : "";
    // Empty for a host without an account. That is usual, so it isn't logged in each frame.
    const SessionProperty* const owner = FusionSessionInfo::TryGetSessionProperty(session, "OwnerObjectId", "ServerOwner");
    return owner ? owner->Text() : "";
}

bool MultiplayerServerOwner::IsLocal() {
    const std::string own = FusionUtility::LocalObjectId();
    return !own.empty() && own == ResolveOwnerObjectId();
}

// ---- What players may do

int Moderation::ActivePlayerCount() const { return Network() ? Network()->Session().People() : 0; }

bool Moderation::LocalCanBan() {
    return ParseAccountAPI::UserHasAdminPrivileges() || (BuildDirector::instance && MultiplayerServerOwner::IsLocal());
}

bool Moderation::MayModerate(PlayerRef player) const {
    const NetworkPlayer* const judge = NetworkPlayer::GetPlayer(player);
    const std::string owner = MultiplayerServerOwner::ResolveOwnerObjectId();
    return judge && (judge->IsAdministrator() || (!owner.empty() && judge->Account() == owner));
}

bool Moderation::IsImmune(PlayerRef player, const std::string& objectId) const {
    const NetworkPlayer* const known = NetworkPlayer::GetPlayer(player);
    return player == Network()->Session().Local() || (known && known->IsAdministrator()) ||
           (!objectId.empty() && objectId == MultiplayerServerOwner::ResolveOwnerObjectId());
}

bool Moderation::CanVoteKick(PlayerRef target) const {
    return CanVoteKick() && target != Network()->Session().Master() && !IsImmune(target, AccountOf(target));
}

bool Moderation::IsWithin(const Times& times, const std::string& objectId) {
    const auto found = times.find(objectId);
    return found != times.end() && Time::Real() < found->second;
}

bool Moderation::MayEnter(const std::string& objectId) const {
    if (!IsBanned(objectId) && !IsCooledDown(objectId)) return true;
    return objectId == MultiplayerServerOwner::ResolveOwnerObjectId();
}

// ---- Votes

void Moderation::TakeVote(Sender voter, PlayerRef target) {
    const std::string account = AccountOf(target);
    const List<PlayerRef> players = Network()->Session().Players();
    if (!IsMine() || voter.player == target || std::ranges::count(players, target) == 0 || !CanVoteKick() ||
        IsImmune(target, account))
        return;
    std::set<PlayerRef>& votes = kickVotes_[target];
    std::erase_if(votes, [&](PlayerRef one) { return std::ranges::count(players, one) == 0; });
    votes.insert(voter.player);
    std::set<uint32_t> people;
    for (const PlayerRef one : votes) people.insert(Network()->Session().Person(one));
    if (int(people.size()) >= VotesNeeded(ActivePlayerCount())) SendAway(target, account);
}

void Moderation::SendAway(PlayerRef player, const std::string& objectId, int seconds) {
    kickVotes_.erase(player);
    if (!objectId.empty()) cooldownUntil_[objectId] = Time::Real() + DefaultCooldownSeconds;
    Network()->Session().Kick(player, seconds);
}

// ---- Bans

// Bans are told to the relay as well, since the next host doesn't know them.
static int SecondsOf(int minutes) {
    constexpr int kForGood = 30 * 24 * 3600;  // no session lasts as long
    return minutes > 0 ? int(std::min(minutes * 60.0, double(kForGood))) : kForGood;
}

Task<bool> Moderation::RequestBanAsync(PlayerRef target, std::string targetObjectId, std::string reason,
                                       int durationMinutes) {
    const std::string owner = MultiplayerServerOwner::ResolveOwnerObjectId();
    if (owner.empty() || targetObjectId.empty() || IsImmune(target, targetObjectId)) co_return false;
    const Ref<Moderation> self = this;
    if (!co_await MultiplayerModerationClient::BanAsync(owner, targetObjectId, reason, durationMinutes)) co_return false;
    if (self && Network()) rpcEnforceBan_(target, targetObjectId, durationMinutes);
    co_return true;
}

void Moderation::TakeBan(Sender by, PlayerRef target, std::string objectId, int durationMinutes) {
    if (!IsMine() || !MayModerate(by.player) || objectId.empty() || IsImmune(target, objectId)) return;
    Ban(objectId, durationMinutes);
    if (AccountOf(target) == objectId) SendAway(target, objectId, SecondsOf(durationMinutes));
}

void Moderation::Ban(const std::string& objectId, int durationMinutes) {
    bannedUntil_[objectId] =
        durationMinutes > 0 ? Time::Real() + durationMinutes * 60.0 : std::numeric_limits<double>::infinity();
}

void Moderation::HostClearBan(const std::string& objectId) {
    rpcLiftBan_(objectId);
    Network()->Session().KeepOut(objectId, 0);
}

void Moderation::TakePardon(Sender by, std::string objectId) {
    if (IsMine() && MayModerate(by.player)) bannedUntil_.erase(objectId);
}

// Fetches the owner's bans, which only those who may read the list can do. If that fails, the old ones stay.
Task<> Moderation::PrewarmBans() {
    const std::string owner = MultiplayerServerOwner::ResolveOwnerObjectId();
    if (!IsMine() || owner.empty() || (!LocalCanBan() && !MultiplayerServerOwner::IsLocal())) co_return;
    const Ref<Moderation> self = this;
    const auto bans = co_await MultiplayerModerationClient::ListBansAsync(owner);
    if (!bans || !self || !Network() || !IsMine()) co_return;
    bannedUntil_.clear();
    for (const MPBanInfo& ban : *bans)
        if (!ban.userObjectId.empty()) {
            Ban(ban.userObjectId, ban.expiresInMinutes);
            Network()->Session().KeepOut(ban.userObjectId, SecondsOf(ban.expiresInMinutes));
        }
}

// Removes banned players. The launcher refuses them at the door if they say who they are; this meets accounts that are only
// known later.
void Moderation::SendAwayTheUnwelcome() {
    if (!IsMine()) return;
    const bool hasWorldsOwner = BuildDirector::instance && !BuildDirector::instance->OwnerObjectId().empty();
    // In a world, its owner's bans count.
    if (std::exchange(hasWorldsOwner_, hasWorldsOwner) != hasWorldsOwner) PrewarmBans().Forget();
    const List<PlayerRef> players = Network()->Session().Players();
    std::erase_if(kickVotes_, [&](const auto& vote) { return !std::ranges::count(players, vote.first); });
    for (const PlayerRef player : players) {
        const std::string account = AccountOf(player);
        if (!account.empty() && !MayEnter(account) && !IsImmune(player, account)) Network()->Session().Kick(player);
    }
}

// ---- Beginning and end

void Moderation::OnSpawned() {
    instance = this;
    Call(&Moderation::SendAwayTheUnwelcome, 1, 1);
    PrewarmBans().Forget();
}

void Moderation::OnDespawned(bool) {
    CancelCalls();
    if (instance == this) instance = nullptr;
}

void Moderation::Describe(Type<Moderation>& t) {
    t.Name("MultiplayerFusion.MultiplayerModeration").Base<NetworkBehaviour>();
}

}  // namespace game
