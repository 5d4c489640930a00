#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "engine/net/base64.h"
#include "engine/net/session/udp.h"

// relay [PORT[,PORT...] [HOST]]
int main(int count, char** words) try {
    const char* const key = std::getenv("GRAVELMAW_TICKET_KEY");
    const engine::Bytes publicKey = engine::FromBase64Url(key ? key : "");
    if (key && *key && publicKey.size() != 32) throw std::runtime_error("GRAVELMAW_TICKET_KEY is not a public key");
    engine::RelaySettings settings{.ticketKey = publicKey, .guests = std::getenv("GRAVELMAW_GUESTS") != nullptr};
    if (const char* const most = std::getenv("GRAVELMAW_PLAYERS_PER_ADDRESS"); most && std::atoi(most) > 0)
        settings.playersPerAddress = std::atoi(most);
    engine::UdpRelay relay(count > 2 ? words[2] : "127.0.0.1",
                           count > 1 ? engine::PortsIn(words[1]) : std::vector{engine::kRelayPort}, std::move(settings));
    std::printf("ready %d\n", relay.Port());
    std::fflush(stdout);
    for (;;) relay.Serve();
} catch (const std::exception& failure) {
    std::fprintf(stderr, "%s\n", failure.what());
    return 1;
}
