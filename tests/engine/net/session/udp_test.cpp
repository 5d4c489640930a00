#include "engine/net/session/udp.h"

#include <arpa/inet.h>
#include <enet/enet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>
#include <string>
#include <thread>
#include <vector>

#include "engine/net/session/address_proof.h"
#include "engine/net/session/link.h"
#include "engine/net/session/packet.h"

namespace engine {
namespace {

struct Request {
    ENetProtocolHeader head;
    ENetProtocolConnect connect;
} ENET_PACKED;

Request RequestOf(uint32_t id) {
    Request request{};
    request.head.peerID = htons(int(ENET_PROTOCOL_MAXIMUM_PEER_ID) | ENET_PROTOCOL_HEADER_FLAG_SENT_TIME);
    request.connect.header = {int(ENET_PROTOCOL_COMMAND_CONNECT) | ENET_PROTOCOL_COMMAND_FLAG_ACKNOWLEDGE, 0xFF, htons(1)};
    request.connect.mtu = htonl(1392), request.connect.windowSize = htonl(32768), request.connect.channelCount = htonl(2);
    request.connect.packetThrottleInterval = htonl(5000), request.connect.packetThrottleAcceleration = htonl(2);
    request.connect.connectID = id;
    request.connect.incomingSessionID = request.connect.outgoingSessionID = 0xFF;
    return request;
}

sockaddr_in AddressOf(int relay) {
    sockaddr_in to{};
    to.sin_family = AF_INET, to.sin_addr.s_addr = htonl(INADDR_LOOPBACK), to.sin_port = htons(uint16_t(relay));
    return to;
}

// Sends a connection request with an address that can't receive the answer.
void Knock(int relay, uint32_t from) {
    const Request request = RequestOf(from);
    const int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in own{};
    const sockaddr_in to = AddressOf(relay);
    own.sin_family = AF_INET, own.sin_addr.s_addr = htonl(from);
    if (bind(socket, reinterpret_cast<sockaddr*>(&own), sizeof own) == 0)
        sendto(socket, &request, sizeof request, 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    close(socket);
}

// Uses the network library's protocol, but sends what no game would send.
class Stranger {
public:
    explicit Stranger(int relay) {
        const sockaddr_in to = AddressOf(relay);
        const timeval patience{3, 0};
        setsockopt(socket_, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        connect(socket_, reinterpret_cast<const sockaddr*>(&to), sizeof to);
        Say(AddressProof::Question());
        Request request = RequestOf(7);
        request.connect.data = htonl(AddressProof::ReadAnswer(Hear()).value_or(0));
        Say({reinterpret_cast<const char*>(&request), sizeof request});

        const std::string welcome = Hear();
        ENetProtocolHeader head;
        ENetProtocolVerifyConnect verify;
        if (welcome.size() < sizeof head + sizeof verify) return;
        std::memcpy(&head, welcome.data(), sizeof head);
        std::memcpy(&verify, welcome.data() + sizeof head, sizeof verify);
        number_ = uint16_t(ntohs(verify.outgoingPeerID) | verify.outgoingSessionID << ENET_PROTOCOL_HEADER_SESSION_SHIFT);
        const uint16_t seen = verify.header.reliableSequenceNumber;
        Send(std::array{ENetProtocolAcknowledge{{ENET_PROTOCOL_COMMAND_ACKNOWLEDGE, 0xFF, seen}, seen, head.sentTime}});
        isIn = true;
    }
    ~Stranger() { close(socket_); }
    Stranger(const Stranger&) = delete;

    void Send(const auto& messages) {
        const uint16_t head = htons(number_);
        std::string packet(reinterpret_cast<const char*>(&head), sizeof head);
        packet.append(reinterpret_cast<const char*>(messages.data()), messages.size() * sizeof messages[0]);
        Say(packet);
    }

    bool isIn = false;

private:
    void Say(std::string_view packet) { send(socket_, packet.data(), packet.size(), 0); }
    std::string Hear() {
        std::string packet(ENET_PROTOCOL_MAXIMUM_MTU, ' ');
        packet.resize(std::size_t(std::max<ssize_t>(recv(socket_, packet.data(), packet.size(), 0), 0)));
        return packet;
    }

    const int socket_ = ::socket(AF_INET, SOCK_DGRAM, 0);
    uint16_t number_ = 0;
};

// Whether a new player can still get the list of sessions.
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

TEST(UdpRelayTest, WhoCallsOnADeadLineGetsThroughOnceItIsBack) {
    UdpRelay relay("127.0.0.1", {0});
    const std::jthread serving([&](const std::stop_token& stop) {
        std::this_thread::sleep_for(std::chrono::seconds(2));
        while (!stop.stop_requested()) relay.Serve();
    });
    EXPECT_TRUE(Answers("127.0.0.1:" + std::to_string(relay.Port()), std::chrono::seconds(5)));
}

// Games drop what comes from another address than they have asked. By itself, a machine answers from the one that it prefers:
// this one from 127.0.0.1.
TEST(UdpRelayTest, AnswersComeFromTheAddressThatWasAsked) {
    UdpRelay relay("::", {0});
    const std::jthread serving([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) relay.Serve();
    });
    for (const char* host : {"127.0.0.2:", "127.0.0.1:", "127.0.0.2:"})
        EXPECT_TRUE(Answers(host + std::to_string(relay.Port()), std::chrono::seconds(3)));
    EXPECT_THROW(UdpRelay("::", {relay.Port()}), Error);
}

// For each repeated message, the library searched all messages that waited for a missing one. With 200 KB a second, an
// attacker could block everybody else.
TEST(UdpRelayTest, MessagesThatComeTooEarlyHoldUpNobody) {
    UdpRelay relay("127.0.0.1", {0});
    const std::jthread serving([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) relay.Serve();
    });
    Stranger stranger(relay.Port());
    ASSERT_TRUE(stranger.isIn);
    std::vector<ENetProtocolSendReliable> early;
    const auto flush = [&] {
        stranger.Send(std::exchange(early, {}));
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    };
    const auto add = [&](int number) {
        early.push_back({{ENET_PROTOCOL_COMMAND_SEND_RELIABLE, 0, htons(uint16_t(number))}, 0});
        if (early.size() == 600) flush();
    };
    for (int number = 2; number < 28'000; number++) add(number);
    const std::jthread repeating([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) add(2);
    });
    EXPECT_TRUE(Answers("127.0.0.1:" + std::to_string(relay.Port()), std::chrono::seconds(3)));
}

}  // namespace
}  // namespace engine
