#include "engine/net/session/relay_room.h"

#include <algorithm>

namespace engine::wire {

static constexpr std::size_t kMostWordsOfAll = 2 << 20;  // of all objects in a room
static constexpr std::size_t kMostCaused = 16 << 20;     // bytes, before the owner sets it back
static constexpr std::size_t kBytesOfWord = 3;           // as they travel, about
static constexpr std::size_t kListenersOfCall = 16;      // a call costs as if so many heard it, even if it is for one

// ---- Players

std::optional<EndReason> Room::Refusal() const {
    if (!info.open || joins_ + 1 >= kIdsPerJoin) return EndReason::Closed;
    if (info.players >= info.mostPlayers) return EndReason::Full;
    return {};
}

Room::Member* Room::Find(PlayerRef player) {
    const auto found = std::ranges::find(members_, player, &Member::player);
    return found == members_.end() ? nullptr : &*found;
}

// A newcomer hears of the players last, so that all objects are there when the game greets them.
PlayerRef Room::Join(Link& link, PlayerIdentity identity) {
    PlayerRef player{1};
    while (Find(player)) player.number++;
    const auto joined = [](const Member& member) {
        const auto& [account, name, role] = member.identity;
        return Writer().Player(member.player).Text(account).Text(name).Text(role);
    };
    members_.push_back({&link, player, ++joins_, std::move(identity)});
    if (members_.size() == 1)  // whoever was alone here is back
        for (auto& [id, thing] : things_) thing.birth.authority = player;
    PutPresentFirst();
    Tell(Topic::Joined, joined(*Find(player)), Find(player));
    info.players++;

    Writer welcome;
    welcome.Player(player).Number(joins_).Player(Master()->player).Info(info);
    for (const Member& member : members_) welcome.Player(member.player);
    link.Say(Topic::Welcome, std::move(welcome));
    for (const auto& [id, thing] : things_) link.SayWithWords(Topic::Spawn, thing.birth.Write(), thing.words);
    for (const Member& member : members_) link.Say(Topic::PlayerObject, Writer().Player(member.player).Id(member.object));
    for (const Member& member : members_)
        if (member.player != player) link.Say(Topic::Joined, joined(member));
    link.Say(Topic::Joined, joined(*Find(player)));
    return player;
}

// The others hear that a player has left once that player's objects have their new holder.
void Room::Leave(PlayerRef player) {
    const bool wasMaster = Master()->player == player;
    std::erase_if(members_, [&](const Member& member) { return member.player == player; });
    if (--info.players == 0) return;
    if (wasMaster) FollowMaster();
    for (auto& [id, thing] : things_)
        if (thing.birth.authority == player) GiveAuthority(thing, thing.birth.staysVacant ? PlayerRef() : Master()->player);
    Tell(Topic::Left, Writer().Player(player));
}

void Room::SetAbsent(PlayerRef player, bool absent) {
    const PlayerRef master = Master()->player;
    Find(player)->absent = absent;
    Tell(Topic::Absent, Writer().Player(player).Number(absent));
    PutPresentFirst();
    if (Master()->player != master) FollowMaster();
}

void Room::PutPresentFirst() {
    auto next = members_.begin();
    for (auto member = next; member != members_.end(); ++member)
        if (!member->absent) std::rotate(next++, member, member + 1);
}

void Room::MakeMaster(PlayerRef player) {
    const auto chosen = std::ranges::find(members_, player, &Member::player);
    if (chosen == members_.end() || chosen == members_.begin() || chosen->absent) return;
    std::rotate(members_.begin(), chosen, chosen + 1);
    FollowMaster();
}

// In one packet, so that nobody ever sees the session without a head.
void Room::FollowMaster() {
    const PlayerRef master = Master()->player;
    Tell(Topic::Master, Writer().Player(master));
    for (auto& [id, thing] : things_)
        if (thing.birth.withMaster && thing.birth.authority != master) GiveAuthority(thing, master);
}

void Room::Ping(uint32_t milliseconds) {
    Writer ping;
    ping.Number(milliseconds);
    for (const Member& member : members_) ping.Player(member.player).Number(member.roundTripMs);
    for (const Member& member : members_) member.link->Say(Topic::Ping, ping, true);
}

void Room::Tell(Topic topic, const Writer& body, const Member* but) {
    for (const Member& member : members_)
        if (&member != but) member.link->Say(topic, body);
}

// ---- What they say

void Room::Take(PlayerRef player, Link::Message& message, uint32_t version) {
    Member& from = *Find(player);
    Reader& in = message.body;
    switch (message.topic) {
        case Topic::Words: return TakeWords(from, in, version);
        case Topic::Spawn: return Spawn(from, in);
        case Topic::Despawn: return Despawn(from, in.Id());
        case Topic::Authority: return AskAuthority(from, in);
        case Topic::Call: return PassOn(from, Call::Read(in));
        case Topic::Session: return &from == Master() ? ChangeInfo(in) : void();
        case Topic::Master: return &from == Master() ? MakeMaster(in.Player()) : void();
        case Topic::PlayerObject: return Tell(Topic::PlayerObject, Writer().Player(player).Id(from.object = in.Id()), &from);
        default: throw BrokenPacket();
    }
}

void Room::ChangeInfo(Reader& in) {
    info.open = in.Flag();
    for (auto& [key, value] : in.Properties())
        if (info.properties.size() < kMostProperties || info.properties.contains(key))
            info.properties.insert_or_assign(key, std::move(value));
    Tell(Topic::Session, Writer().Number(info.open).Properties(info.properties), Master());
}

// ---- Objects

Room::Thing* Room::Find(NetworkId id) {
    const auto found = things_.find(id);
    return found == things_.end() ? nullptr : &found->second;
}

Room::Member* Room::OwnerOf(const Thing& thing) {
    const auto found = std::ranges::find(members_, thing.owner, &Member::join);
    return found == members_.end() ? nullptr : &*found;
}

void Room::AddState(PlayerRef to, Link& link) const {
    for (const auto& [id, thing] : things_)
        if (thing.birth.authority != to) link.Add(*thing.words);
}

void Room::TakeWords(Member& from, Reader& in, uint32_t version) {
    const Thing* const thing = Find(in.Id());
    if (!thing || thing->birth.authority != from.player) return;
    std::size_t changed = 0;
    thing->words->ReadChanges(in, [&](std::size_t index, uint32_t value) {
        thing->words->Set(index, value, version);
        changed++;
    });
    Charge(from, changed * kBytesOfWord);
}

void Room::Spawn(Member& from, Reader& in) {
    Birth birth = Birth::Read(in);
    birth.authority = from.player;
    const auto words = std::make_shared<WordTable>(birth.id, WordTable::ReadAll(in));
    const bool isPlaced = birth.id.raw < kIdsPerJoin;
    const bool isHis = isPlaced ? &from == Master() : birth.id.raw / kIdsPerJoin == from.join;
    if (!birth.id || !isHis || isPlaced != birth.path.empty() || Find(birth.id)) return;
    const std::size_t count = words->Words().size();
    const bool isMasters = birth.withMaster || (birth.input && birth.input != from.player);
    const bool isForeign = isMasters && &from != Master();  // they run the session for all, or stand for another player
    if (isForeign || things_.size() >= kMostObjects || allWords_ + count > kMostWordsOfAll)
        return from.link->Say(Topic::Despawn, Writer().Id(birth.id));
    allWords_ += count;
    Charge(from, count * kBytesOfWord);
    for (const Member& member : members_)
        if (&member != &from) member.link->SayWithWords(Topic::Spawn, birth.Write(), words);
    const Member* const owner = Find(birth.input);
    things_.emplace(birth.id, Thing{birth, words, owner ? owner->join : 0});
}

void Room::Despawn(const Member& from, NetworkId id) {
    const Thing* const thing = Find(id);
    if (!thing) return;
    const bool isOrphan = thing->birth.input && !OwnerOf(*thing);
    if (thing->birth.authority != from.player && !(isOrphan && &from == Master()))
        return from.link->SayWithWords(Topic::Spawn, thing->birth.Write(), thing->words);  // just lost to another player
    for (const Member& member : members_)
        if (&member != &from) member.link->SayLastWords(thing->words);
    Tell(Topic::Despawn, Writer().Id(id), &from);
    allWords_ -= thing->words->Words().size();
    things_.erase(id);
}

// An object changes hands once a tick; who asks last has it in the next one.
void Room::AskAuthority(Member& from, Reader& in) {
    Thing* const thing = Find(in.Id());
    const bool wants = in.Flag();
    if (!thing) return;
    if (thing->birth.withMaster)
        return wants || &from != Master() || members_.size() < 2 ? void() : MakeMaster(members_[1].player);
    const Member* const owner = OwnerOf(*thing);
    if (wants && owner && owner != &from) return;  // nobody takes what is another's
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

// With all words, so that the old and the new holder go on from the same.
void Room::GiveAuthority(Thing& thing, PlayerRef player) {
    thing.birth.authority = player;
    if (!std::exchange(thing.changedHands, true)) changedHands_.push_back(thing.birth.id);
    for (const Member& member : members_) {
        if (member.player == player) member.link->SayLastWords(thing.words);  // calls not yet confirmed come first
        member.link->SayWithWords(Topic::Authority, Writer().Id(thing.birth.id).Player(player), thing.words);
    }
}

// What one says once is sent to all, so a small packet could cost much.
void Room::Charge(Member& from, std::size_t bytes, std::size_t leastListeners) {
    from.caused += bytes * std::max(members_.size(), leastListeners);
    if (from.caused > kMostCaused) throw BrokenPacket();
}

void Room::PassOn(Member& from, Call call) {
    const Thing* const thing = Find(call.id);
    if (!thing) return;
    const PlayerRef target = call.to == To::Authority ? thing->birth.authority : call.player;
    const bool isForOne = call.to == To::Authority || call.to == To::One;
    // No call may be lost, so they pile up before a slow line, and whoever is behind it hears nobody else.
    Charge(from, call.arguments.size(), kListenersOfCall);
    call.player = from.player;
    for (const Member& member : members_)
        if (isForOne ? member.player == target : &member != &from) member.link->Say(Topic::Call, call.Write(), call.loose);
}

}  // namespace engine::wire
