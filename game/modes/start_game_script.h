#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// Stands in the start scene, and goes on to the game when it is told to, or else after twenty seconds.
class StartGameScript final : public engine::Behaviour {
public:
    void LoadGameSceneAsync();  // only the first call counts

    void OnStart() override;
    static void Describe(engine::Type<StartGameScript>&);

private:
    bool loading_ = false;
};

}  // namespace game
