#include "engine/net/session/relay_core.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <list>
#include <random>
#include <set>

#include "engine/net/session/relay_room.h"

namespace engine {
namespace {

using namespace wire;

constexpr double kKickedSeconds = 120;
constexpr double kVerdictSeconds = 5, kHelloSeconds = 10, kListSeconds = 2, kPingSeconds = 1;
constexpr double kAbsentSeconds = 3, kGoneSeconds = 20;  // without a packet
constexpr double kWatchSeconds = 1800;                   // whoever still wants lists then asks again
constexpr int kMostFromAddress = 24;                     // a household, with lines that only watch
constexpr double kFloodSeconds = 10;
constexpr std::size_t kFloodBytes = 40'000'000;  // that a guest sends or causes in that time
constexpr int kMostBrokenPackets = 3;

struct Hosted {
    std::string gameVersion;
    Room room = {};
    std::set<Bytes> keys = {};                  // of all who were let in
    std::map<std::string, double> kicked = {};  // accounts, and until when they stay out
};

struct Wish {
    std::string name;
    bool mayCreate = false;
    int players = 0;
    SessionProperties properties;
    Bytes token, key;
};

struct Guest {
    enum class State { Silent, Watching, Knocking, Playing, Leaving };

    Link link;
    std::string address;
    double deadline;  // of the guest's state; of a watcher: for the next list
    double heard;     // when the last packet came
    State state = State::Silent;
    bool absent = false;
    std::string gameVersion = {};
    Wish wish = {};
    Hosted* at = nullptr;  // where the guest knocks or plays
    PlayerRef player = {};
    PlayerIdentity identity = {};  // empty without a key to check tickets
    int broken = 0;
    std::size_t bytes = 0;
};

bool Matches(const SessionInfo& info, const SessionProperties& wanted) {
    return std::ranges::all_of(wanted, [&](const auto& property) {
        const auto found = info.properties.find(property.first);
        return found != info.properties.end() && found->second == property.second;
    });
}

}  // namespace

struct RelayCore::Impl {
    using enum Guest::State;

    Road& road;
    const Bytes ticketKey;
    const bool takesGuests;
    std::map<int, Guest> guests = {};
    std::list<Hosted> sessions = {};
    double clock = 0;
    uint32_t version = 1;  // that changes get; it grows after each sending

    // By chance: sessions of all relays meet in one directory, and a private one must not be guessed.
    static std::string NewName() {
        std::random_device chance;
        return "match " + std::to_string(uint64_t(1) << 63 | uint64_t(chance()) << 32 | chance());
    }

    int Tick() const { return 1 + int(clock / kTickSeconds); }
    uint32_t Milliseconds() const { return uint32_t(uint64_t(clock * 1000)); }

    // ---- Coming and going

    void Greet(int peer, Guest& guest, Link::Message& message) {
        Reader& in = message.body;
        if (in.Number() != kProtocol) return Dismiss(guest, EndReason::IncompatibleConfiguration);
        guest.gameVersion = in.Text(kLongestName);
        if (message.topic == Topic::Watch) {
            guest.state = Watching;
            guest.heard = clock;
            return SendList(guest);
        }
        Wish& wish = guest.wish;
        wish = {in.Text(kLongestName), in.Flag(), int(in.Number(kMostPlayers)), in.Properties(), {}, {}};
        const auto take = [&](Bytes& to) {
            const Span bytes = in.Data(kLongestToken);
            to.assign(bytes.begin(), bytes.end());
        };
        take(wish.token), take(wish.key);
        if (!ticketKey.empty()) {
            const double now = std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
            const std::string ticket = in.Text(kLongestTicket);
            auto identity = ReadTicket(ticket, ticketKey, now);
            if (!identity && takesGuests && ticket.empty()) identity = PlayerIdentity{"", "", "guest"};
            if (!identity) return Dismiss(guest, EndReason::AuthenticationFailed);
            guest.identity = *identity;
            const Span account = AsBytes(guest.identity.account);
            wish.token.assign(account.begin(), account.end());  // the master may rely on it
        }
        Seat(peer, guest);
    }

