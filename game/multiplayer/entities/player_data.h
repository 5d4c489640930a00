#pragma once

#include "engine/core/event.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"

namespace game {

// Data of a game mode about one player. Only that player's own peer spawns and writes it.
class NetworkGamemodePlayerData : public engine::NetworkBehaviour {
public:
    static inline engine::Ref<NetworkGamemodePlayerData> local;
    static NetworkGamemodePlayerData* Of(engine::PlayerRef);  // nullptr: they have none
    static void Despawn();                                    // removes the local player's object, if it exists

    void OnSpawned() override;
    void OnDespawned(bool) override;

    static void Describe(engine::Type<NetworkGamemodePlayerData>&);

protected:
    engine::PlayerRef player_;
};

class NetworkFreestylePlayerData final : public NetworkGamemodePlayerData {
public:
    static inline constinit engine::Event<engine::PlayerRef, bool> onOvertimeChanged, onPauseChanged;
    static NetworkFreestylePlayerData* TryGetData(engine::PlayerRef);

    bool IsOvertime() const { return isOvertime_; }
    bool RunFinished() const { return runFinished_; }
    bool IsPaused() const { return isPaused_; }     // the player is looking at the menu, so nobody drives the truck
    int RunEndTick() const { return runEndTick_; }  // when their time will be up; 0: not yet known
    void SetOvertime(bool);
    void SetRunFinished(bool);
    void SetPaused(bool);
    void SetRunEnd(int tick);

    static void Describe(engine::Type<NetworkFreestylePlayerData>&);

private:
    void TellOvertime() { onOvertimeChanged.Raise(player_, isOvertime_); }
    void TellPause() { onPauseChanged.Raise(player_, isPaused_); }
    bool MayWrite(std::string_view what) const;

    engine::Net<bool> isOvertime_{this, &NetworkFreestylePlayerData::TellOvertime}, runFinished_{this};
    engine::Net<bool> isPaused_{this, &NetworkFreestylePlayerData::TellPause};
    engine::Net<int> runEndTick_{this};
};

}  // namespace game
