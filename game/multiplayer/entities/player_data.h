#pragma once

#include "engine/core/event.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"

namespace MultiplayerFusion {

// What a mode knows of one player. His own peer spawns it, and alone writes it.
class NetworkGamemodePlayerData : public engine::NetworkBehaviour {
public:
    static inline engine::Ref<NetworkGamemodePlayerData> Local;
    static NetworkGamemodePlayerData* Of(engine::PlayerRef);  // nullptr: he has none
    static void Despawn();                                    // the local one, if there is one

    void OnSpawned() override;
    void OnDespawned(bool) override;

    static void Describe(engine::Type<NetworkGamemodePlayerData>&);

protected:
    engine::PlayerRef player;  // who spawned it; its authority moves on when he leaves
};

class NetworkFreestylePlayerData final : public NetworkGamemodePlayerData {
public:
    static inline constinit engine::Event<engine::PlayerRef, bool> OnOvertimeChanged;
    static NetworkFreestylePlayerData* TryGetData(engine::PlayerRef);
    static NetworkFreestylePlayerData* GetData(engine::PlayerRef);  // the same, with a warning when there is none

    bool IsOvertime() const { return m_isOvertime; }
    bool RunFinished() const { return m_runFinished; }
    void SetOvertime(bool);
    void SetRunFinished(bool);

    static void Describe(engine::Type<NetworkFreestylePlayerData>&);

private:
    void TellOvertime() { OnOvertimeChanged.Raise(player, m_isOvertime); }
    bool MayWrite(std::string_view what) const;

    engine::Net<bool> m_isOvertime{this, &NetworkFreestylePlayerData::TellOvertime}, m_runFinished{this};
};

}  // namespace MultiplayerFusion
