// What a driver has scored, and his change to another truck.
#include <algorithm>

#include "engine/core/log.h"
#include "engine/net/session/session.h"
#include "engine/scene/transform.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/player_text.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace MultiplayerFusion {

void NetworkTruck::ToggleSetTrickStats(bool on) {
    if (DriverPlayerRef.Get() != LocalPlayer()) return;
    CancelCalls(&NetworkTruck::SetNetworkedTrickStats);
    if (on) Call(&NetworkTruck::SetNetworkedTrickStats, 0, 0.5);
}

void NetworkTruck::SetNetworkedTrickStats() {
    const game::TrickMachine* const tricks = CarController->trickController.get();
    if (!tricks) return;
    SetTrickStats({tricks->Total + tricks->Score * tricks->Multiplier, tricks->LongestJump, tricks->HighestJump,
                   tricks->BestMultiplier, tricks->BestComboScore, uint8_t(std::clamp(tricks->Multiplier, 0, 255))});
}

void NetworkTruck::SetTrickStats(const TrickStats& stats) {
    if (!IsMine()) return RPC_SubmitTrickStats(stats);
    changed_TotalScore = stats.total;
    longestJump = stats.longestJump;
    highestJump = stats.highestJump;
    bestMultiplier = stats.bestMultiplier;
    bestComboScore = stats.bestComboScore;
    currentMultiplier = stats.currentMultiplier;
}

void NetworkTruck::TakeTrickStats(Sender sender, TrickStats stats) {
    if (IsMine() && sender.player == DriverPlayerRef.Get()) SetTrickStats(stats);
}

void NetworkTruck::ClearNetworkedMultiplier() {
    if (IsMine()) currentMultiplier = uint8_t(0);
}

void NetworkTruck::OnRespawn() {
    if (CarController->trickController) changed_TotalScore = CarController->trickController->Total;
}

// ---- Another truck

void NetworkTruck::RPC_RequestTruckSwitch() {
    if (!Network()) return;
    if (!IsOwnedByLocalPlayer())
        return Log::Warning(
            fmt::format("[MP][NetworkTruck][RPC_RequestTruckSwitch] Local player {} cannot switch truck owned by {}",
                        LocalPlayer(), OwnerPlayerRef.Get()));
    NetworkPlayer* const player = NetworkPlayer::Local.Get();
    if (!player)
        return Log::Warning(
            fmt::format("[MP][NetworkTruck][RPC_RequestTruckSwitch] Local NetworkPlayer missing for {}", LocalPlayer()));
    SaveDamage();  // the new one is built before this one goes, and may be the same truck
    player->ReplaceTruck(GetTransform().Position(), GetTransform().Rotation());
    if (Network() && player->Truck() != this) RPC_RequestTruckSwitchInternal();
}

void NetworkTruck::GiveWay(Sender requester) {
    if (requester.player == OwnerPlayerRef.Get()) return Network()->Session().Despawn(*Network());
    Log::Warning(
        fmt::format("[MP][NetworkTruck][RPC_RequestTruckSwitchInternal] Ignored switch request from {}; owner is {}",
                    requester.player, OwnerPlayerRef.Get()));
}

}  // namespace MultiplayerFusion
