#pragma once

#include <optional>
#include <set>
#include <string>

#include "game/online/backend/server_address.h"

// The servers of friends that the player has connected to from this machine. Kept in the preferences.
namespace game {

struct KnownServer {
    std::string url;       // "https://192.168.0.12:7461/parse"
    std::string id, key;   // see Parse::Server
    std::string own = {};  // its own key, see Web::Trust. Empty: it has a usual certificate, which proves its name

    static KnownServer At(const ServerAddress&, std::string id, std::string key, std::string own);
    ServerAddress Address() const;
    std::string Name() const;  // what Ownership::ServerHere says there
    // It was stored by a version of the game that knew only addresses. Any server may have its address by now.
    bool IsByAddress() const { return url.starts_with("http://"); }

    bool operator==(const KnownServer&) const = default;
};

namespace KnownServers {

void Use(const KnownServer&);          // from now on, and after the next start
void NoteAddress(const KnownServer&);  // players know it there from now on
std::optional<KnownServer> InUse();
std::optional<KnownServer> At(const ServerAddress&);         // which players know there
std::optional<KnownServer> Named(const std::string& name);   // where players know it
std::set<std::string> AddressesOf(const std::string& name);  // all where they have ever known it

}  // namespace KnownServers
}  // namespace game
