#pragma once

#include <string>

#include "engine/core/event.h"
#include "engine/net/session/session.h"

namespace MultiplayerFusion {

struct PlayerCounts {
    int MatchmakingSearching = 0, MatchmakingPlaying = 0, LobbyWaiting = 0, LobbyPlaying = 0;

    int MatchmakingTotal() const { return MatchmakingSearching + MatchmakingPlaying; }
    int LobbyTotal() const { return LobbyWaiting + LobbyPlaying; }
    int TotalOnline() const { return MatchmakingTotal() + LobbyTotal(); }
};

// Counts the players of one region, on a line of its own to that relay. The launcher stops it before it enters a session.
class SessionListTracker final : public engine::Behaviour, public engine::SessionEvents {
public:
    static inline std::optional<PlayerCounts> Counts;  // nothing before the first list
    static inline constinit engine::Event<const PlayerCounts&> OnPlayerCountsUpdated;

    static void EnsureTracking(std::string region = {});  // empty: the one that is tracked, else the first
    static void StopTracking();
    static bool IsTracking() { return bool(_instance); }
    static PlayerCounts CountPlayers(const engine::List<engine::SessionInfo>&);

    void OnSessionList(engine::NetworkSession&, const engine::List<engine::SessionInfo>&) override;
    void OnEnded(engine::NetworkSession&, engine::EndReason) override;

    static void Describe(engine::Type<SessionListTracker>&);

private:
    static inline engine::Ref<SessionListTracker> _instance;
    std::string _currentRegion;
};

}  // namespace MultiplayerFusion
