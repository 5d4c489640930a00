#include "game/multiplayer/entities/network_player.h"

#include <fmt/format.h>
#include <algorithm>
#include <map>

#include "engine/core/random.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/data/store/trucks.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/util/engine_id.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/online/backend/account.h"
#include "game/shell/generator.h"

using namespace engine;
using namespace game;

namespace game {

static std::map<PlayerRef, Ref<NetworkPlayer>> m_players;  // the object that stands for each

NetworkPlayer* NetworkPlayer::GetPlayer(NetworkId id) { return dynamic_cast<NetworkPlayer*>(GetEntity(id)); }

NetworkPlayer* NetworkPlayer::GetPlayer(engine::PlayerRef player) {
    const auto found = m_players.find(player);
    return found == m_players.end() ? nullptr : found->second.Get();
}

std::vector<PlayerRef> NetworkPlayer::GetPlayerRefList(ListOrder order) {
    if (order == ListOrder::Decreasing) return {playerRefList.rbegin(), playerRefList.rend()};
    for (int left = int(playerRefList.size()); order == ListOrder::Random && left > 1; left--)
        std::swap(playerRefList[left - 1], playerRefList[Random::Shared().Range(0, left)]);
    return playerRefList;
}

void NetworkPlayer::ResetState() {
    playerRefList.clear();
    m_players.clear();
    local = nullptr;
}

std::string NetworkPlayer::Account() const {
    const PlayerIdentity* const known = Network()->Session().Identity(InputAuth());
    return known ? known->account : parseUserObjectId.Get().Text();
}

bool NetworkPlayer::IsAdministrator() const {
    const PlayerIdentity* const known = Network()->Session().Identity(InputAuth());
    return known ? known->role == "admin" : isAdmin.Get();
}

bool NetworkPlayer::IsSuperseded() const {
    const NetworkPlayer* const current = GetPlayer(InputAuth());
    return current && current != this;
}

void NetworkPlayer::Initialize() {
    playerRefList.push_back(InputAuth());
    if (Ref<NetworkPlayer>& known = m_players[InputAuth()]; !known || !known->IsOwnedByPlayer()) known = this;
    if (IsMine() && IsOwnedByPlayer()) Introduce();
    if (IsMine()) hasLobbySlot = false, lobbySlot = InvalidLobbySlot;
    GetObject().SetName(fmt::format("{}[{}]", Name(), username.Get().Text()));
}

void NetworkPlayer::Introduce() {
    Network()->Session().SetPlayerObject(*Network());
    local = this;
    playerRef = InputAuth();
    username = ParseAccountAPI::User() ? std::string(ParseAccountAPI::Username()) : EngineID::ShortID();
    parseUserObjectId = FusionUtility::LocalObjectId();
    isAdmin = ParseAccountAPI::UserHasAdminPrivileges();
    // The catalogue's own entry: that of a networked truck ends with it.
    if (const auto& driven = Generator::Trucks::playerTruck; driven && driven->truckInfo)
        currentTruckAsset_ = Database::Truck(driven->truckInfo->oid);
}

void NetworkPlayer::Deinitialize(bool stillConnected) {
    if (const auto listed = std::ranges::find(playerRefList, InputAuth()); listed != playerRefList.end())
        playerRefList.erase(listed);
    if (GetPlayer(InputAuth()) == this) m_players.erase(InputAuth());
    if (stillConnected) onDeinitialized.Raise(entityId);
}

void NetworkPlayer::OnAuthorityChanged() {
    const FusionSessionInfo* const session = FusionSessionInfo::Current();
    if (!session) return;
    if (IsMine() && !IsOwnedByPlayer() && !session->IsInGame() && session->despawnPlayersOnOwnerChanged)
        return Network()->Session().Despawn(*Network());
    SetLobbySlot(pendingLobbySlot_);
    onStateAuthorityChanged.Raise();
}

std::optional<int> NetworkPlayer::TryGetLobbySlot() const {
    return hasLobbySlot && lobbySlot >= 0 ? std::optional(lobbySlot.Get()) : std::nullopt;
}

void NetworkPlayer::SetLobbySlot(int slot) {
    if (slot < 0 || !Network()) return;
    pendingLobbySlot_ = IsMine() ? InvalidLobbySlot : slot;
    if (IsMine()) lobbySlot = slot, hasLobbySlot = true;
}

void NetworkPlayer::Describe(Type<NetworkPlayer>& t) { t.Name("MultiplayerFusion.NetworkPlayer").Base<NetworkEntity>(); }

// ---- Bots

void NetworkBot::Initialize() {
    if (!IsMine()) return;
    const List<NetworkBot*> bots = Bots();
    username = fmt::format("Bot {0}", std::ranges::find(bots, this) - bots.begin());
    currentTruckAsset_ = Database::Truck(1);
}

void NetworkBot::Deinitialize(bool stillConnected) {
    if (const NetworkTruck* truck = Truck(); stillConnected && truck && truck->IsMine())
        Network()->Session().Despawn(*truck->Network());
    onDeinitialized.Raise(entityId);
}

void NetworkBot::Describe(Type<NetworkBot>& t) { t.Name("MultiplayerFusion.NetworkBot").Base<NetworkEntity>(); }

}  // namespace game
