#include "game/multiplayer/entities/network_player.h"

#include <fmt/format.h>
#include <algorithm>
#include <map>

#include "engine/core/random.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/data/store/trucks.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/online/backend/account.h"
#include "game/shell/generator.h"

using namespace engine;
using namespace game;

namespace MultiplayerFusion {

static std::map<PlayerRef, Ref<NetworkPlayer>> m_players;  // the object that stands for each

NetworkPlayer* NetworkPlayer::GetPlayer(NetworkId id) { return dynamic_cast<NetworkPlayer*>(GetEntity(id)); }

NetworkPlayer* NetworkPlayer::GetPlayer(engine::PlayerRef player) {
    const auto found = m_players.find(player);
    return found == m_players.end() ? nullptr : found->second.Get();
}

std::vector<PlayerRef> NetworkPlayer::GetPlayerRefList(ListOrder order) {
    if (order == ListOrder::Decreasing) return {PlayerRefList.rbegin(), PlayerRefList.rend()};
    for (int left = int(PlayerRefList.size()); order == ListOrder::Random && left > 1; left--)
        std::swap(PlayerRefList[left - 1], PlayerRefList[Random::Shared().Range(0, left)]);
    return PlayerRefList;
}

void NetworkPlayer::ResetState() {
    PlayerRefList.clear();
    m_players.clear();
    Local = nullptr;
}

std::string NetworkPlayer::Account() const {
    const PlayerIdentity* const known = Network()->Session().Identity(InputAuth());
    return known ? known->account : ParseUserObjectId.Get().Text();
}

bool NetworkPlayer::IsAdministrator() const {
    const PlayerIdentity* const known = Network()->Session().Identity(InputAuth());
    return known ? known->role == "admin" : IsAdmin.Get();
}

bool NetworkPlayer::IsSuperseded() const {
    const NetworkPlayer* const current = GetPlayer(InputAuth());
    return current && current != this;
}

void NetworkPlayer::Initialize() {
    PlayerRefList.push_back(InputAuth());
    if (Ref<NetworkPlayer>& known = m_players[InputAuth()]; !known || !known->IsOwnedByPlayer()) known = this;
    if (IsMine() && IsOwnedByPlayer()) Introduce();
    if (IsMine()) HasLobbySlot = false, LobbySlot = InvalidLobbySlot;
    GetObject().SetName(fmt::format("{}[{}]", Name(), Username.Get().Text()));
}

void NetworkPlayer::Introduce() {
    Network()->Session().SetPlayerObject(*Network());
    Local = this;
    PlayerRef = InputAuth();
    Username = ParseAccountAPI::Username();
    ParseUserObjectId = FusionUtility::LocalObjectId();
    IsAdmin = ParseAccountAPI::UserHasAdminPrivileges();
    // The catalogue's own entry: that of a networked truck ends with it.
    if (const auto& driven = Generator::Trucks::PlayerTruck; driven && driven->TruckInfo)
        m_currentTruckAsset = Database::Truck(driven->TruckInfo->OID);
}

void NetworkPlayer::Deinitialize(bool stillConnected) {
    if (const auto listed = std::ranges::find(PlayerRefList, InputAuth()); listed != PlayerRefList.end())
        PlayerRefList.erase(listed);
    if (GetPlayer(InputAuth()) == this) m_players.erase(InputAuth());
    if (stillConnected) OnDeinitialized.Raise(EntityId);
}

void NetworkPlayer::OnAuthorityChanged() {
    const FusionSessionInfo* const session = FusionSessionInfo::Current();
    if (!session) return;
    if (IsMine() && !IsOwnedByPlayer() && !session->IsInGame() && session->despawnPlayersOnOwnerChanged)
        return Network()->Session().Despawn(*Network());
    SetLobbySlot(m_pendingLobbySlot);
    OnStateAuthorityChanged.Raise();
}

std::optional<int> NetworkPlayer::TryGetLobbySlot() const {
    return HasLobbySlot && LobbySlot >= 0 ? std::optional(LobbySlot.Get()) : std::nullopt;
}

void NetworkPlayer::SetLobbySlot(int slot) {
    if (slot < 0 || !Network()) return;
    m_pendingLobbySlot = IsMine() ? InvalidLobbySlot : slot;
    if (IsMine()) LobbySlot = slot, HasLobbySlot = true;
}

void NetworkPlayer::Describe(Type<NetworkPlayer>& t) { t.Name("MultiplayerFusion.NetworkPlayer").Base<NetworkEntity>(); }

// ---- Bots

void NetworkBot::Initialize() {
    if (!IsMine()) return;
    const List<NetworkBot*> bots = Bots();
    Username = fmt::format("Bot {0}", std::ranges::find(bots, this) - bots.begin());
    m_currentTruckAsset = Database::Truck(1);
}

void NetworkBot::Deinitialize(bool stillConnected) {
    if (const NetworkTruck* truck = Truck(); stillConnected && truck && truck->IsMine())
        Network()->Session().Despawn(*truck->Network());
    OnDeinitialized.Raise(EntityId);
}

void NetworkBot::Describe(Type<NetworkBot>& t) { t.Name("MultiplayerFusion.NetworkBot").Base<NetworkEntity>(); }

}  // namespace MultiplayerFusion
