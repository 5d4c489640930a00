#include "game/multiplayer/finding/session_list_tracker.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

SessionProperty PropertyOf(const SessionInfo& session, std::string_view key) {
    const auto found = session.properties.find(key);
    return found == session.properties.end() ? SessionProperty("") : found->second;
}

void SessionListTracker::EnsureTracking(std::string region) {
    if (instance_ && (region.empty() || region == instance_->currentRegion_)) return;
    StopTracking();
    Log::Info("[SessionListTracker] Starting tracking for region: " + region);
    SceneObject& object = SceneObject::Create("SessionListTracker");
    object.KeepAcrossLoads();
    instance_ = &object.Add<SessionListTracker>();
    instance_->currentRegion_ = region;
    instance_->Connect();
}

// Each connection needs an object of its own.
void SessionListTracker::Connect() {
    if (runner_) Destroy(&runner_->GetObject());
    runner_ = &SceneObject::Create("SessionListRunner", &GetTransform()).Add<NetworkSession>();
    runner_->AddTarget(*this);
    runner_->Watch(currentRegion_).Forget();
}

void SessionListTracker::StopTracking() {
    sessions.clear();
    if (const auto tracker = std::exchange(instance_, {})) Destroy(&tracker->GetObject());
}

void SessionListTracker::OnEnded(NetworkSession&, EndReason reason) {
    if (reason != EndReason::Normal) Log::Error(fmt::format("[SessionListTracker] Failed to connect: {0}", int(reason)));
    if (instance_ != this) return;
    sessions.clear();
    Call(&SessionListTracker::Connect, wait_);
    wait_ = std::min(2 * wait_, kLongestWait);
}

void SessionListTracker::OnSessionList(NetworkSession&, const List<SessionInfo>& sessions) {
    if (instance_ != this) return;
    SessionListTracker::sessions = sessions;
    wait_ = kShortestWait;
    counts = CountPlayers(sessions);
    onPlayerCountsUpdated.Raise(*counts);
}

PlayerCounts SessionListTracker::CountPlayers(const List<SessionInfo>& sessions) {
    PlayerCounts counts;
    for (const SessionInfo& session : sessions) {
        const auto property = [&](std::string_view key) { return PropertyOf(session, key); };
        const bool playing = !session.open || property("LevelName").Int() > 1;
        const bool isNamedByHand = !session.name.empty() && session.name.size() < 11;
        if (property("SessionVisibility") == "PUBLIC")
            (playing ? counts.lobbyPlaying : counts.lobbyWaiting) += session.players;
        else if (property("SessionVisibility") == "MATCHMAKING" && property("GameModeKey") != "custom" && !isNamedByHand)
            (playing ? counts.matchmakingPlaying : counts.matchmakingSearching) += session.players;
    }
    return counts;
}

void SessionListTracker::Describe(Type<SessionListTracker>& t) {
    t.Name("MultiplayerFusion.SessionListTracker").Base<Behaviour>();
}

}  // namespace game
