#pragma once

#include <enet/enet.h>

#include <functional>

#include "engine/net/session/ipv6.h"

namespace engine {

// With cable and Wi-Fi in one network, a machine has two addresses there, and the library below sessions answers from the one
// that the machine prefers, whichever was asked. Games drop such answers, and so do firewalls and routers on the way. So a
// relay has a host for each address, from the moment that somebody asks there. This hears who does.
class Doorbell {
public:
    explicit Doorbell(int port);  // 0: any that is free. Throws if it is taken

    int Port() const { return port_; }

    // Lets a socket that isn't bound yet listen at the same port, for one address.
    static void Share(ENetSocket);

    // Calls `take` for each packet that waits, with the address where it came in, and the port.
    void ForEach(const std::function<void(const ENetAddress& asked)>& take) const;

private:
    Socket socket_;
    int port_ = 0;
};

}  // namespace engine
