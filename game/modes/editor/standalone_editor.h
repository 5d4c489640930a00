#pragma once

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace game {

// The level editor with a bare level and no game around it, for whoever works on it. In the game it removes itself.
class StandaloneRuntimeSceneEditor final : public engine::Behaviour {
public:
    void OnStart() override;
    static void Describe(engine::Type<StandaloneRuntimeSceneEditor>&);

private:
    engine::Task<> Begin();
};

}  // namespace game
