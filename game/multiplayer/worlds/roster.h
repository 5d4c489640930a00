#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "engine/net/session/ids.h"
#include "engine/scene/behaviour.h"
#include "game/online/worlds/build_roster_client.h"

namespace engine {
class NetworkSession;
}

namespace game {

// Tells the backend that the player is in a world, and hears what they may do there. Code that has to judge other players
// asks here, not them: a player is whoever the backend says has that place in the session.
class BuildRosterReporter final : public engine::Behaviour {
public:
    static inline engine::Ref<BuildRosterReporter> instance;

    static std::string LocalRole();  // empty until it is known
    static bool LocalCanWrite() { return BuildRosterClient::IsWriterRole(LocalRole()); }
    static bool LocalCanModerate();  // true for the world's owner and for administrators
    static std::string LocalUserId();
    // Call it when the player chooses to leave; does nothing unless the session is a world
    static void LeaveIfActive(const engine::NetworkSession*);

    // Uses only what is known at the moment, without asking the backend
    std::optional<BuildRosterEntry> TryGetVerified(engine::PlayerRef) const;
    engine::Task<std::optional<BuildRosterEntry>> VerifyAsync(engine::PlayerRef);
    engine::Task<bool> MayBuildEverywhere(
        engine::PlayerRef);  // true for all but visitors. While the backend can't be reached, its last answer counts
    engine::Task<> RefreshRosterAsync();  // several callers at the same time share one request
    // Tells the backend that this player is here, and hears what has become of the world.
    void AnnounceSoon();

    void OnAwake() override { instance = this; }
    void OnUpdate() override;
    static void Describe(engine::Type<BuildRosterReporter>&);

private:
    engine::Task<> AnnounceAndApplyRole(std::string worldId);
    engine::Task<> FetchRosterAsync(std::string worldId);

    double lastBeat_ = -1e9, nextBeat_ = 0, freshFrom_ = -1e9, attemptAt_ = -1e9;
    std::string role_;
    std::vector<BuildRosterEntry> roster_;
    bool loading_ = false;
};

}  // namespace game