    void Seat(int peer, Guest& guest) {
        const Wish& wish = guest.wish;
        const auto wasSentAway = [&](const Hosted& session) {
            const auto kicked = session.kicked.find(guest.identity.account);
            return kicked != session.kicked.end() && clock < kicked->second;
        };
        const auto isMeant = [&](const Hosted& session) {
            const Room& room = session.room;
            return wish.name.empty()
                       ? !room.Refusal() && !room.AllAbsent() && !wasSentAway(session) && Matches(room.info, wish.properties)
                       : room.info.name == wish.name;
        };
        const auto found = std::ranges::find_if(
            sessions, [&](const Hosted& session) { return session.gameVersion == guest.gameVersion && isMeant(session); });
        if (found == sessions.end()) {
            if (wish.mayCreate) return Create(guest);
            const bool isOfOthers = !wish.name.empty() && std::ranges::any_of(sessions, isMeant);
            return Dismiss(guest, isOfOthers ? EndReason::IncompatibleConfiguration : EndReason::NotFound);
        }
        if (wasSentAway(*found)) return Dismiss(guest, EndReason::RemovedByService);
        if (!wish.key.empty() && found->keys.contains(wish.key)) return SeatAgain(guest, *found);
        if (const auto refusal = found->room.Refusal()) return Dismiss(guest, *refusal);
        guest.state = Knocking;
        guest.at = &*found;
        guest.deadline = clock + kVerdictSeconds;
        found->room.Master()->link->Say(Topic::Newcomer,
                                        Writer().Number(uint64_t(peer)).Text(guest.address).Data(wish.token));
    }

    // For a guest whose line broke, or whose address changed. Their old self may still be seated here.
    void SeatAgain(Guest& guest, Hosted& session) {
        for (auto& [peer, other] : guests) {
            if (&other == &guest || other.state != Playing || other.at != &session || other.wish.key != guest.wish.key)
                continue;
            session.room.Leave(other.player);  // and the session stays, though nobody else may be there
            other.state = Leaving;
            other.at = nullptr;
            other.link.Say(Topic::End, Writer().Number(uint64_t(EndReason::ConnectionTimeout)));
        }
        guest.at = &session;
        Admit(guest, true);
        for (const int peer : KnockingAt(session)) Seat(peer, guests.at(peer));
    }

    void Create(Guest& guest) {
        guest.at = &sessions.emplace_back(guest.gameVersion);
        SessionInfo& info = guest.at->room.info;
        info.name = !guest.wish.name.empty() ? guest.wish.name : NewName();
        info.mostPlayers = std::max(guest.wish.players, 1);
        info.properties = guest.wish.properties;
        Admit(guest);
    }

    void Admit(Guest& guest, bool wasHere = false) {
        const auto refusal = guest.at->room.Refusal();
        if (refusal && !(wasHere && refusal == EndReason::Closed)) return Dismiss(guest, *refusal);
        guest.state = Playing;
        guest.heard = clock;
        if (!guest.wish.key.empty()) guest.at->keys.insert(guest.wish.key);
        guest.player = guest.at->room.Join(guest.link, guest.identity);
    }

    void Kick(const Guest& by, PlayerRef player) {
        if (by.at->room.Master()->player != by.player && by.identity.role != "admin") return;
        for (auto& [peer, guest] : guests) {
            if (guest.state != Playing || guest.at != by.at || guest.player != player || &guest == &by) continue;
            Expel(peer, guest);
        }
    }

    // Their key does not let them back in.
    void Expel(int peer, Guest& guest) {
        road.ForgetPayloads(peer);
        if (guest.at) {
            guest.at->keys.erase(guest.wish.key);
            if (!guest.identity.account.empty()) guest.at->kicked[guest.identity.account] = clock + kKickedSeconds;
        }
        Dismiss(guest, EndReason::RemovedByService);
    }

    void Judge(Guest& judge, Reader& in) {
        const auto found = guests.find(int(in.Number(INT32_MAX)));
        const bool isWelcome = in.Flag();
        if (found == guests.end() || judge.at->room.Master()->player != judge.player) return;
        Guest& newcomer = found->second;
        if (newcomer.state != Knocking || newcomer.at != judge.at) return;
        isWelcome ? Admit(newcomer) : Dismiss(newcomer, EndReason::ConnectionRefused);
    }

