#pragma once

#include <map>
#include <set>
#include <string>

#include "engine/core/task.h"
#include "engine/net/session/call.h"
#include "engine/net/session/network_object.h"

namespace game {

class NetworkPlayer;

// Lets players vote others out, and lets those who may ban do so. The session's host counts the votes, remembers who was
// sent away, and knows whom the session's owner has banned; the relay carries it out. It lives as long as the session.
class MultiplayerModeration final : public engine::NetworkBehaviour {
public:
    using PlayerRef = engine::PlayerRef;

    static constexpr int DefaultCooldownSeconds = 120;  // how long a player who was sent away can't come back
    static constexpr int MinPlayersToKick = 3;
    static inline engine::Ref<MultiplayerModeration> instance;  // nullptr: in no session

    static int VotesNeeded(int players) { return (2 * players + 2) / 3; }

    // ---- Any peer ----
    int ActivePlayerCount() const;  // a player who is here with several games counts once, and has one vote
    bool CanVoteKick() const { return ActivePlayerCount() >= MinPlayersToKick; }
    bool CanVoteKick(PlayerRef target) const;  // nobody can vote out the leader, the founder or an administrator
    static bool LocalCanBan();                 // true for administrators, and for the owner of this world
    void RequestKick(PlayerRef target) { rpcCastKickVote_(target); }
    // Also stores the ban with the backend. 0 minutes: for good. False: the backend refused.
    engine::Task<bool> RequestBanAsync(PlayerRef target, std::string targetObjectId, std::string reason,
                                       int durationMinutes);
    // Call it once the backend has lifted the ban: the host lets the player in again.
    void HostClearBan(const std::string& objectId);

    // ---- The host ----
    bool IsBanned(const std::string& objectId) const { return IsWithin(bannedUntil_, objectId); }
    bool IsCooledDown(const std::string& objectId) const { return IsWithin(cooldownUntil_, objectId); }
    bool MayEnter(const std::string& objectId) const;

    void OnSpawned() override;
    void OnDespawned(bool) override;
    void OnAuthorityChanged() override { PrewarmBans().Forget(); }

    static void Describe(engine::Type<MultiplayerModeration>&);

private:
    using Times = std::map<std::string, double>;  // real time, by account
    static bool IsWithin(const Times&, const std::string& objectId);

    void TakeVote(engine::Sender, PlayerRef target);
    bool MayModerate(PlayerRef) const;
    void TakeBan(engine::Sender, PlayerRef target, std::string objectId, int durationMinutes);
    void TakePardon(engine::Sender, std::string objectId);
    void Ban(const std::string& objectId, int durationMinutes);
    void SendAway(PlayerRef, const std::string& objectId, int seconds = DefaultCooldownSeconds);
    void SendAwayTheUnwelcome();
    bool IsImmune(PlayerRef, const std::string& objectId) const;
    engine::Task<> PrewarmBans();

    engine::Remote<PlayerRef> rpcCastKickVote_{this, engine::From::Anyone, engine::To::Authority,
                                               &MultiplayerModeration::TakeVote};
    engine::Remote<PlayerRef, std::string, int> rpcEnforceBan_{this, engine::From::Anyone, engine::To::Authority,
                                                               &MultiplayerModeration::TakeBan};
    engine::Remote<std::string> rpcLiftBan_{this, engine::From::Anyone, engine::To::Authority,
                                            &MultiplayerModeration::TakePardon};

    Times bannedUntil_, cooldownUntil_;
    std::map<PlayerRef, std::set<PlayerRef>> kickVotes_;  // for each player, who has voted to kick them
    bool hasWorldsOwner_ = false;                         // in a world: whether the backend has told whose it is
};

// The account that owns the session: that of its creator, or for a world the world's owner, whoever came first.
namespace MultiplayerServerOwner {
std::string ResolveOwnerObjectId();  // empty: the owner isn't signed in, or the backend hasn't told yet who it is
bool IsLocal();
}  // namespace MultiplayerServerOwner

}  // namespace game
