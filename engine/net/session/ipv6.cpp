#include "engine/net/session/ipv6.h"

#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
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

// Calls `take` for each packet that waits in the socket. `empty` has room for what the system tells about one.
void ForEach(const Socket& socket, const msghdr& empty, const std::function<void(std::span<char>)>& take) {
    static thread_local Room room;
    iovec bytes{room.data(), room.size()};
    for (msghdr message = empty;; message = empty) {
        message.msg_iov = &bytes, message.msg_iovlen = 1;
        const ssize_t count = recvmsg(socket.Handle(), &message, 0);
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
    ForEach(inside_, {&caller, sizeof caller, nullptr, 0, nullptr, 0, 0}, [&](std::span<char> packet) {
        caller_ = ntohs(caller.sin_port);
        send(outside_.Handle(), packet.data(), packet.size(), 0);
    });
    ForEach(outside_, {}, [&](std::span<char> packet) {
        const sockaddr_in to = Inside(INADDR_LOOPBACK, caller_);
        sendto(inside_.Handle(), packet.data(), packet.size(), 0, Plain(to), sizeof to);
    });
}

// ---- In

// A guest, and which address of this machine they ask: answers must leave from there, see doorbell.h. The system writes the
// first two fields when a packet comes, and reads them when one leaves.
struct Ipv6Entrance::Ends {
    alignas(cmsghdr) std::array<char, CMSG_LEN(0)> head{};
    in6_pktinfo asked{};
    sockaddr_in6 guest{};

    msghdr Message() { return {&guest, sizeof guest, nullptr, 0, this, CMSG_LEN(sizeof asked), 0}; }
};

std::unique_ptr<Ipv6Entrance> Ipv6Entrance::At(int port, std::size_t mostFromNetwork) {
    auto entrance = std::make_unique<Ipv6Entrance>();
    entrance->mostFromNetwork_ = mostFromNetwork;
    entrance->outside_ = Open(AF_INET6);
    entrance->port_ = port;
    const int on = 1;
    sockaddr_in6 own{};
    own.sin6_family = AF_INET6;
    own.sin6_port = htons(uint16_t(port));
    own.sin6_addr = in6addr_any;
    const int socket = entrance->outside_.Handle();
    const bool isOpen = entrance->outside_ && setsockopt(socket, IPPROTO_IPV6, IPV6_RECVPKTINFO, &on, sizeof on) == 0 &&
                        // IPv4 at this port belongs to the program itself
                        setsockopt(socket, IPPROTO_IPV6, IPV6_V6ONLY, &on, sizeof on) == 0 &&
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

    const in6_addr address = std::bit_cast<Ends>(from).guest.sin6_addr;
    const std::string_view network(reinterpret_cast<const char*>(&address), kNetwork);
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
        std::vector<char> answer = AddressProof::Answer(address);
        Answer(from, answer);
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

void Ipv6Entrance::Answer(const Address& to, std::span<char> packet) const {
    Ends ends = std::bit_cast<Ends>(to);
    iovec bytes{packet.data(), packet.size()};
    msghdr message = ends.Message();
    message.msg_iov = &bytes, message.msg_iovlen = 1;
    sendmsg(outside_.Handle(), &message, 0);
}

void Ipv6Entrance::Carry() {
    Ends from;
    ForEach(outside_, from.Message(), [&](std::span<char> packet) {
        from.asked.ipi6_ifindex = 0;  // the machine chooses the way back
        Take(std::bit_cast<Address>(from), packet);
    });
    for (const auto& [to, guest] : guests_) ForEach(guest.inside, {}, [&](std::span<char> packet) { Answer(to, packet); });
}

}  // namespace engine
