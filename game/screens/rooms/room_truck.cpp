#include "game/screens/rooms/room_truck.h"

#include "game/data/store/trucks.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/screens/collection/truck_collection.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static NetworkTruck* OwnTruck() {
    const NetworkPlayer* const own = NetworkPlayer::local.Get();
    NetworkTruck* const truck = own && own->Network() ? own->Truck() : nullptr;
    return truck && truck->IsTruckBuilt() ? truck : nullptr;
}

// False if the match has begun while a dialog was open.
static bool IsWaiting() {
    const MultiplayerRoomManager* const room = MultiplayerRoomManager::current.Get();
    return room && room->CountdownState() == MultiplayerRoomManager::CountdownPhase::NotStarted;
}

void RoomTruck::Change() {
    TruckCollection::Create({.filter = [](const TruckAsset& truck) { return Database::IsTruckUnlocked(truck.oid); },
                             .onTruckSelected =
                                 [](const TruckAsset& truck) {
                                     NetworkTruck* const old = OwnTruck();
                                     if (!old || !IsWaiting()) return;
                                     NetworkPlayer::local->SetTruckAsset(truck);
                                     old->RPC_RequestTruckSwitch();
                                 },
                             .title = "Pick a Truck"});
}

// Repairs are free, as they are in the garage.
void RoomTruck::AskRepair() {
    DialogUtil::ShowConfirmationDialog({"Repair your truck?", "Repair your truck?"},
                                       [] {
                                           NetworkTruck* const truck = OwnTruck();
                                           if (!truck || !IsWaiting()) return;
                                           truck->rpcRepairTruck();
                                           truck->canRepair = false;
                                           SoundManager::Play("UPGRADE");
                                           MultiplayerRoomManager::onSystemMessage.Raise(Language::GetTranslation(
                                               {"Truck repaired successfully!", "Truck repaired successfully!"}));
                                       },
                                       {"mp_confirm_yes", "YES"}, {"mp_confirm_no", "NO"});
}

bool RoomTruck::IsDamaged() {
    static Ref<NetworkTruck> known;
    NetworkTruck* const truck = OwnTruck();
    if (truck && known != truck) (known = truck)->SetUpRepair();
    return truck && truck->canRepair;
}

}  // namespace game
