#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/net/session/line.h"
#include "engine/net/session/relay_core.h"

// Sessions between machines, by IPv4 or IPv6. Nothing is encrypted.
namespace engine {

inline constexpr int kRelayPort = 7460;

std::vector<int> PortsIn(const std::string&);  // "7460,443"

// To "host", "host:port" or "host:port,port", an IPv6 address in brackets: the later ports are tried when the first do not answer, since some networks
// let only common ports through. It has a thread of its own, since loading a level blocks the main thread for seconds.
std::unique_ptr<Line> OpenUdpLine(const std::string& address);

// A relay for games on other machines. It needs no running engine. Use it on one thread only.
class UdpRelay {
public:
    // Port 0: any that is free. Host "::": all addresses of the machine, by IPv6 too. Throws when it cannot listen there.
    UdpRelay(const std::string& host, const std::vector<int>& ports, RelaySettings = {});
    ~UdpRelay();

    int Port() const;  // the first
    void Serve();      // handles packets for a few milliseconds; call it again and again

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

}  // namespace engine