    void Dismiss(Guest& guest, EndReason reason) {
        Unseat(guest);
        guest.link.Say(Topic::End, Writer().Number(uint64_t(reason)));
    }

    void Unseat(Guest& guest) {
        Hosted* const session = std::exchange(guest.at, nullptr);
        if (std::exchange(guest.state, Leaving) != Playing) return;
        const bool wasMaster = session->room.Master()->player == guest.player;
        session->room.Leave(guest.player);
        const std::vector<int> unanswered = wasMaster ? KnockingAt(*session) : std::vector<int>();
        if (!session->room.Master()) sessions.remove_if([&](const Hosted& one) { return &one == session; });
        for (const int peer : unanswered) Seat(peer, guests.at(peer));
    }

    std::vector<int> KnockingAt(const Hosted& session) const {
        std::vector<int> knocking;
        for (const auto& [peer, guest] : guests)
            if (guest.state == Knocking && guest.at == &session) knocking.push_back(peer);
        return knocking;
    }

    void SetAbsent(Guest& guest, bool absent) {
        if (std::exchange(guest.absent, absent) == absent) return;
        Room& room = guest.at->room;
        const PlayerRef master = room.Master()->player;
        room.SetAbsent(guest.player, absent);
        if (room.Master()->player == master) return;
        for (const int peer : KnockingAt(*guest.at)) Seat(peer, guests.at(peer));  // they ask the new one
    }

    void SendList(Guest& guest) {
        Writer list;
        std::size_t listed = 0;
        for (const Hosted& session : sessions)
            if (session.gameVersion == guest.gameVersion && !session.room.AllAbsent() && listed++ < kMostListed &&
                list.bytes.size() < kLongestPacket / 2)
                list.Info(session.room.info);
        guest.link.Say(Topic::List, std::move(list));
        guest.deadline = clock + kListSeconds;
    }

    // ---- Packets

    void Take(int peer, Guest& guest, Reader packet) {
        if (!guest.link.Open(packet)) return;
        while (auto next = guest.state != Leaving ? guest.link.Next(packet) : std::nullopt) {
            Link::Message& message = *next;
            if (guest.state == Silent && (message.topic == Topic::Hello || message.topic == Topic::Watch))
                Greet(peer, guest, message);
            else if (guest.state != Playing) throw BrokenPacket();
            else if (message.topic == Topic::Verdict) Judge(guest, message.body);
            else if (message.topic == Topic::Kick) Kick(guest, message.body.Player());
            else if (message.topic == Topic::Pong)
                guest.at->room.Find(guest.player)->roundTripMs = Milliseconds() - message.body.Number();
            else guest.at->room.Take(guest.player, message, version);
        }
    }

    // It counts for the sender as often as it is sent on.
    void PassPayload(int sender, Guest& from, Reader packet) {
        const PlayerRef to = packet.Player();  // nobody: all others
        const Span payload = packet.Data(kLongestPayload);
        for (const auto& [peer, guest] : guests) {
            if (from.state != Playing || guest.state != Playing || guest.at != from.at ||
                (to ? guest.player != to : guest.player == from.player))
                continue;
            road.SendPayload(sender, peer, Writer().Player(from.player).Data(payload).bytes);
            from.bytes += payload.size();
        }
    }

    void Flush(bool stateIsDue) {
        for (auto& [peer, guest] : guests) {
            if (!guest.link.HasMessages() && !(stateIsDue && guest.state == Playing)) continue;
            guest.link.Begin(version, Tick());
            if (guest.state == Playing) guest.at->room.AddState(guest.player, guest.link);
            guest.link.Send();
        }
        version++;
        std::erase_if(
            guests, [this](const auto& entry) { return entry.second.state == Leaving && (road.Close(entry.first), true); });
    }

