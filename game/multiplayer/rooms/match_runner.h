#pragma once

#include "engine/net/session/network_behaviour.h"

namespace game {

// What a room knows of the match that it will start. The host spawns one for each stay in a room.
class MatchRunner : public engine::NetworkBehaviour {
public:
    static inline engine::Ref<MatchRunner> current;

    virtual void State_PreInit() = 0;                    // the host: all leave the room for the level
    virtual bool LevelStands() const = 0;                // here
    virtual bool MayCancel() const = 0;                  // the player leads it, and there is a room to go back to
    virtual void State_Cancel() = 0;                     // all are back in the room, and read why
    virtual bool MechanicalFailuresEnabled() const = 0;  // as the host has chosen for all
};

}  // namespace game
