#pragma once

#include "engine/net/session/ids.h"

namespace engine {
class NetworkObject;
}

namespace game {

class NetworkTruck;

// Who leads a session, and with it all that runs it, is for the relay to say: whoever falls silent for three seconds is
// replaced (engine/net/session). This is about all other objects. It takes a nullptr, and then says no.
namespace NetworkAuthorityService {
bool HasStateAuthority(const engine::NetworkObject*);
bool IsDrivenBy(const NetworkTruck*, engine::PlayerRef);
bool RequestStateAuthorityIfNeeded(engine::NetworkObject*);  // true: it is here already
}  // namespace NetworkAuthorityService

}  // namespace game
