#include "engine/net/session/ipv6.h"

#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <string_view>

#include "engine/net/session/address_proof.h"

namespace engine {
namespace {

constexpr std::size_t kMostGuests = 512, kNetwork = 56 / 8, kLongestDatagram = 65'536;
constexpr std::chrono::seconds kSilent{30};  // the sessions themselves give up sooner

using Room = std::array<char, kLongestDatagram>;

// An address within this machine, such as 127.0.0.1.
sockaddr_in Inside(uint32_t host, int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = htonl(host);
    return address;
}

template <class A> const sockaddr* Plain(const A& address) { return reinterpret_cast<const sockaddr*>(&address); }

Socket Open(int family) { return Socket(socket(family, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)); }

// Calls `take` for each packet that waits in the socket.
void ForEach(const Socket& socket, sockaddr* from, socklen_t size, const std::function<void(std::span<char>)>& take) {
    static thread_local Room room;
    for (socklen_t length = size;; length = size) {
        const ssize_t count = recvfrom(socket.Handle(), room.data(), room.size(), 0, from, from ? &length : nullptr);
        if (count < 0) return;
        take(std::span(room).first(std::size_t(count)));
    }
}

}  // namespace

Socket::~Socket() {
    if (handle_ >= 0) close(handle_);
}

// ---- Out

std::unique_ptr<Ipv6Exit> Ipv6Exit::To(const std::string& host, int port) {
    const addrinfo wanted{.ai_flags = 0,
                          .ai_family = AF_INET6,
                          .ai_socktype = SOCK_DGRAM,
                          .ai_protocol = 0,
                          .ai_addrlen = 0,
                          .ai_addr = nullptr,
                          .ai_canonname = nullptr,
                          .ai_next = nullptr};
    addrinfo* found = nullptr;
    if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found) != 0) return nullptr;
    const std::unique_ptr<addrinfo, void (*)(addrinfo*)> all(found, freeaddrinfo);

    auto exit = std::make_unique<Ipv6Exit>();
    exit->inside_ = Open(AF_INET);
    exit->outside_ = Open(AF_INET6);
    sockaddr_in own = Inside(INADDR_LOOPBACK, 0);
    socklen_t size = sizeof own;
    if (!exit->inside_ || !exit->outside_ || connect(exit->outside_.Handle(), all->ai_addr, all->ai_addrlen) != 0 ||
        bind(exit->inside_.Handle(), Plain(own), sizeof own) != 0 ||
        getsockname(exit->inside_.Handle(), reinterpret_cast<sockaddr*>(&own), &size) != 0)
        return nullptr;
    exit->port_ = ntohs(own.sin_port);
    return exit;
}

void Ipv6Exit::Carry() {
    sockaddr_in caller{};
    ForEach(inside_, reinterpret_cast<sockaddr*>(&caller), sizeof caller, [&](std::span<char> packet) {
        caller_ = ntohs(caller.sin_port);
        send(outside_.Handle(), packet.data(), packet.size(), 0);
    });
    ForEach(outside_, nullptr, 0, [&](std::span<char> packet) {
        const sockaddr_in to = Inside(INADDR_LOOPBACK, caller_);
        sendto(inside_.Handle(), packet.data(), packet.size(), 0, Plain(to), sizeof to);
    });
}

// ---- In

std::unique_ptr<Ipv6Entrance> Ipv6Entrance::At(int port, std::size_t mostFromNetwork) {
    auto entrance = std::make_unique<Ipv6Entrance>();
    entrance->mostFromNetwork_ = mostFromNetwork;
    entrance->outside_ = Open(AF_INET6);
    entrance->port_ = port;
    const int only = 1;  // IPv4 at this port belongs to the program itself
    sockaddr_in6 own{};
    own.sin6_family = AF_INET6;
    own.sin6_port = htons(uint16_t(port));
    own.sin6_addr = in6addr_any;
    const int socket = entrance->outside_.Handle();
    const bool isOpen = entrance->outside_ && setsockopt(socket, IPPROTO_IPV6, IPV6_V6ONLY, &only, sizeof only) == 0 &&
                        bind(socket, Plain(own), sizeof own) == 0;
    return isOpen ? std::move(entrance) : nullptr;
}

Ipv6Entrance::Guest* Ipv6Entrance::Find(const Address& from) {
    const auto known = guests_.find(from);
    if (known == guests_.end()) return nullptr;
    known->second.heard = std::chrono::steady_clock::now();
    return &known->second;
}

Ipv6Entrance::Guest* Ipv6Entrance::Welcome(const Address& from) {
    const auto now = std::chrono::steady_clock::now();
    std::erase_if(guests_, [&](const auto& entry) { return now - entry.second.heard > kSilent; });
    if (guests_.size() >= kMostGuests) return nullptr;

    sockaddr_in6 address;
    std::memcpy(&address, from.data(), sizeof address);
    const std::string_view network(reinterpret_cast<const char*>(&address.sin6_addr), kNetwork);
    // Avoids 127.0.0.1 and the last address
    const auto own = uint32_t(std::hash<std::string_view>()(network)) % 0xFF'FFFD + 2;
    const auto isNeighbour = [own](const auto& entry) { return entry.second.host == own; };
    if (std::size_t(std::ranges::count_if(guests_, isNeighbour)) >= mostFromNetwork_) return nullptr;
    Socket inside = Open(AF_INET);
    const sockaddr_in here = Inside(127u << 24 | own, 0), program = Inside(INADDR_LOOPBACK, port_);
    sockaddr_in bound{};
    socklen_t size = sizeof bound;
    if (!inside || bind(inside.Handle(), Plain(here), sizeof here) != 0 ||
        connect(inside.Handle(), Plain(program), sizeof program) != 0 ||
        getsockname(inside.Handle(), reinterpret_cast<sockaddr*>(&bound), &size) != 0)
        return nullptr;
    return &guests_.emplace(from, Guest{own, ntohs(bound.sin_port), std::move(inside), now}).first->second;
}

// The program inside asks for a proof, too, but of the address that it sees.
void Ipv6Entrance::Take(const Address& from, std::span<char> packet) {
    const std::string_view address(reinterpret_cast<const char*>(from.data()), from.size());
    if (std::string_view(packet.data(), packet.size()) == AddressProof::Question()) {
        const std::vector<char> answer = AddressProof::Answer(address);
        sendto(outside_.Handle(), answer.data(), answer.size(), 0, Plain(from), sizeof from);
        return;
    }
    char* const number = AddressProof::NumberIn(packet.data(), packet.size());
    if (number && !AddressProof::IsRight(AddressProof::ReadNumber(number), address)) return;
    const Guest* guest = Find(from);
    if (!guest && number) guest = Welcome(from);
    if (!guest) return;
    if (number)
        AddressProof::WriteNumber(
            number, AddressProof::NumberFor(AddressProof::TextOf(htonl(127u << 24 | guest->host), guest->port)));
    send(guest->inside.Handle(), packet.data(), packet.size(), 0);
}

void Ipv6Entrance::Carry() {
    Address from{};
    static_assert(sizeof(sockaddr_in6) == sizeof from);
    ForEach(outside_, reinterpret_cast<sockaddr*>(from.data()), sizeof from,
            [&](std::span<char> packet) { Take(from, packet); });
    for (const auto& [to, guest] : guests_)
        ForEach(guest.inside, nullptr, 0, [&](std::span<char> packet) {
            sendto(outside_.Handle(), packet.data(), packet.size(), 0, Plain(to), sizeof to);
        });
}

}  // namespace engine
