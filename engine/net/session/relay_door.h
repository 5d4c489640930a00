#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/net/session/relay_core.h"
#include "engine/net/session/relay_room.h"
#include "engine/net/session/ticket.h"

namespace engine::wire {

// What somebody says who comes to the relay.
struct Wish {
    std::string name;  // of a session; empty: any that fits
    bool mayCreate = false;
    int players = 0;
    SessionProperties properties;
    Bytes token, key;
};

struct Newcomer {
    std::string address;
    std::string gameVersion = {};
    Wish wish = {};
    Ticket ticket = {};  // empty without a key to check it
};

// By its code alone, which is short.
bool SearchesByCode(const Wish&);

// Who gets into one session, and who stays out. It decides by what the relay sees and the backend signs: a game may have been
// changed, so what one says about others, or about itself, opens and shuts nothing.
class Door {
public:
    const std::string gameVersion;
    const std::string founder;  // the address
    const bool isNamed;         // by its founder

    Door(const RelaySettings& settings, const Newcomer& founder)
        : gameVersion(founder.gameVersion),
          founder(founder.address),
          isNamed(!founder.wish.name.empty()),
          settings_(settings) {}

    // Whether they may open the session that they name.
    static bool MayFound(const Newcomer&, const RelaySettings&);

    // ---- Coming in. `now`: seconds, by the relay's clock ----
    bool IsListed(const Room&) const;
    bool IsMeant(const Newcomer&, const Room&, double now) const;  // in whatever version of the game
    bool NamesCode(const Newcomer&, const Room&) const;
    bool LeadsByRight(const Newcomer&, const Room&) const;
    bool HasOnlyKeptSeat(const Room&) const;

    // Of those who have been here before, by the key that they had. Without a ticket they are again who they were then, since the
    // backend may be away by now.
    bool Recognises(Newcomer&) const;
    bool IsThrownOut(const Newcomer&, double now) const;
    std::optional<EndReason> Refusal(const Newcomer&, const Room&, double now) const;  // of those who haven't

    void GivePass(const Newcomer&);

    // ---- Staying out ----
    // For so many seconds, whatever keys they hold. Somebody without an account is known by the address alone.
    void ThrowOut(const Newcomer&, double seconds, double now);
    void KeepOut(const std::string& account, double seconds, double now);  // also one who isn't here. 0: may come again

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
    std::map<Bytes, Pass> passes_;  // by the key of whoever has it
    std::vector<ThrownOut> thrownOut_;
};

}  // namespace engine::wire
