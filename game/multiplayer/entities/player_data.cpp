#include "game/multiplayer/entities/player_data.h"

#include <map>

#include "engine/core/log.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/multiplayer/session/player_text.h"

using namespace engine;

namespace MultiplayerFusion {

static std::map<PlayerRef, Ref<NetworkGamemodePlayerData>> Elements;

NetworkGamemodePlayerData* NetworkGamemodePlayerData::Of(PlayerRef player) {
    const auto found = Elements.find(player);
    return found == Elements.end() ? nullptr : found->second.Get();
}

void NetworkGamemodePlayerData::Despawn() {
    if (Local && Local->Network()) Local->Network()->Session().Despawn(*Local->Network());
}

void NetworkGamemodePlayerData::OnSpawned() {
    player = Network()->StateAuthority();
    Elements[player] = this;
    if (IsMine()) Local = this;
    GetObject().SetName(fmt::format("FreestylePlayerData {0}", player));
}

void NetworkGamemodePlayerData::OnDespawned(bool) {
    if (Of(player) == this) Elements.erase(player);
}

void NetworkGamemodePlayerData::Describe(Type<NetworkGamemodePlayerData>& t) {
    t.Name("MultiplayerFusion.NetworkGamemodePlayerData").Base<NetworkBehaviour>();
}

// ---- Freestyle

NetworkFreestylePlayerData* NetworkFreestylePlayerData::TryGetData(PlayerRef of) {
    return dynamic_cast<NetworkFreestylePlayerData*>(Of(of));
}

NetworkFreestylePlayerData* NetworkFreestylePlayerData::GetData(PlayerRef of) {
    if (!TryGetData(of))
        Log::Warning(fmt::format("[MP] FreestylePlayerData of {} is {}", of,
                                 Of(of) ? "not a NetworkFreestylePlayerData" : "missing or stale"));
    return TryGetData(of);
}

bool NetworkFreestylePlayerData::MayWrite(std::string_view what) const {
    if (!IsMine())
        Log::Warning(fmt::format("[MP][FreestylePlayerData][{}] Ignored non-authority write for {}", what, player));
    return IsMine();
}

void NetworkFreestylePlayerData::SetOvertime(bool overtime) {
    if (MayWrite("SetOvertime")) m_isOvertime = overtime;
}

void NetworkFreestylePlayerData::SetRunFinished(bool finished) {
    if (MayWrite("SetRunFinished")) m_runFinished = finished;
}

void NetworkFreestylePlayerData::Describe(Type<NetworkFreestylePlayerData>& t) {
    t.Name("MultiplayerFusion.NetworkFreestylePlayerData").Base<NetworkGamemodePlayerData>();
}

}  // namespace MultiplayerFusion
