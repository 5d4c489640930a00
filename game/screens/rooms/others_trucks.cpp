#include "game/screens/rooms/others_trucks.h"

#include "engine/input/input.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/scene/transform.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/data/store/upgrades.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/input/ui_event_utilities.h"
#include "game/framework/ui/menu_keys.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/screens/collection/truck_info.h"

using namespace engine;

namespace game {
namespace {

constexpr float kOverTruck = 3.2f;                // metres
constexpr float kMostMoved = 20, kReaches = 200;  // pixels, metres

void Inspect(const NetworkTruck& truck) {
    auto looks = truck.TryGetCachedSpawnPayload();
    if (!looks) return;
    const TruckAsset asset = CreateTruckAsset(*looks);
    int power = asset.horsepower;
    for (const TruckSpawnPayload::Upgrade& fitted : looks->upgrades)
        if (const UpgradeAsset* part = Database::Upgrade(fitted.type, fitted.index)) power += part->horsepower;
    const NetworkEntity* const owner = NetworkEntity::GetEntity(truck.ownerEntityId);
    UITruckInfo::CreatePreview(asset, {.displayName = asset.displayName.empty() ? "Unknown" : asset.displayName,
                                       .username = NetworkEntity::DisplayNameOr(owner, ""),
                                       .horsepower = power,
                                       .maxHorsepower = Database::FindTruckMaxHorsePower(&asset),
                                       .looks = std::move(looks)});
}

bool MayInspect() {
    return MultiplayerRoomManager::current->CountdownState() == MultiplayerRoomManager::CountdownPhase::NotStarted;
}

}  // namespace

void OthersTrucks::ShowLoading(doc::Element& labels) {
    const Camera* const camera = Camera::Main();
    std::size_t shown = 0;
    for (const NetworkPlayer* player : NetworkEntity::Players()) {
        const NetworkTruck* const truck = player->Truck();
        const Transform* const place = MultiplayerRoomManager::current->PlaceOf(player->InputAuth());
        if (!camera || !place || player == NetworkPlayer::local.Get() || (truck && truck->IsTruckBuilt())) continue;
        const Vec3 at = camera->ToScreen(place->Position() + Vec3::Up() * kOverTruck);
        if (at.z < 0) continue;
        if (shown == labels.Children().size())
            labels.AddNew<doc::Label>()->SetMarkup(false);  // a name is a player's own text
        auto& label = dynamic_cast<doc::Label&>(*labels.Children()[shown++]);
        label.Class("loading-truck");
        label.Set(Language::GetTranslation(
            LanguageKey("mp_lobby_waiting_for", "WAITING FOR\n{0}").With(NetworkEntity::DisplayNameOr(player, "PLAYER"))));
        const Vec2 spot = labels.OnPanel()->FromScreen({at.x, at.y});
        label.Inline().Left(spot.x).Top(spot.y);
    }
    while (labels.Children().size() > shown) labels.Children().back()->Remove();
}

// Where the player has tapped, by finger or mouse and without moving.
std::optional<Vec2> OthersTrucks::Tapped() {
    const std::span<const Touch> fingers = Input::Touches();
    if (fingers.size() > 1) return {};
    const bool isFinger = !fingers.empty();
    const Vec2 at = isFinger ? fingers[0].position : Input::MousePosition();
    if (isFinger ? fingers[0].phase == TouchPhase::Began : Input::Pressed(Key::MouseLeft)) pressedAt_ = at;
    const bool isLifted = isFinger ? fingers[0].phase == TouchPhase::Ended : Input::Released(Key::MouseLeft);
    return isLifted && Length(at - pressedAt_) < kMostMoved ? std::optional(at) : std::nullopt;
}

void OthersTrucks::InspectOf(PlayerRef player) {
    const NetworkPlayer* const owner = NetworkPlayer::GetPlayer(player);
    if (owner && owner != NetworkPlayer::local.Get() && owner->Truck() && ScreenIsFree() && MayInspect())
        Inspect(*owner->Truck());
}

void OthersTrucks::ReadTaps() {
    const std::optional<Vec2> at = Tapped();
    const Camera* const camera = Camera::Main();
    if (!at || !camera || UIEventUtilities::IsAnyGuiObjectUnderScreenPosition(*at) || !MayInspect()) return;
    engine::Hit room[64];
    for (const engine::Hit& hit : Physics::RaycastAll(camera->RayAt(*at), kReaches, room))
        if (const auto* const truck = hit.collider->Get<NetworkTruck>(Where::Above)) return Inspect(*truck);
}

}  // namespace game
