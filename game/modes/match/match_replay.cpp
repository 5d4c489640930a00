#include "game/modes/match/match_replay.h"

#include <algorithm>
#include <optional>

#include "engine/scene/scene_object.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/levels.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/level.h"
#include "game/modes/match/level_delivery.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/online/levels/published_level.h"
#include "game/replay/session/replay_session.h"

using namespace engine;

namespace game {

// Others find a level by its revision, which only levels of the store have.
static Task<> TellPublished(std::string id) {
    const auto level = co_await PublishedLevel::GetById(id);
    if (level.Success() && MultiplayerRoomManager::SessionText("LevelID") == id) ReplaySession::SetLevel(*level.Value());
}

void MatchReplay::Begin(std::string gameMode, const Level* arena, std::span<NetworkTruck* const> trucks) {
    const std::string scene(arena ? arena->GetObject().InScene().Name() : "");
    const auto asset = std::ranges::find(Database::Levels(), scene, &LevelAsset::prefab);
    const TruckRoot* const own = NetworkTruck::LocalCarController();
    const bool isPlayers = LevelDelivery::IsPlayersLevel();
    if ((asset == Database::Levels().end() && !isPlayers) || !own || !own->isInit) return;
    std::vector<ReplaySession::Racer> racers;
    for (const NetworkTruck* truck : trucks) {
        if (!truck || !truck->carController || !truck->carController->isInit) continue;
        const NetworkPlayer* const driver = NetworkPlayer::GetPlayer(truck->ownerPlayerRef);
        racers.push_back({truck->carController.Get(), NetworkEntity::DisplayNameOr(driver, "")});
    }
    ReplaySession::BeginMatch(std::move(gameMode), isPlayers ? nullptr : &*asset, *own, racers);
    if (isPlayers) {
        const std::string id = MultiplayerRoomManager::SessionText("LevelID");
        ReplaySession::SetLevel(id, MultiplayerRoomManager::SessionText("LevelName"));
        TellPublished(id).Forget();
    }
    ReplaySession::SetScore([](TruckRoot& truck) {
        const auto* const driven = truck.Get<NetworkTruck>();
        return driven && driven->Network() ? std::optional(driven->TotalScore()) : std::nullopt;  // the line may be lost
    });
}

}  // namespace game
