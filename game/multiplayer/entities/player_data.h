#pragma once

#include "engine/core/event.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"

namespace game {

// What a mode knows of one player. Only their own peer spawns and writes it.
class NetworkGamemodePlayerData : public engine::NetworkBehaviour {
public:
    static inline engine::Ref<NetworkGamemodePlayerData> local;
    static NetworkGamemodePlayerData* Of(engine::PlayerRef);  // nullptr: they have none
    static void Despawn();                                    // the local one, if there is one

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
    bool IsPaused() const { return isPaused_; }     // they are looking at the menu, and their truck has no driver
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
