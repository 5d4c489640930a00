#pragma once

#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/net/session/call.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"

namespace game {

class NetworkTruck;

// Where players gather before a match, each with their truck on a place of its own. It stands in the room's scene, and its
// host decides; all others show what it says. Screens ask it each frame.
class MultiplayerRoomManager : public engine::NetworkBehaviour {
public:
    enum class CountdownPhase { NotStarted, Ongoing, Finished };
    static constexpr int MaxWaitroomSlots = 8;
    static inline engine::Ref<MultiplayerRoomManager> current;           // nullptr: the player is in no room
    static inline constinit engine::Event<std::string> onSystemMessage;  // with a text like "A player got disconnected."

    std::vector<engine::Ref<engine::Transform>> waitroom;  // the places, set by the scene

    CountdownPhase CountdownState() const;
    int SecondsToStart() const;         // counts 3, 2, 1 while the state is Ongoing
    std::string CanStartMatch() const;  // the reason why it can't; empty: it can
    void StartMatch();                  // the host only
    int PlayerCount() const;
    bool IsAfterMatch() const { return isAfterMatch_; }  // true: the players have come back here from a match
    int MostPlayers() const;
    // The player's place in the waitroom; nullptr: they have none yet
    const engine::Transform* PlaceOf(engine::PlayerRef) const;
    // A property like "LevelName"; empty: the session has no such text
    static std::string SessionText(std::string_view property);
    static std::string JoinCode();  // the session's code, for display

    void OnAwake() override { current = this; }
    void OnSpawned() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<MultiplayerRoomManager>&);

protected:
    virtual void HostUpdate() {}  // called on the host, in each frame while no countdown runs
    virtual void OnCountdown() {}
    bool AllPlayerTrucksReady() const;

private:
    void AssignWaitroomSlots();
    void StandOnOwnSlot();
    void WatchCountdown();
    void SpawnRunner();
    void LeaveIfGamemodeLocked();
    void Say(std::string message);  // the message is in English; each player reads it in their own language
    void Announce(const NetworkTruck&);

    engine::NetArray<engine::PlayerRef, MaxWaitroomSlots> netSlots_{this};
    engine::Net<int> netStartTick_{this};     // when the match begins; 0: no countdown
    engine::Net<int> netStartPlayers_{this};  // how many players there were when the countdown began
    engine::Remote<std::string> rpcSay_{this, engine::From::Authority, engine::To::All, &MultiplayerRoomManager::Say};
    bool handedOver_ = false, isAfterMatch_ = false;
    const engine::Transform* takenPlace_ = nullptr;  // the place that the player's own truck stands on
    engine::Subscription truckBuilt_, signedIn_, switchedOff_;
    std::vector<engine::PlayerRef> known_;  // who was here before, or has been announced
};

// The room of a hosted session. The host starts, and says what is played.
class MultiplayerLobbyManager final : public MultiplayerRoomManager {
public:
    struct Settings {
        std::string visibility = "PUBLIC", gamemode = "freestyle", runMode = "TANDEM";
        // "LEGACY" and the number of a career's arena, or the id and name of a player's level
        std::string levelId = "LEGACY", levelName = "1";
        int maxPlayers = 0;
    };
    bool SaveLobbySettingsChanges(const Settings&);  // the host only. Not if the level is too small for those who are here
    static Settings CurrentSettings();

    static void Describe(engine::Type<MultiplayerLobbyManager>&);

private:
    void HostUpdate() override;
};

// The room of a random match. It starts when all have voted, when it is full, or a minute after the second player came.
class MultiplayerMatchmakingManager final : public MultiplayerRoomManager {
public:
    static constexpr int AutoStartSeconds = 60;

    void CastStartVote();
    int CountValidStartVotes() const;
    bool HasVoted(engine::PlayerRef) const;
    bool HasLocalStartVote() const;
    bool CanVote() const;
    int AutoStartSecondsRemaining() const;  // 0: no automatic start is set

    void OnUpdate() override;
    static void Describe(engine::Type<MultiplayerMatchmakingManager>&);

private:
    void HostUpdate() override;
    void OnCountdown() override;
    void RegisterStartVote(engine::Sender);
    void SearchWhileAlone();

    engine::NetList<engine::PlayerRef, 16> netStartVotes_{this};
    engine::Net<int> netAutoStartDeadlineTick_{this};  // 0: no automatic start is set
    engine::Remote<> rpcCastStartVote_{this, engine::From::Anyone, engine::To::Authority,
                                       &MultiplayerMatchmakingManager::RegisterStartVote};
    double aloneSince_ = 0;
    // Whether the session may still name an arena that was drawn for a match; HostUpdate then resets it
    bool isDrawn_ = true;
};

}  // namespace game
