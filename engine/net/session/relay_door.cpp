#include "engine/net/session/relay_door.h"

#include <algorithm>

namespace engine::wire {
namespace {

constexpr double kTicketSeconds = 600;  // how long the backend's tickets open a door
constexpr int kMostOfAccount = 2;       // seats in a room: somebody may play from two machines
// How many keys, with which players can come back, are kept for each player who may share an address.
constexpr int kKeysOfPlayer = 8;
constexpr std::size_t kMostThrownOut = 1000;

std::string TextOf(const SessionProperties& properties, std::string_view key) {
    const auto found = properties.find(key);
    return found == properties.end() ? "" : found->second.Text();
}

bool IsPrivate(const SessionInfo& info) { return TextOf(info.properties, kVisibility) == kPrivate; }

bool Matches(const SessionInfo& info, const SessionProperties& wanted) {
    return std::ranges::all_of(wanted, [&](const auto& property) {
        const auto found = info.properties.find(property.first);
        return found != info.properties.end() && found->second == property.second;
    });
}

const std::string& AccountOf(const Newcomer& who) { return who.ticket.identity.account; }

}  // namespace

bool SearchesByCode(const Wish& wish) { return !wish.mayCreate && !TextOf(wish.properties, kJoinCode).empty(); }
bool SearchesAny(const Wish& wish) { return wish.name.empty() && !SearchesByCode(wish); }

// If the backend identifies the players, only it can name sessions. It also sets the game's version and the number of
// players. Otherwise, a visitor could open somebody's world in a way that keeps its owner out.
bool Door::MayFound(const Newcomer& who, const RelaySettings& settings) {
    const Ticket& ticket = who.ticket;
    return who.wish.name.empty() || settings.ticketKey.empty() ||
           (ticket.session == who.wish.name && ticket.version == who.gameVersion && ticket.players > 0);
}

// ---- Coming in

// Lists leave out a session that its founder has named: the players who should find it know the name.
bool Door::IsListed(const Room& room) const { return !isNamed && !IsPrivate(room.info); }

bool Door::IsMeant(const Newcomer& who, const Room& room, double now) const {
    if (!who.wish.name.empty()) return room.info.name == who.wish.name;
    if (SearchesByCode(who.wish)) return !isNamed && NamesCode(who, room);
    return IsListed(room) && Matches(room.info, who.wish.properties) && !room.AllAbsent() && !Refusal(who, room, now);
}

// The right code opens a private session, too.
bool Door::NamesCode(const Newcomer& who, const Room& room) const {
    const std::string code = TextOf(room.info.properties, kJoinCode);
    return !code.empty() && TextOf(who.wish.properties, kJoinCode) == code;
}

// If the backend names the sessions, it also says who gets into them.
bool Door::IsInvited(const Newcomer& who) const { return !AsksBackend() || who.ticket.session == who.wish.name; }

bool Door::LeadsByRight(const Newcomer& who, const Room& room) const {
    return isNamed && who.ticket.leads && who.ticket.session == room.info.name;
}

// A player who leads only by chance can't keep them out.
bool Door::MayTakeOver(const Newcomer& who, const Room& room) const {
    return LeadsByRight(who, room) && !room.Players().empty() && !room.Leader().leadsByRight && !room.IsFull();
}

bool Door::HasOnlyKeptSeat(const Room& room) const { return int(room.Players().size()) >= room.info.mostPlayers; }

bool Door::Recognises(Newcomer& who) const {
    const auto pass = passes_.find(who.wish.key);
    if (who.wish.key.empty() || pass == passes_.end()) return false;
    if (AccountOf(who).empty()) who.ticket = pass->second.ticket;
    const std::string& then = pass->second.ticket.identity.account;
    return then.empty() || then == AccountOf(who);
}

std::optional<EndReason> Door::Refusal(const Newcomer& who, const Room& room, double now) const {
    const auto players = room.Players();
    const std::string& account = AccountOf(who);
    if (IsThrownOut(who, now)) return EndReason::RemovedByService;
    if (!IsInvited(who)) return EndReason::NotFound;
    if (!room.isWorld && IsPrivate(room.info) && !NamesCode(who, room)) return EndReason::NotFound;
    if (MayTakeOver(who, room)) return {};
    if (HasOnlyKeptSeat(room)) return EndReason::Full;
    if (!room.info.open && !room.IsLedByVisitor()) return EndReason::Closed;
    const auto accountAt = [](const Seat& seat) -> auto& { return seat.identity.account; };
    if (std::ranges::count(players, who.address, &Seat::address) >= settings_.playersPerAddress ||
        (!account.empty() && std::ranges::count(players, account, accountAt) >= kMostOfAccount))
        return EndReason::TooManyUsers;
    return {};
}

void Door::GivePass(const Newcomer& who) {
    if (who.wish.key.empty()) return;
    const auto isNeighbours = [&](const auto& pass) { return pass.second.address == who.address; };
    if (std::ranges::count_if(passes_, isNeighbours) >= kKeysOfPlayer * settings_.playersPerAddress)
        passes_.erase(std::ranges::find_if(passes_, isNeighbours));
    passes_.insert_or_assign(who.wish.key, Pass{who.ticket, who.address});
}

// ---- Staying out

// Two accounts at one address are two people. A player without an account may be anybody at that address.
bool Door::ThrownOut::MayBe(const Newcomer& who) const {
    const std::string& other = AccountOf(who);
    return (account == other && !other.empty()) || (address == who.address && (account.empty() || other.empty()));
}

bool Door::IsThrownOut(const Newcomer& who, double now) const {
    return std::ranges::any_of(thrownOut_, [&](const ThrownOut& one) { return now < one.until && one.MayBe(who); });
}

// The backend signs nothing more for those who are banned in a world, and knows at once when one of them no longer is. So only the
// tickets that it has signed before must run out.
double Door::Lasting(double seconds) const { return AsksBackend() ? std::min(seconds, kTicketSeconds) : seconds; }

void Door::ThrowOut(const Newcomer& who, double seconds, double now) {
    constexpr double kAddressSeconds = 120;  // an address may belong to several people
    passes_.erase(who.wish.key);
    Note({AccountOf(who), who.address, now + kAddressSeconds}, now);
    if (!AccountOf(who).empty()) KeepOut(AccountOf(who), seconds, now);
}

void Door::KeepOut(const std::string& account, double seconds, double now) {
    if (seconds > 0)
        std::erase_if(passes_, [&](const auto& pass) { return pass.second.ticket.identity.account == account; });
    Note({account, "", now + Lasting(seconds)}, now);
}

void Door::Note(ThrownOut one, double now) {
    const bool isPardon = one.until <= now;
    std::erase_if(thrownOut_, [&](const ThrownOut& other) {
        return other.until < now || (other.account == one.account && (isPardon || other.address == one.address));
    });
    if (!isPardon && thrownOut_.size() < kMostThrownOut) thrownOut_.push_back(std::move(one));
}

}  // namespace engine::wire
