#include "game/multiplayer/entities/player_data.h"

#include <map>

#include "engine/core/log.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/multiplayer/session/player_text.h"

using namespace engine;

namespace game {

static std::map<PlayerRef, Ref<NetworkGamemodePlayerData>> Elements;

NetworkGamemodePlayerData* NetworkGamemodePlayerData::Of(PlayerRef player) {
    const auto found = Elements.find(player);
    return found == Elements.end() ? nullptr : found->second.Get();
}

void NetworkGamemodePlayerData::Despawn() {
    if (local && local->Network()) local->Network()->Session().Despawn(*local->Network());
}

void NetworkGamemodePlayerData::OnSpawned() {
    player_ = Network()->InputAuthority();
    Elements[player_] = this;
    if (IsMine()) local = this;
    GetObject().SetName(fmt::format("FreestylePlayerData {0}", player_));
}

void NetworkGamemodePlayerData::OnDespawned(bool) {
    if (Of(player_) == this) Elements.erase(player_);
}

void NetworkGamemodePlayerData::Describe(Type<NetworkGamemodePlayerData>& t) {
    t.Name("MultiplayerFusion.NetworkGamemodePlayerData").Base<NetworkBehaviour>();
}

// ---- Freestyle

NetworkFreestylePlayerData* NetworkFreestylePlayerData::TryGetData(PlayerRef of) {
    return dynamic_cast<NetworkFreestylePlayerData*>(Of(of));
}

bool NetworkFreestylePlayerData::MayWrite(std::string_view what) const {
    if (!IsMine())
        Log::Warning(fmt::format("[MP][FreestylePlayerData][{}] Ignored non-authority write for {}", what, player_));
    return IsMine();
}

void NetworkFreestylePlayerData::SetOvertime(bool overtime) {
    if (MayWrite("SetOvertime")) isOvertime_ = overtime;
}

void NetworkFreestylePlayerData::SetRunFinished(bool finished) {
    if (MayWrite("SetRunFinished")) runFinished_ = finished;
}

void NetworkFreestylePlayerData::SetPaused(bool paused) {
    if (MayWrite("SetPaused")) isPaused_ = paused;
}

void NetworkFreestylePlayerData::SetRunEnd(int tick) {
    if (MayWrite("SetRunEnd")) runEndTick_ = tick;
}

void NetworkFreestylePlayerData::Describe(Type<NetworkFreestylePlayerData>& t) {
    t.Name("MultiplayerFusion.NetworkFreestylePlayerData").Base<NetworkGamemodePlayerData>();
}

}  // namespace game
