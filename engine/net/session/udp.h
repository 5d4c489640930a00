#pragma once

#include <memory>
#include <string>

#include "engine/net/session/line.h"

// Sessions between machines. IPv4 only, and nothing is encrypted.
namespace engine {

inline constexpr int kRelayPort = 7460;

// To "host" or "host:port". It has a thread of its own, since loading a level blocks the main thread for seconds.
std::unique_ptr<Line> OpenUdpLine(const std::string& address);

// A relay that others reach. It needs no running engine, and belongs to one thread.
class UdpRelay {
public:
    // Port 0: any that is free. With a key it asks for tickets, see RelayCore. Throws when it cannot listen there.
    UdpRelay(const std::string& host, int port, Bytes ticketKey = {});
    ~UdpRelay();

    int Port() const;
    void Serve();  // for a few milliseconds; call it on and on

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

}  // namespace engine
