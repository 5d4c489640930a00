#pragma once

#include "engine/net/session/ids.h"

namespace engine {
class NetworkObject;
}

namespace game {

class NetworkTruck;

// Authority over networked objects. The relay decides who leads a session, and replaces a leader who is silent for three
// seconds (engine/net/session); this is about all other objects. With nullptr, these return false.
namespace NetworkAuthorityService {
bool HasStateAuthority(const engine::NetworkObject*);
bool IsDrivenBy(const NetworkTruck*, engine::PlayerRef);
bool RequestStateAuthorityIfNeeded(engine::NetworkObject*);  // true: this peer has the authority already
}  // namespace NetworkAuthorityService

}  // namespace game
