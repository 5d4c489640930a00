#pragma once

#include "engine/net/session/network_behaviour.h"

namespace game {

// The part of a match that its room uses before the match starts. The host spawns one for each stay in a room.
class MatchRunner : public engine::NetworkBehaviour {
public:
    static inline engine::Ref<MatchRunner> current;

    virtual void State_PreInit() = 0;      // called on the host: all players leave the room for the level
    virtual bool LevelStands() const = 0;  // whether the level has been built on this peer
    virtual bool MayCancel() const = 0;    // true if the player leads the match, and there is a room to go back to
    virtual void State_Cancel() = 0;       // brings everybody back to the room, where they read the reason
    virtual bool MechanicalFailuresEnabled() const = 0;  // the host's choice, which counts for everybody
};

}  // namespace game
