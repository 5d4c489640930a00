#pragma once

#include <optional>
#include <string>

#include "engine/core/task.h"
#include "engine/net/parse/data.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/session_info.h"
#include "engine/net/session/state.h"

namespace game {

enum class MultiplayerStage { None, Room, Countdown, LoadingMatch, InMatch, Results };

// The one object of a session that says how far it is. It opens and closes the session, and tells the backend of it.
// Functions that change the session only work on the peer with authority over this object.
class FusionSessionInfo final : public engine::NetworkBehaviour {
public:
    static FusionSessionInfo* Current();  // nullptr: in no session, or it has not arrived yet

    // If a property can't be read, that is logged with the caller's name.
    using Runner = const engine::NetworkSession*;
    static const engine::SessionProperty* TryGetSessionProperty(Runner, std::string_view key,
                                                                std::string_view source = "TryGetSessionProperty");
    static std::optional<std::string> TryGetSessionString(Runner, std::string_view key,
                                                          std::string_view source = "TryGetSessionString");
    static std::optional<int> TryGetSessionInt(Runner, std::string_view key, std::string_view source = "TryGetSessionInt");

    // Outside a match, trucks and player objects go when their players leave.
    bool despawnTrucksOnOwnerChanged = true, despawnPlayersOnOwnerChanged = true;
    void PreserveObjectsForMatch() { despawnTrucksOnOwnerChanged = despawnPlayersOnOwnerChanged = false; }

    MultiplayerStage Stage() const { return netStage_; }
    bool IsInGame() const { return Stage() >= MultiplayerStage::LoadingMatch && Stage() <= MultiplayerStage::Results; }
    bool IsWaitingForPlayers() const;
    bool AllowsJoinInProgress() const;
    int GetSessionMaxPlayersOrDefault() const;

    void SetStage(MultiplayerStage);
    void MarkCountdown() { SetStage(MultiplayerStage::Countdown); }
    void MarkMatchLoading() { SetStage(MultiplayerStage::LoadingMatch); }
    void MarkMatchPlaying() { SetStage(MultiplayerStage::InMatch); }
    void MarkResults() { SetStage(MultiplayerStage::Results); }
    void MarkReturnedToRoom() { SetStage(MultiplayerStage::Room); }
    void ManageSessionStatus(std::string_view status);  // "OPEN", "CLOSED", or "NONE": open while it has room
    void PrepareMatchStart();                           // call it on the host
    void ResetRoomState();

    std::optional<engine::Parse::Map> TryBuildHeartbeat() const;  // nothing: the session shouldn't be listed

    void OnSpawned() override;
    void OnDespawned(bool) override;

    static void Describe(engine::Type<FusionSessionInfo>&);

private:
    bool CanWriteSessionState() const;
    void State_UpdateActivePlayerCount(engine::NetworkId);
    void DespawnObjectsLeftBehind() const;
    engine::Task<> Beat();
    engine::Task<> SendHeartbeatIfDue();

    engine::Net<MultiplayerStage> netStage_{this};

    int publishedActivePlayers_ = -1;
    engine::Parse::Map lastSentBeat_;
    double lastSentTime_ = 0;
    bool heartbeatFailureLogged_ = false;
};

}  // namespace game
