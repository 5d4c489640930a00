#include "game/screens/rooms/lobby_camera.h"

#include <algorithm>
#include <cmath>

#include "engine/core/maths.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/tween.h"
#include "game/multiplayer/rooms/room_manager.h"

using namespace engine;

namespace game {

void MultiplayerLobbyCamera::OnUpdate() {
    const MultiplayerRoomManager* const room = MultiplayerRoomManager::current.Get();
    if (std::exchange(players_, std::size_t(std::max(1, room ? room->PlayerCount() : 1))) != players_) TweenCamera();
    FitWidth();
}

void MultiplayerLobbyCamera::FitWidth() {
    constexpr float kWide = 16 / 9.f;  // the window for which the places were chosen
    Camera* const camera = lobbyCamera ? lobbyCamera->Get<Camera>() : nullptr;
    if (!camera) return;
    if (fieldOfView_ == 0) fieldOfView_ = camera->FieldOfView();
    const float half = std::tan(fieldOfView_ / 2 * kRadians) * std::max(1.f, kWide / camera->Aspect());
    camera->SetFieldOfView(2 * std::atan(half) / kRadians);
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
