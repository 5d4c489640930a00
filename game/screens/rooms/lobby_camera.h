#pragma once

#include <vector>

#include "engine/scene/behaviour.h"
#include "engine/scene/transform.h"

namespace game {

// The camera of the waiting trucks steps back when players come, and closer when they go, so that it shows all of them.
class MultiplayerLobbyCamera final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> lobbyCamera;
    std::vector<engine::Ref<engine::Transform>> cameraPositions;  // for one player, for two ...

    void OnUpdate() override;
    static void Describe(engine::Type<MultiplayerLobbyCamera>&);

private:
    void TweenCamera();

    std::size_t players_ = 1;  // so many trucks must fit into the picture
};

}  // namespace game
