#include "engine/net/wire.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>

namespace engine {

constexpr double kWriteLimit = 30;  // seconds without any progress

Wire::Time Wire::In(double seconds) {
    return std::chrono::steady_clock::now() + std::chrono::milliseconds(int64_t(seconds * 1000));
}

Wire::~Wire() { close(socket_); }

bool Wire::WaitFor(short event, Time latest) const {
    for (;;) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(latest - std::chrono::steady_clock::now());
        pollfd waiting{socket_, event, 0};
        const int ready = left.count() > 0 ? poll(&waiting, 1, int(left.count())) : 0;
        if (ready >= 0 || errno != EINTR) return ready > 0;
    }
}

std::size_t Wire::Read(std::span<std::byte> into, Time latest) {
    if (!WaitFor(POLLIN, latest)) return 0;
    const ssize_t came = recv(socket_, into.data(), into.size(), 0);
    return came > 0 ? std::size_t(came) : 0;
}

bool Wire::Write(Span bytes) {
    while (!bytes.empty()) {
        if (!WaitFor(POLLOUT, In(kWriteLimit))) return false;
        const ssize_t sent = send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
        if (sent < 0 && errno != EAGAIN && errno != EINTR) return false;
        if (sent > 0) bytes = bytes.subspan(std::size_t(sent));
    }
    return true;
}

// To close while something unread has arrived would make the system throw away what we wrote last.
void Wire::Finish() {
    shutdown(socket_, SHUT_WR);
    std::byte dropped[8192];
    const Time latest = In(2);
    while (Read(dropped, latest) > 0) {
    }
}

}  // namespace engine
