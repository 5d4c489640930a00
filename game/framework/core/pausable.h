#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// A component that hears when the game is paused and goes on.
class Pausable : public engine::Behaviour {
public:
    virtual void OnPause() {}
    virtual void OnUnpause() {}

    static void Describe(engine::Type<Pausable>&);
};

}  // namespace game
