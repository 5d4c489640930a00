// What a driver has scored, and their change to another truck.
#include <algorithm>

#include "engine/core/log.h"
#include "engine/net/session/session.h"
#include "engine/scene/transform.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/player_text.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

void NetworkTruck::ToggleSetTrickStats(bool on) {
    if (driverPlayerRef.Get() != LocalPlayer()) return;
    CancelCalls(&NetworkTruck::SetNetworkedTrickStats);
    if (on) Call(&NetworkTruck::SetNetworkedTrickStats, 0, 0.5);
}

void NetworkTruck::SetNetworkedTrickStats() {
    const TrickMachine* const tricks = carController->trickController.get();
    if (!tricks) return;
    SetTrickStats({tricks->total + tricks->score * tricks->multiplier, tricks->longestJump, tricks->highestJump,
                   tricks->bestMultiplier, tricks->bestComboScore, uint8_t(std::clamp(tricks->multiplier, 0, 255))});
}

void NetworkTruck::SetTrickStats(const TrickStats& stats) {
    if (!IsMine()) return rpcSubmitTrickStats_(stats);
    changedTotalScore = stats.total;
    longestJump = stats.longestJump;
    highestJump = stats.highestJump;
    bestMultiplier = stats.bestMultiplier;
    bestComboScore = stats.bestComboScore;
    currentMultiplier = stats.currentMultiplier;
}

void NetworkTruck::TakeTrickStats(Sender sender, TrickStats stats) {
    if (IsMine() && sender.player == driverPlayerRef.Get()) SetTrickStats(stats);
}

void NetworkTruck::OnRespawn() {
    if (carController->trickController) changedTotalScore = carController->trickController->total;
}

// ---- Another truck

void NetworkTruck::RPC_RequestTruckSwitch() {
    if (!Network()) return;
    if (!IsOwnedByLocalPlayer())
        return Log::Warning(
            fmt::format("[MP][NetworkTruck][RPC_RequestTruckSwitch] Local player {} cannot switch truck owned by {}",
                        LocalPlayer(), ownerPlayerRef.Get()));
    NetworkPlayer* const player = NetworkPlayer::local.Get();
    if (!player)
        return Log::Warning(
            fmt::format("[MP][NetworkTruck][RPC_RequestTruckSwitch] Local NetworkPlayer missing for {}", LocalPlayer()));
    SaveDamage();  // saved first, since the new truck is built before this one goes, and may be the same one
    player->ReplaceTruck(GetTransform().Position(), GetTransform().Rotation());
    if (Network() && player->Truck() != this) rpcRequestTruckSwitchInternal_();
}

void NetworkTruck::GiveWay(Sender requester) {
    if (requester.player == ownerPlayerRef.Get()) return Network()->Session().Despawn(*Network());
    Log::Warning(
        fmt::format("[MP][NetworkTruck][RPC_RequestTruckSwitchInternal] Ignored switch request from {}; owner is {}",
                    requester.player, ownerPlayerRef.Get()));
}

}  // namespace game
