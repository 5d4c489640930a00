#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// Stands in the start scene, and goes on to the game.
class StartGameScript final : public engine::Behaviour {
public:
    void OnStart() override;

    static void Describe(engine::Type<StartGameScript>&);
};

}  // namespace game
