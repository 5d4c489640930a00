#include "game/multiplayer/session/authority.h"

#include "engine/net/session/network_object.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game::NetworkAuthorityService {

bool HasStateAuthority(const NetworkObject* object) { return object && object->IsMine(); }
bool IsDrivenBy(const NetworkTruck* truck, PlayerRef player) {
    return truck && truck->IsNetworkStateReady() && truck->driverPlayerRef.Get() == player;
}

bool RequestStateAuthorityIfNeeded(NetworkObject* object) {
    if (HasStateAuthority(object)) return true;
    if (object && object->Id()) object->RequestAuthority();
    return false;
}

}  // namespace game::NetworkAuthorityService
