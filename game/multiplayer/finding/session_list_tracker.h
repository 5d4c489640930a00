#pragma once

#include <string>

#include "engine/core/event.h"
#include "engine/net/session/session.h"

namespace game {

struct PlayerCounts {
    int matchmakingSearching = 0, matchmakingPlaying = 0, lobbyWaiting = 0, lobbyPlaying = 0;

    int MatchmakingTotal() const { return matchmakingSearching + matchmakingPlaying; }
    int LobbyTotal() const { return lobbyWaiting + lobbyPlaying; }
    int TotalOnline() const { return MatchmakingTotal() + LobbyTotal(); }
};

engine::SessionProperty PropertyOf(const engine::SessionInfo&, std::string_view key);  // an empty text if it has none

// Counts the players in one region, over a separate connection to its relay. If that is lost, as when the server starts again,
// it tries again by itself. The launcher stops it before it enters a session.
class SessionListTracker final : public engine::Behaviour, public engine::SessionEvents {
public:
    static inline std::optional<PlayerCounts> counts;  // empty until the first list has come
    static inline constinit engine::Event<const PlayerCounts&> onPlayerCountsUpdated;
    static inline engine::List<engine::SessionInfo> sessions;  // the sessions in the last list

    static void EnsureTracking(std::string region = {});  // empty: the present region, else the first of the list
    static void StopTracking();
    static PlayerCounts CountPlayers(const engine::List<engine::SessionInfo>&);

    void OnSessionList(engine::NetworkSession&, const engine::List<engine::SessionInfo>&) override;
    void OnEnded(engine::NetworkSession&, engine::EndReason) override;

    static void Describe(engine::Type<SessionListTracker>&);

private:
    static constexpr double kShortestWait = 2, kLongestWait = 30;  // seconds

    void Connect();

    static inline engine::Ref<SessionListTracker> instance_;
    std::string currentRegion_;
    engine::Ref<engine::NetworkSession> runner_;
    double wait_ = kShortestWait;  // until the next try
};

}  // namespace game
