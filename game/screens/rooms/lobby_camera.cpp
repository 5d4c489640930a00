#include "game/screens/rooms/lobby_camera.h"

#include <algorithm>

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/tween.h"
#include "game/multiplayer/rooms/room_manager.h"

using namespace engine;

namespace game {

void MultiplayerLobbyCamera::OnUpdate() {
    const MultiplayerRoomManager* const room = MultiplayerRoomManager::current.Get();
    if (std::exchange(players_, std::size_t(std::max(1, room ? room->PlayerCount() : 1))) != players_) TweenCamera();
}

void MultiplayerLobbyCamera::TweenCamera() {
    if (!lobbyCamera || cameraPositions.empty()) return;
    const Transform* const place = cameraPositions[std::min(players_, cameraPositions.size()) - 1].Get();
    if (!place) return;
    ui::MoveTo(lobbyCamera->GetTransform(), place->LocalPosition(), {.seconds = 0.5f});
    ui::TurnTo(lobbyCamera->GetTransform(), place->LocalRotation(), {.seconds = 0.5f});
}

void MultiplayerLobbyCamera::Describe(Type<MultiplayerLobbyCamera>& t) {
    t.Name("MultiplayerFusion.MultiplayerLobbyCamera").Base<Behaviour>();
    t.Field("lobbyCamera", &MultiplayerLobbyCamera::lobbyCamera);
    t.Field("cameraPositions", &MultiplayerLobbyCamera::cameraPositions);
}

}  // namespace game
