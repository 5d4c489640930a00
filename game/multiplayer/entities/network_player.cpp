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
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/engine_id.h"
#include "game/framework/util/profanity_filter.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/online/backend/account.h"
#include "game/shell/generator.h"

using namespace engine;
using namespace game;

namespace game {

static std::map<PlayerRef, Ref<NetworkPlayer>> m_players;  // the object that stands for each
// Each player's name as their game has sent it, and the same without offensive words.
static std::map<PlayerRef, std::pair<NetText<32>, NetText<32>>> m_names;

NetworkPlayer* NetworkPlayer::GetPlayer(NetworkId id) { return dynamic_cast<NetworkPlayer*>(GetEntity(id)); }

NetworkPlayer* NetworkPlayer::GetPlayer(engine::PlayerRef player) {
    const auto found = m_players.find(player);
    return found == m_players.end() ? nullptr : found->second.Get();
}

List<PlayerRef> NetworkPlayer::Others() {
    List<PlayerRef> others;
    if (const NetworkSession* const session = FusionUtility::Runner())
        for (const PlayerRef player : session->Players())
            if (player != session->Local() && GetPlayer(player)) others.push_back(player);
    return others;
}

void NetworkPlayer::ResetState() {
    m_players.clear(), m_names.clear();
    local = nullptr;
}

// Marks players without an account, who may call themselves whatever they like. The mark is the same in all languages, since
// hosts recognise players by their names.
static NetText<32> NameOfGuest(const std::string& name) {
    constexpr std::string_view kMark = "(guest) ";  // in front, since narrow lists cut off the end of long names
    return NetText<32>(name.empty() ? "" : std::string(kMark) + name);
}

NetText<32> NetworkPlayer::KnownName() const {
    const PlayerRef player = Network() ? InputAuth() : PlayerRef();
    const PlayerIdentity* const known = Network() ? Network()->Session().Identity(player) : nullptr;
    const NetText<32> name = !known                   ? username.Get()
                             : known->account.empty() ? NameOfGuest(username.Get().Text())
                                                      : NetText<32>(known->name);
    auto& [told, shown] = m_names[player];
    if (name != told) told = name, shown = LocalProfanityFilter::CleanName(name.Text());
    return shown;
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

bool NetworkPlayer::HasNumberOf(const NetText<16>& account, const NetText<32>& name) const {
    const NetText<32> own = KnownName();
    const bool isSame = (own == name || own.empty()) && account == Account();
    return IsOwnedByPlayer() && !isSame;
}

void NetworkPlayer::Initialize() {
    // Who has come back may have got the old object again, too. The latest one counts, in whatever order they arrive.
    Ref<NetworkPlayer>& known = m_players[InputAuth()];
    if (!known || !known->IsOwnedByPlayer() || (IsOwnedByPlayer() && known->Network()->Id() < Network()->Id())) known = this;
    if (IsMine() && IsOwnedByPlayer()) Introduce();
    GetObject().SetName(fmt::format("{}[{}]", Name(), username.Get().Text()));
}

void NetworkPlayer::Introduce() {
    Network()->Session().SetPlayerObject(*Network());
    local = this;
    playerRef = InputAuth();
    username = EngineID::PlayerName();
    TellAccount();
    WarnOfTwin();
    // Takes the catalogue's own entry, since that of a networked truck is deleted with the truck.
    if (const auto& driven = Generator::Trucks::playerTruck; driven && driven->truckInfo)
        currentTruckAsset_ = Database::Truck(driven->truckInfo->oid);
}

// The same account may play from two machines, but the player should know.
void NetworkPlayer::WarnOfTwin() const {
    const auto isTwin = [this](PlayerRef other) {
        return !Network()->Session().IsAbsent(other) && !Account().empty() && GetPlayer(other)->Account() == Account();
    };
    if (std::ranges::any_of(Others(), isTwin))
        DialogUtil::ShowInfoDialog({"mp_same_account", "You are here from another machine, too."});
}

void NetworkPlayer::TellAccount() {
    if (!ParseAccountAPI::User()) return;
    username = std::string(ParseAccountAPI::Username());
    parseUserObjectId = FusionUtility::LocalObjectId();
    isAdmin = ParseAccountAPI::UserHasAdminPrivileges();
}

void NetworkPlayer::Deinitialize(bool stillConnected) {
    if (GetPlayer(InputAuth()) == this) m_players.erase(InputAuth());
    if (stillConnected) onDeinitialized.Raise(entityId);
}

void NetworkPlayer::OnAuthorityChanged() {
    const FusionSessionInfo* const session = FusionSessionInfo::Current();
    if (!session) return;
    if (IsMine() && !IsOwnedByPlayer() && !session->IsInGame() && session->despawnPlayersOnOwnerChanged)
        return Network()->Session().Despawn(*Network());
    onStateAuthorityChanged.Raise();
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

// The last host may still be there, and so keep the truck.
void NetworkBot::OnAuthorityChanged() {
    if (const NetworkTruck* const truck = Truck(); IsMine() && truck && !truck->IsMine())
        truck->Network()->RequestAuthority();
}

void NetworkBot::Describe(Type<NetworkBot>& t) { t.Name("MultiplayerFusion.NetworkBot").Base<NetworkEntity>(); }

}  // namespace game
