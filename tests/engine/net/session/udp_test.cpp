#include "engine/net/session/udp.h"

#include <arpa/inet.h>
#include <enet/enet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "engine/net/session/link.h"
#include "engine/net/session/packet.h"

namespace engine {
namespace {

// A request to connect, as from one who can't hear the answer.
void Knock(int relay, uint32_t from) {
    struct {
        ENetProtocolHeader head;
        ENetProtocolConnect connect;
    } ENET_PACKED request{};
    request.head.peerID = htons(int(ENET_PROTOCOL_MAXIMUM_PEER_ID) | ENET_PROTOCOL_HEADER_FLAG_SENT_TIME);
    request.connect.header = {int(ENET_PROTOCOL_COMMAND_CONNECT) | ENET_PROTOCOL_COMMAND_FLAG_ACKNOWLEDGE, 0xFF, htons(1)};
    request.connect.mtu = htonl(1392), request.connect.windowSize = htonl(32768), request.connect.channelCount = htonl(2);
    request.connect.packetThrottleInterval = htonl(5000), request.connect.packetThrottleAcceleration = htonl(2);
    request.connect.connectID = from;

    const int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in own{}, to{};
    own.sin_family = to.sin_family = AF_INET;
    own.sin_addr.s_addr = htonl(from);
    to.sin_addr.s_addr = htonl(INADDR_LOOPBACK), to.sin_port = htons(uint16_t(relay));
    if (bind(socket, reinterpret_cast<sockaddr*>(&own), sizeof own) == 0)
        sendto(socket, &request, sizeof request, 0, reinterpret_cast<sockaddr*>(&to), sizeof to);
    close(socket);
}

// Whether somebody new hears which sessions there are.
bool Answers(const std::string& address, std::chrono::seconds patience) {
    const auto line = OpenUdpLine(address);
    wire::Link link([&](bool reliable, Span packet) { line->Send(wire::kStateChannel, reliable, packet); });
    link.Say(wire::Topic::Watch, wire::Writer().Number(wire::kProtocol).Text("1"));
    link.Begin(1, 1), link.Send();
    for (const auto latest = std::chrono::steady_clock::now() + patience; std::chrono::steady_clock::now() < latest;) {
        if (line->Take()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return false;
}

TEST(UdpRelayTest, WhoFakesTheirAddressTakesNobodysPlace) {
    for (const char* host : {"127.0.0.1", "::"}) {
        UdpRelay relay(host, {0});
        const std::jthread serving([&](const std::stop_token& stop) {
            while (!stop.stop_requested()) relay.Serve();
        });
        for (uint32_t i = 0; i < 1500; i++) Knock(relay.Port(), (127u << 24 | 1 << 16) + i / 20 + 1);
        EXPECT_TRUE(Answers("127.0.0.1:" + std::to_string(relay.Port()), std::chrono::seconds(3)));
        if (host[0] == ':') EXPECT_TRUE(Answers("[::1]:" + std::to_string(relay.Port()), std::chrono::seconds(3)));
    }
}

}  // namespace
}  // namespace engine
