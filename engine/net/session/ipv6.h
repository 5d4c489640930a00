#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <utility>

// The library below sessions speaks IPv4 only. These two carry its packets through IPv6, one at each end; both sides then see
// an address of their own machine. They have no thread: call Carry on and on.
namespace engine {

// A socket that closes itself.
class Socket {
public:
    explicit Socket(int handle = -1) : handle_(handle) {}
    Socket(Socket&& other) noexcept : handle_(std::exchange(other.handle_, -1)) {}
    Socket& operator=(Socket&& other) noexcept { return std::swap(handle_, other.handle_), *this; }
    ~Socket();

    explicit operator bool() const { return handle_ >= 0; }
    int Handle() const { return handle_; }

private:
    int handle_;
};

// Carries packets from this machine to a host that has only an IPv6 address.
class Ipv6Exit {
public:
    static std::unique_ptr<Ipv6Exit> To(const std::string& host, int port);  // nullptr: there is no such host

    int Port() const { return port_; }  // the port on 127.0.0.1 to send to instead of the IPv6 address
    void Carry();

private:
    Socket inside_, outside_;
    int port_ = 0, caller_ = 0;  // `caller`: the port on this machine of the program that talks through it
};

// For a program that listens at 127.0.0.1: lets others in at the same port of all IPv6 addresses. Whoever comes has an
// address within 127.0.0.0/8 there, one for each network of 56 bits, since a household may get as many addresses. So limits for
// an address hold. Only who has proved theirs takes a place.
class Ipv6Entrance {
public:
    // nullptr: this machine has no IPv6, or the port is taken.
    static std::unique_ptr<Ipv6Entrance> At(int port, std::size_t mostFromNetwork);

    void Carry();

private:
    struct Ends;
    using Address = std::array<unsigned char, 64>;  // a guest's, and which of ours they ask: an Ends
    struct Guest {
        uint32_t host;  // the address on this machine that stands for the guest's network
        uint16_t port;
        Socket inside;
        std::chrono::steady_clock::time_point heard;
    };
    void Take(const Address& from, std::span<char> packet);
    Guest* Find(const Address&);
    Guest* Welcome(const Address&);
    void Answer(const Address& to, std::span<char> packet) const;

    Socket outside_;
    int port_ = 0;
    std::size_t mostFromNetwork_ = 0;
    std::map<Address, Guest> guests_;
};

}  // namespace engine
