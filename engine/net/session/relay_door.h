#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/net/session/relay_core.h"
#include "engine/net/session/relay_room.h"
#include "engine/net/session/ticket.h"

namespace engine::wire {

// What a game asks for when it connects to the relay.
struct Wish {
    std::string name;  // name of the wanted session; empty: any that fits
    bool mayCreate = false;
    int players = 0;
    SessionProperties properties;
    Bytes token, key;
};

struct Newcomer {
    std::string address;
    std::string gameVersion = {};
    Wish wish = {};
    Ticket ticket = {};  // empty if the relay has no key to check tickets with
};

// Whether the player knows nothing of the session but its code, which is short.
bool SearchesByCode(const Wish&);
// Whether the player takes any session that fits.
bool SearchesAny(const Wish&);

// Who gets into one session, and who stays out. It decides by what the relay sees and the backend signs: a game may have been
// changed, so what one says about others, or about itself, opens and shuts nothing.
class Door {
public:
    const std::string gameVersion;
    const std::string founder;  // the founder's address
    const bool isNamed;         // whether its founder has named it

    Door(const RelaySettings& settings, const Newcomer& founder)
        : gameVersion(founder.gameVersion),
          founder(founder.address),
          isNamed(!founder.wish.name.empty()),
          settings_(settings) {}

    // Whether this player may open the session that they ask for.
    static bool MayFound(const Newcomer&, const RelaySettings&);

    // ---- Coming in. `now`: seconds, by the relay's clock ----
    bool IsListed(const Room&) const;
    // Whether the newcomer is looking for this room, whatever version of the game they have
    bool IsMeant(const Newcomer&, const Room&, double now) const;
    bool NamesCode(const Newcomer&, const Room&) const;
    bool LeadsByRight(const Newcomer&, const Room&) const;
    bool HasOnlyKeptSeat(const Room&) const;

    // Whether the newcomer has been here before: their key tells. Whoever comes with a SessionKey has proved that it is theirs.
    // Without a ticket they are again who they were then, since the backend may be away by now.
    bool Recognises(Newcomer&) const;
    bool IsThrownOut(const Newcomer&, double now) const;
    // Why this newcomer can't come in; nothing: they can. Only for newcomers whom the door doesn't recognise.
    std::optional<EndReason> Refusal(const Newcomer&, const Room&, double now) const;

    void GivePass(const Newcomer&);

    // ---- Staying out ----
    // The player stays out for so many seconds, whatever keys they hold. Without an account, the relay knows them only by
    // their address.
    void ThrowOut(const Newcomer&, double seconds, double now);
    // Also works for players who aren't here. With 0 seconds, they may come back at once.
    void KeepOut(const std::string& account, double seconds, double now);

private:
    struct ThrownOut {
        std::string account, address;
        double until;

        bool MayBe(const Newcomer&) const;
    };
    struct Pass {
        Ticket ticket;
        std::string address;
    };

    bool AsksBackend() const { return isNamed && !settings_.ticketKey.empty(); }
    bool IsInvited(const Newcomer&) const;
    bool MayTakeOver(const Newcomer&, const Room&) const;
    double Lasting(double seconds) const;
    void Note(ThrownOut, double now);

    const RelaySettings& settings_;
    std::map<Bytes, Pass> passes_;  // by the key that proves who a player is
    std::vector<ThrownOut> thrownOut_;
};

}  // namespace engine::wire