    void Expire(Guest& guest) {
        if (guest.state == Playing) {
            const double silent = clock - guest.heard;
            if (silent > kGoneSeconds) Dismiss(guest, EndReason::ConnectionTimeout);
            else if (silent > kAbsentSeconds) SetAbsent(guest, true);
            return;
        }
        if (clock < guest.deadline) return;
        if (guest.state == Watching)
            clock - guest.heard < kWatchSeconds ? SendList(guest) : Dismiss(guest, EndReason::Normal);
        else if (guest.state == Knocking)  // the knock was not answered. A master whose game only hung would have
            Dismiss(guest, guest.at->room.AllAbsent() ? EndReason::NotFound : EndReason::ConnectionRefused);
        else if (guest.state == Silent) Dismiss(guest, EndReason::ConnectionTimeout);
    }
};

RelayCore::RelayCore(Road& road, Bytes ticketKey, bool guests)
    : impl_(std::make_unique<Impl>(road, std::move(ticketKey), guests)) {}
RelayCore::~RelayCore() = default;

void RelayCore::Road::SendPayload(int, int peer, Span packet) { Send(peer, kPayloadChannel, true, packet); }

void RelayCore::Connected(int peer, std::string address) {
    Link link([&road = impl_->road, peer](bool reliable, Span packet) { road.Send(peer, kStateChannel, reliable, packet); });
    const auto neighbours = std::ranges::count_if(impl_->guests, [&](const auto& entry) {
        return entry.second.address == address && entry.second.state != Guest::State::Leaving;
    });
    Guest& guest = impl_->guests
                       .emplace(peer, Guest{.link = std::move(link),
                                            .address = std::move(address),
                                            .deadline = impl_->clock + kHelloSeconds,
                                            .heard = impl_->clock})
                       .first->second;
    if (neighbours < kMostFromAddress) return;
    impl_->Dismiss(guest, EndReason::TooManyUsers);
    impl_->Flush(false);
}

void RelayCore::Received(int peer, int channel, Span packet) {
    const auto found = impl_->guests.find(peer);
    if (found == impl_->guests.end()) return;
    Guest& guest = found->second;
    try {
        if (packet.size() > kLongestPacket) throw BrokenPacket();
        channel == kPayloadChannel ? impl_->PassPayload(peer, guest, Reader(packet))
                                   : impl_->Take(peer, guest, Reader(packet));
    } catch (const BrokenPacket&) {
        guest.broken++;
    }
    if (channel != kPayloadChannel && guest.state == Guest::State::Playing) {
        guest.heard = impl_->clock;
        impl_->SetAbsent(guest, false);
        guest.bytes += std::exchange(guest.at->room.Find(guest.player)->caused, 0);
    }
    guest.bytes += packet.size();
    if (guest.broken >= kMostBrokenPackets || guest.bytes > kFloodBytes) impl_->Expel(peer, guest);
    impl_->Flush(false);
}

void RelayCore::Lost(int peer) {
    const auto found = impl_->guests.find(peer);
    if (found == impl_->guests.end()) return;
    impl_->Unseat(found->second);
    impl_->guests.erase(found);
    impl_->Flush(false);
}

void RelayCore::Expel(int peer) {
    const auto found = impl_->guests.find(peer);
    if (found != impl_->guests.end()) impl_->Expel(peer, found->second);
    impl_->Flush(false);
}

void RelayCore::Step(double seconds) {
    const double before = std::exchange(impl_->clock, impl_->clock + seconds);
    const auto isDue = [&](double every) { return std::floor(impl_->clock / every) != std::floor(before / every); };
    if (isDue(kTickSeconds))
        for (Hosted& session : impl_->sessions) session.room.Tick();
    for (auto& [peer, guest] : impl_->guests) {
        guest.heard += std::max(seconds - 1, 0.0);  // the relay itself stood still, so nobody was silent
        impl_->Expire(guest);
        if (isDue(kFloodSeconds)) guest.bytes = 0;
    }
    if (isDue(kPingSeconds))
        for (Hosted& session : impl_->sessions) session.room.Ping(impl_->Milliseconds());
    impl_->Flush(isDue(kTickSeconds));
}

}  // namespace engine
