#include "game/multiplayer/finding/session_list_tracker.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace MultiplayerFusion {

void SessionListTracker::EnsureTracking(std::string region) {
    if (_instance && (region.empty() || region == _instance->_currentRegion)) return;
    StopTracking();
    Log::Info("[SessionListTracker] Starting tracking for region: " + region);
    SceneObject& object = SceneObject::Create("SessionListTracker");
    object.KeepAcrossLoads();
    _instance = &object.Add<SessionListTracker>();
    _instance->_currentRegion = region;
    auto& runner = object.Add<NetworkSession>();
    runner.AddTarget(*_instance);
    runner.Watch(region).Forget();
}

void SessionListTracker::StopTracking() {
    if (const auto tracker = std::exchange(_instance, {})) Destroy(&tracker->GetObject());
}

void SessionListTracker::OnEnded(NetworkSession&, EndReason reason) {
    if (reason != EndReason::Normal) Log::Error(fmt::format("[SessionListTracker] Failed to connect: {0}", int(reason)));
    if (_instance == this) StopTracking();
}

void SessionListTracker::OnSessionList(NetworkSession&, const List<SessionInfo>& sessions) {
    if (_instance != this) return;
    Counts = CountPlayers(sessions);
    OnPlayerCountsUpdated.Raise(*Counts);
}

PlayerCounts SessionListTracker::CountPlayers(const List<SessionInfo>& sessions) {
    PlayerCounts counts;
    for (const SessionInfo& session : sessions) {
        const auto property = [&](std::string_view key) {
            const auto found = session.properties.find(key);
            return found == session.properties.end() ? SessionProperty("") : found->second;
        };
        const bool playing = !session.open || property("LevelName").Int() > 1;
        const bool isNamedByHand = !session.name.empty() && session.name.size() < 11;
        if (property("SessionVisibility") == "PUBLIC")
            (playing ? counts.LobbyPlaying : counts.LobbyWaiting) += session.players;
        else if (property("SessionVisibility") == "MATCHMAKING" && property("GameModeKey") != "custom" && !isNamedByHand)
            (playing ? counts.MatchmakingPlaying : counts.MatchmakingSearching) += session.players;
    }
    return counts;
}

void SessionListTracker::Describe(Type<SessionListTracker>& t) {
    t.Name("MultiplayerFusion.SessionListTracker").Base<Behaviour>();
}

}  // namespace MultiplayerFusion
