#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/core/flags.h"
#include "engine/net/session/ids.h"
#include "game/levels/gamemodes/freeroam_event_type.h"

// The state of a free-roam event, as it is sent between peers.
namespace game {

enum class FreeroamEventPhase { Idle, Announce, Joining, Countdown, Active, Results, Cooldown };

enum class FreeroamFormation { Circle, Line, Grid };

enum class FreeroamParticipantFlags : uint8_t {
    None = 0,
    Joined = 1,
    Eliminated = 2,
    IsIt = 4,
    Finished = 8,
    Bot = 16,
    Away = 32  // has lost the connection, and may come back to their place
};
constexpr void AreFlags(FreeroamParticipantFlags) {}
using engine::operator|, engine::operator&, engine::operator~;

// One of the 16 places in an event. The fields that are "an event's own" have a different meaning in each event.
struct EventParticipant {
    using Flag = FreeroamParticipantFlags;

    engine::PlayerRef player = {};  // nobody: a bot
    engine::NetworkId entity = {};  // only set for a bot
    int score = 0;                  // what players see, and what is kept as a record
    int standing = 0;               // decides the rank: the highest wins
    int aux = 0;                    // an event's own, like letterMask, aux2, aux3, role and markTick
    Flag flags = Flag::None;
    uint8_t letterMask = 0;
    uint8_t wins = 0;  // rounds won
    int aux2 = 0, aux3 = 0;
    uint8_t team = 0;  // an event's own too, but stays from round to round
    uint8_t role = 0;
    int markTick = 0;
    uint64_t stableId = 0;  // identifies a player's account, so that they get their place back
    int awayTick = 0;

    bool IsEmpty() const { return !player && !entity; }
    bool IsBot() const { return Has(Flag::Bot); }
    bool IsAway() const { return Has(Flag::Away); }
    bool Has(Flag any) const { return (flags & any) != Flag::None; }
    void SetFlag(Flag which, bool on = true) { flags = on ? flags | which : flags & ~which; }
    bool SameAs(const EventParticipant& other) const { return player == other.player && entity == other.entity; }
    bool operator==(const EventParticipant&) const = default;

    static uint64_t StableIdFor(std::string_view account);  // 0: the player has no account
};

// How long an event lasts.
struct EventFormat {
    enum class Mode { Once, Timed, Rounds, Endless };
    Mode mode;
    int value;  // minutes, or rounds
    std::string_view key, english;

    static const EventFormat& At(int index);  // the first or the last for one that is out of range
    static constexpr int kCount = 7;
};

}  // namespace game
