#include "engine/net/session/relay_room.h"

#include <algorithm>

namespace engine::wire {

// How many objects, and how many words of state, each guest may have made. Guests of one address share theirs, so nobody
// gets more by leaving and coming back.
static constexpr std::size_t kMostOfGuest = 256, kMostWordsOfGuest = 64'000;
static constexpr std::size_t kLeftForGuests = 1024;      // the leader leaves so many objects for the others
static constexpr std::size_t kMostWordsOfAll = 2 << 20;  // of all objects in a room
static constexpr std::size_t kMostCaused = 16 << 20;     // bytes, before the owner sets it back
static constexpr std::size_t kBytesOfWord = 3;           // about as many as a word takes when it is sent
static constexpr std::size_t kSmallMessage = 10;
static constexpr std::size_t kListenersOfCall = 16;  // even a call to a single player counts as if so many heard it

// ---- Players

const Seat* Room::Find(PlayerRef player) const {
    const auto found = std::ranges::find(Players(), player, &Seat::player);
    return found == Players().end() ? nullptr : &*found;
}

bool Room::StandsIn() const { return IsLedByVisitor() && std::ranges::any_of(Players(), &Seat::leadsByRight); }

static Writer Joined(const Seat& seat) {
    const auto& [account, name, role] = seat.identity;
    return Writer().Player(seat.player).Text(account).Text(name).Text(role).Number(seat.person);
}

// Tells newcomers of the other players last, so that all objects exist when the game greets them.
void Room::Welcome(const Seat& newcomer) {
    info.players = int(Players().size());
    if (info.players == 1)  // the only player has come back, and gets all objects
        for (auto& [id, thing] : things_) thing.birth.authority = newcomer.player;
    Tell(Topic::Joined, Joined(newcomer), &newcomer);

    Writer welcome;
    welcome.Player(newcomer.player).Number(newcomer.join).Player(Leader().player).Info(info);
    for (const Seat& seat : Players()) welcome.Player(seat.player);
    newcomer.link->Say(Topic::Welcome, std::move(welcome));
    for (const auto& [id, thing] : things_) newcomer.link->SayWithWords(Topic::Spawn, thing.birth.Write(), thing.words);
    for (const Seat& seat : Players()) newcomer.link->Say(Topic::PlayerObject, Writer().Player(seat.player).Id(seat.object));
    for (const Seat& seat : Players())
        if (&seat != &newcomer) newcomer.link->Say(Topic::Joined, Joined(seat));
    for (const Seat& seat : Players())
        if (seat.absent) newcomer.link->Say(Topic::Absent, Writer().Player(seat.player).Number(seat.absent));
    newcomer.link->Say(Topic::Joined, Joined(newcomer));
    FollowLeader();
}

// Tells the others only after the player's objects have got their new owner.
void Room::SeeOff(PlayerRef player) {
    info.players = int(Players().size());
    if (Players().empty()) return;
    FollowLeader();
    for (auto& [id, thing] : things_)
        if (thing.birth.authority == player) GiveAuthority(thing, thing.birth.staysVacant ? PlayerRef() : Leader().player);
    Tell(Topic::Left, Writer().Player(player));
}

void Room::TellAbsent(const Seat& seat) {
    Tell(Topic::Absent, Writer().Player(seat.player).Number(seat.absent));
    FollowLeader();
}

// All in one packet, so that no peer ever sees the session without a leader.
void Room::FollowLeader() {
    if (std::exchange(toldLeader_, Leader().join) == Leader().join) return;
    const PlayerRef leader = Leader().player;
    Tell(Topic::Master, Writer().Player(leader));
    for (auto& [id, thing] : things_)
        if (thing.birth.withMaster && thing.birth.authority != leader) GiveAuthority(thing, leader);
}

void Room::Ping(uint32_t milliseconds) {
    Writer ping;
    ping.Number(milliseconds);
    for (const Seat& seat : Players()) ping.Player(seat.player).Number(seat.roundTripMs);
    for (const Seat& seat : Players()) seat.link->Say(Topic::Ping, ping, true);
}

void Room::Tell(Topic topic, const Writer& body, const Seat* but) {
    for (const Seat& seat : Players())
        if (&seat != but) seat.link->Say(topic, body);
}

// ---- What they say

void Room::Take(Seat& from, Link::Message& message, uint32_t version) {
    Reader& in = message.body;
    switch (message.topic) {
        case Topic::Words: return TakeWords(from, in, version);
        case Topic::Spawn: return Spawn(from, in);
        case Topic::Despawn: return Despawn(from, in.Id());
        case Topic::Authority: return AskAuthority(from, in);
        case Topic::Call: return PassOn(from, Call::Read(in));
        case Topic::Session: return IsLeader(from) ? ChangeInfo(from, in) : void();
        case Topic::Master: return IsLeader(from) ? PassLead(from, in.Player()) : void();
        case Topic::PlayerObject:
            Charge(from, kSmallMessage);
            return Tell(Topic::PlayerObject, Writer().Player(from.player).Id(from.object = in.Id()), &from);
        default: throw BrokenPacket();
    }
}

void Room::PassLead(Seat& from, PlayerRef next) {
    for (const auto& [id, thing] : things_)
        if (thing.birth.withMaster) Charge(from, thing.words->Words().size() * kBytesOfWord);
    seats_.Lead(number_, next);
    FollowLeader();
}

void Room::ChangeInfo(Seat& from, Reader& in) {
    const bool isOpen = in.Flag();
    if (StandsIn()) return;  // a leader who only stands in for the builders can't change what they have said
    info.open = isOpen || IsLedByVisitor();
    for (auto& [key, value] : in.Properties())
        if (info.properties.size() < kMostProperties || info.properties.contains(key))
            info.properties.insert_or_assign(key, std::move(value));
    if (owner) info.properties.insert_or_assign(std::string(kOwner), *owner);
    const Writer changed = Writer().Number(info.open).Properties(info.properties);
    Charge(from, changed.bytes.size());
    Tell(Topic::Session, changed, &from);
}

// ---- Objects

Room::Thing* Room::Find(NetworkId id) {
    const auto found = things_.find(id);
    return found == things_.end() ? nullptr : &found->second;
}

bool Room::HasThingsOf(uint32_t join) const {
    return std::ranges::any_of(
        things_, [join](const auto& thing) { return thing.first.raw / kIdsPerJoin == join || thing.second.owner == join; });
}

const Seat* Room::OwnerOf(const Thing& thing) const {
    const auto found = std::ranges::find(Players(), thing.owner, &Seat::join);
    return found == Players().end() ? nullptr : &*found;
}

void Room::AddState(PlayerRef to, Link& link) const {
    for (const auto& [id, thing] : things_)
        if (thing.birth.authority != to) link.Add(*thing.words);
}

void Room::TakeWords(Seat& from, Reader& in, uint32_t version) {
    const Thing* const thing = Find(in.Id());
    if (!thing || thing->birth.authority != from.player) return;
    std::size_t changed = 0;
    thing->words->ReadChanges(in, [&](std::size_t index, uint32_t value) {
        thing->words->Set(index, value, version);
        changed++;
    });
    Charge(from, changed * kBytesOfWord);
}

void Room::Spawn(Seat& from, Reader& in) {
    Birth birth = Birth::Read(in);
    birth.authority = from.player;
    const auto words = std::make_shared<WordTable>(birth.id, WordTable::ReadAll(in));
    const bool isPlaced = birth.id.raw < kIdsPerJoin;
    const bool isHis = isPlaced ? IsLeader(from) : birth.id.raw / kIdsPerJoin == from.join;
    if (!birth.id || !isHis || isPlaced != birth.path.empty() || Find(birth.id)) return;
    const std::size_t count = words->Words().size();
    const bool isMasters = birth.withMaster || (birth.input && birth.input != from.player);
    // Only the leader makes objects that run the session, or that stand for another player.
    const bool isForeign = isMasters && (!IsLeader(from) || (IsLedByVisitor() && IsThereOnce(birth.path)));
    if (isForeign || IsTooMuch(from, count)) return from.link->Say(Topic::Despawn, Writer().Id(birth.id));
    allWords_ += count;
    Charge(from, count * kBytesOfWord);
    for (const Seat& seat : Players())
        if (&seat != &from) seat.link->SayWithWords(Topic::Spawn, birth.Write(), words);
    const Seat* const owner = Find(birth.input);
    const std::string maker = IsLeader(from) ? "" : from.address;
    shares_[maker].objects++, shares_[maker].words += count;
    const bool hadPlayers = std::ranges::any_of(Players(), [](const Seat& seat) { return bool(seat.object); });
    const bool isSessions = birth.withMaster && !isPlaced && !hadPlayers;
    things_.emplace(birth.id, Thing{birth, words, maker, owner ? owner->join : 0, isSessions});
}

bool Room::IsThereOnce(const std::string& path) const {
    return std::ranges::any_of(things_,
                               [&](const auto& one) { return one.second.isSessions && one.second.birth.path == path; });
}

bool Room::IsTooMuch(const Seat& from, std::size_t words) const {
    if (things_.size() >= kMostObjects || allWords_ + words > kMostWordsOfAll) return true;
    if (IsLeader(from)) return things_.size() >= kMostObjects - kLeftForGuests;
    const auto neighbours = std::size_t(std::ranges::count(Players(), from.address, &Seat::address));
    const auto own = shares_.find(from.address);
    const Share share = own == shares_.end() ? Share() : own->second;
    return share.objects >= kMostOfGuest * neighbours || share.words + words > kMostWordsOfGuest * neighbours;
}

void Room::Despawn(const Seat& from, NetworkId id) {
    const Thing* const thing = Find(id);
    if (!thing) return;
    const bool isOrphan = thing->birth.input && !OwnerOf(*thing);
    const bool isKept = thing->isSessions && IsLedByVisitor();
    if (isKept || (thing->birth.authority != from.player && !(isOrphan && IsLeader(from))))
        // It stays, or has just gone to another player: the sender gets its present state
        return from.link->SayWithWords(Topic::Spawn, thing->birth.Write(), thing->words);
    for (const Seat& seat : Players())
        if (&seat != &from) seat.link->SayLastWords(thing->words);
    Tell(Topic::Despawn, Writer().Id(id), &from);
    const std::size_t count = thing->words->Words().size();
    const auto share = shares_.find(thing->maker);
    allWords_ -= count, share->second.words -= count;
    if (--share->second.objects == 0) shares_.erase(share);
    things_.erase(id);
}

// An object changes hands at most once a tick. If several ask for it, the last gets it in the next tick.
void Room::AskAuthority(Seat& from, Reader& in) {
    Thing* const thing = Find(in.Id());
    const bool wants = in.Flag();
    if (!thing) return;
    if (thing->birth.withMaster) {
        return wants || !IsLeader(from) || Players().size() < 2 ? void() : PassLead(from, Players()[1].player);
    }
    const Seat* const owner = OwnerOf(*thing);
    if (wants && owner && owner != &from) return;  // nobody can take another player's object
    if (wants == (thing->next.value_or(thing->birth.authority) == from.player)) return;
    const PlayerRef holder = wants ? from.player : PlayerRef();
    if (thing->changedHands) return void(thing->next = holder);
    Charge(from, thing->words->Words().size() * kBytesOfWord);
    GiveAuthority(*thing, holder);
}

void Room::Tick() {
    for (const NetworkId id : std::exchange(changedHands_, {})) {
        Thing* const thing = Find(id);
        if (!thing) continue;
        thing->changedHands = false;
        const auto next = std::exchange(thing->next, {});
        if (next && *next != thing->birth.authority && (!*next || Find(*next))) GiveAuthority(*thing, *next);
    }
}

// Sends the whole state, so that the old and the new owner continue from the same one.
void Room::GiveAuthority(Thing& thing, PlayerRef player) {
    thing.birth.authority = player;
    if (!std::exchange(thing.changedHands, true)) changedHands_.push_back(thing.birth.id);
    for (const Seat& seat : Players()) {
        if (seat.player == player) seat.link->SayLastWords(thing.words);  // calls not yet confirmed come first
        seat.link->SayWithWords(Topic::Authority, Writer().Id(thing.birth.id).Player(player), thing.words);
    }
}

// Counts a message for its sender. It is sent to everybody, so even a small one can cost much.
void Room::Charge(Seat& from, std::size_t bytes, std::size_t leastListeners) {
    from.caused += bytes * std::max(Players().size(), leastListeners);
    if (from.caused > kMostCaused) throw BrokenPacket();
}

void Room::PassOn(Seat& from, Call call) {
    const Thing* const thing = Find(call.id);
    if (!thing) return;
    const PlayerRef target = call.to == To::Authority ? thing->birth.authority : call.player;
    const bool isForOne = call.to == To::Authority || call.to == To::One;
    // Calls must not get lost, so they pile up for a peer with a slow connection, and delay everything else for it.
    Charge(from, call.arguments.size(), kListenersOfCall);
    call.player = from.player;
    for (const Seat& seat : Players())
        if (isForOne ? seat.player == target : &seat != &from) seat.link->Say(Topic::Call, call.Write(), call.loose);
}

}  // namespace engine::wire
