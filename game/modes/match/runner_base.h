#pragma once

#include <functional>
#include <optional>
#include <string>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/net/session/call.h"
#include "engine/net/session/state.h"
#include "engine/scene/scenes.h"
#include "game/driving/cameras/clear_view.h"
#include "game/levels/objects/level.h"
#include "game/modes/match/level_delivery.h"
#include "game/multiplayer/rooms/match_runner.h"

namespace game {

class MatchSpectator;

// The steps that all matches share: from the room to the level, and back. One object serves one match. Its host decides, and
// if they leave, the next one goes on from the same state.
//     State_PreInit -> all load the level -> InitializeMultiplayerGamemode -> ... -> State_GoToLobby -> the room again
class MultiplayerGamemodeRunnerBase : public MatchRunner {
public:
    void State_PreInit() final;
    bool LevelStands() const final { return ready_; }
    bool MayCancel() const final { return HasRoom() && IsReady() && IsMine(); }
    void State_Cancel() final;
    bool MechanicalFailuresEnabled() const final { return netMechanicalFailures_; }
    void State_GoToLobby(bool failed, std::string message);  // `failed`: the players read that the match did not start

    void OnSpawned() override;
    void OnUpdate() override;
    void OnDespawned(bool stillConnected) override;
    static void Describe(engine::Type<MultiplayerGamemodeRunnerBase>&);

protected:
    // Called on every peer, also on a latecomer's: when an arena has been loaded; when a level that a player has built has
    // been loaded; before either is unloaded.
    virtual void InitializeMultiplayerGamemode(Level&) { State_GoToLobby(true, "Returning to lobby..."); }
    virtual void InitializeOnPlayersLevel() { State_GoToLobby(true, "Returning to lobby..."); }
    virtual void DeinitializeMultiplayerGamemode() = 0;
    virtual void Decide() {}                        // on the host, each frame: what comes next
    virtual bool HasBegun() const { return true; }  // whether the host has decided anything yet
    virtual EventInfoType ArenaEvent() const { return EventInfoType::Freestyle; }
    virtual bool HasRoom() const { return true; }  // false: there is no room to go back to, so players leave the session

    bool IsBegun() const { return netSelectedLevelSceneIndex_; }  // whether the match has left its waiting room
    bool IsReady() const { return ready_ && !returning_; }
    Level& LoadedLevel() const { return *level_; }  // an arena, or a player's level that was prepared like one
    // Prepares the level so that it can be played like an arena; nullptr: that isn't possible
    void PlayOnPlayersLevel(Level* furnished);
    bool LetHostDecide();  // false: the level isn't loaded yet, or the match is over
    // Until the level is unloaded, the pause menu doesn't stop the match. The function is called when the menu opens or
    // closes, and must hold the player's truck meanwhile.
    void PlayOnInMenu(std::function<void(bool open)>);
    void StopWatching();
    void ChangeLevel(std::string id, std::string name);  // the host takes all players to another level, to begin anew
    double SessionTime() const;                          // seconds, the same for all
    std::vector<engine::PlayerRef> PlayersHere() const;  // who is in the session, and has not fallen silent
    // Call it on the host. Random matches let no watchers in, since players who look for one want to drive
    void State_LetWatchersIn(bool);
    // Call it on the host before others drive: puts back everything that was pushed, crushed or smashed
    void State_RestoreLevel();
    int PayPrize(int cash) const;  // pays the player once for this match. Gives what was paid, now or before
    // On the host, each frame: nobody who comes back has two trucks. Those of players who are gone stay if they are `kept`.
    void RemoveLeftTrucks(const std::function<bool(engine::PlayerRef)>& kept);

    engine::Ref<MatchSpectator> spectator_;  // only set while this player doesn't drive

private:
    void PreInit();
    void LoadSelectedLevel();
    engine::Task<> OpenOrLeave();
    engine::Task<> OpenLevel();
    void GiveLevelUp(const std::exception_ptr& why = {});
    engine::Task<bool> OpenArena(engine::Scene);
    engine::Task<bool> OpenPlayersLevel(engine::Scene);
    engine::Task<> FetchPlayersLevel();
    void SendLevel(engine::Sender);
    static bool StaysInWorld();
    void GoToLobby(bool failed, std::string message);
    void HearGoToLobby(bool failed, std::string message);
    void HearCancel();
    engine::Task<> Cleanup();
    engine::Task<> ReturnToLobbyFromMatchTimer();
    void FollowRestoring();
    void CloseLevel();
    void LeaveLevel(int scene);

    engine::Net<int> netSelectedLevelSceneIndex_{this};    // 0: still in the room
    engine::Net<engine::NetText<32>> netLevelMark_{this};  // of a player's level, once the host has it
    engine::Net<bool> netMechanicalFailures_{this};
    engine::Net<int> netRestoredTick_{this};  // when the level was last put back in order
    engine::Remote<> rpcPreInit_{this, engine::From::Authority, engine::To::All, &MultiplayerGamemodeRunnerBase::PreInit};
    engine::Remote<bool, std::string> rpcGoToLobby_{this, engine::From::Authority, engine::To::All,
                                                    &MultiplayerGamemodeRunnerBase::HearGoToLobby};
    engine::Remote<> rpcCancel_{this, engine::From::Authority, engine::To::All, &MultiplayerGamemodeRunnerBase::HearCancel};
    engine::Remote<> rpcAskForLevel_{this, engine::From::Anyone, engine::To::One, &MultiplayerGamemodeRunnerBase::SendLevel};
    engine::Remote<int> rpcLeaveLevel_{this, engine::From::Authority, engine::To::All,
                                       &MultiplayerGamemodeRunnerBase::LeaveLevel};
    LevelDelivery delivery_{*this};
    engine::Routine opens_, fetches_;
    engine::Subscription pause_;
    engine::Ref<Level> level_;
    engine::Scene scene_, props_;    // in which the level is loaded
    std::optional<ClearView> view_;  // only set while the level is loaded
    double nextSweep_ = 0;
    int restored_ = 0;
    bool opening_ = false, ready_ = false, returning_ = false;
};

}  // namespace game
