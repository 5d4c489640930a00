#pragma once

#include <vector>

#include "engine/scene/behaviour.h"
#include "engine/scene/transform.h"

namespace game {

// Moves the camera of the waiting room back when players join, and closer when they leave, so that it always shows all
// trucks.
class MultiplayerLobbyCamera final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> lobbyCamera;
    std::vector<engine::Ref<engine::Transform>> cameraPositions;  // for one player, for two ...

    void OnUpdate() override;
    static void Describe(engine::Type<MultiplayerLobbyCamera>&);

private:
    void TweenCamera();
    void FitWidth();  // in narrow windows, the trucks at the sides would be outside the picture

    std::size_t players_ = 1;  // so many trucks must fit into the picture
    float fieldOfView_ = 0;    // the scene's, in degrees; 0: not read yet
};

}  // namespace game
