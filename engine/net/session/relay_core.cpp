#include "engine/net/session/relay_core.h"

#include <algorithm>
#include <cmath>
#include <list>
#include <random>

#include "engine/net/session/relay_room.h"

namespace engine {
namespace {

using namespace wire;

constexpr double kVerdictSeconds = 5, kHelloSeconds = 10, kListSeconds = 2, kPingSeconds = 1;
constexpr double kFloodSeconds = 10;
constexpr std::size_t kFloodBytes = 40'000'000;  // in that time
constexpr int kMostBrokenPackets = 3;

struct Hosted {
    std::string gameVersion;
    Room room;
};

struct Wish {
    std::string name;
    bool mayCreate = false;
    int players = 0;
    SessionProperties properties;
    Bytes token;
};

struct Guest {
    enum class State { Silent, Watching, Knocking, Playing, Leaving };

    Link link;
    std::string address;
    double deadline;  // of his state; of a watcher: for his next list
    State state = State::Silent;
    std::string gameVersion = {};
    Wish wish = {};
    Hosted* at = nullptr;  // where he knocks or plays
    PlayerRef player = {};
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
            return SendList(guest);
        }
        Wish& wish = guest.wish;
        wish = {in.Text(kLongestName), in.Flag(), int(in.Number(kMostPlayers)), in.Properties(), {}};
        const Span token = in.Data(kLongestToken);
        wish.token.assign(token.begin(), token.end());
        Seat(peer, guest);
    }

    void Seat(int peer, Guest& guest) {
        const Wish& wish = guest.wish;
        const auto found = std::ranges::find_if(sessions, [&](const Hosted& session) {
            const Room& room = session.room;
            return session.gameVersion == guest.gameVersion &&
                   (wish.name.empty() ? !room.Refusal() && Matches(room.info, wish.properties)
                                      : room.info.name == wish.name);
        });
        if (found == sessions.end()) return wish.mayCreate ? Create(guest) : Dismiss(guest, EndReason::NotFound);
        if (const auto refusal = found->room.Refusal()) return Dismiss(guest, *refusal);
        guest.state = Knocking;
        guest.at = &*found;
        guest.deadline = clock + kVerdictSeconds;
        found->room.Master()->link->Say(Topic::Newcomer,
                                        Writer().Number(uint64_t(peer)).Text(guest.address).Data(wish.token));
    }

    void Create(Guest& guest) {
        guest.at = &sessions.emplace_back(guest.gameVersion);
        SessionInfo& info = guest.at->room.info;
        info.name = !guest.wish.name.empty() ? guest.wish.name : NewName();
        info.mostPlayers = std::max(guest.wish.players, 1);
        info.properties = guest.wish.properties;
        Admit(guest);
    }

    void Admit(Guest& guest) {
        if (const auto refusal = guest.at->room.Refusal()) return Dismiss(guest, *refusal);
        guest.state = Playing;
        guest.player = guest.at->room.Join(guest.link);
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
        std::vector<int> unanswered;
        for (const auto& [peer, other] : guests)
            if (wasMaster && other.state == Knocking && other.at == session) unanswered.push_back(peer);
        if (!session->room.Master()) sessions.remove_if([&](const Hosted& one) { return &one == session; });
        for (const int peer : unanswered) Seat(peer, guests.at(peer));
    }

    void SendList(Guest& guest) {
        Writer list;
        std::size_t listed = 0;
        for (const Hosted& session : sessions)
            if (session.gameVersion == guest.gameVersion && listed++ < kMostListed && list.bytes.size() < kLongestPacket / 2)
                list.Info(session.room.info);
        guest.link.Say(Topic::List, std::move(list));
        guest.deadline = clock + kListSeconds;
    }

    // ---- Packets

    void Take(int peer, Guest& guest, Reader packet) {
        if (!guest.link.Open(packet)) return;
        while (!packet.AtEnd() && guest.state != Leaving) {
            Link::Message message = Link::Next(packet);
            if (guest.state == Silent && (message.topic == Topic::Hello || message.topic == Topic::Watch))
                Greet(peer, guest, message);
            else if (guest.state != Playing) throw BrokenPacket();
            else if (message.topic == Topic::Verdict) Judge(guest, message.body);
            else if (message.topic == Topic::Pong)
                guest.at->room.Find(guest.player)->roundTripMs = Milliseconds() - message.body.Number();
            else guest.at->room.Take(guest.player, message, version);
        }
    }

    void PassPayload(const Guest& from, Reader packet) {
        const PlayerRef to = packet.Player();
        const Span payload = packet.Data(kLongestPayload);
        for (const auto& [peer, guest] : guests)
            if (from.state == Playing && guest.state == Playing && guest.at == from.at && guest.player == to)
                road.Send(peer, kPayloadChannel, true, Writer().Player(from.player).Data(payload).bytes);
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
        if (clock < guest.deadline) return;
        if (guest.state == Watching) SendList(guest);
        else if (guest.state == Knocking) Dismiss(guest, EndReason::ConnectionRefused);
        else if (guest.state == Silent) Dismiss(guest, EndReason::ConnectionTimeout);
    }
};

RelayCore::RelayCore(Road& road) : impl_(std::make_unique<Impl>(road)) {}
RelayCore::~RelayCore() = default;

void RelayCore::Connected(int peer, std::string address) {
    Link link([&road = impl_->road, peer](bool reliable, Span packet) { road.Send(peer, kStateChannel, reliable, packet); });
    impl_->guests.emplace(peer, Guest{std::move(link), std::move(address), impl_->clock + kHelloSeconds});
}

void RelayCore::Received(int peer, int channel, Span packet) {
    const auto found = impl_->guests.find(peer);
    if (found == impl_->guests.end()) return;
    Guest& guest = found->second;
    try {
        if (packet.size() > kLongestPacket) throw BrokenPacket();
        channel == kPayloadChannel ? impl_->PassPayload(guest, Reader(packet)) : impl_->Take(peer, guest, Reader(packet));
    } catch (const BrokenPacket&) {
        guest.broken++;
    }
    guest.bytes += packet.size();
    if (guest.broken >= kMostBrokenPackets || guest.bytes > kFloodBytes) impl_->Dismiss(guest, EndReason::RemovedByService);
    impl_->Flush(false);
}

void RelayCore::Lost(int peer) {
    const auto found = impl_->guests.find(peer);
    if (found == impl_->guests.end()) return;
    impl_->Unseat(found->second);
    impl_->guests.erase(found);
    impl_->Flush(false);
}

void RelayCore::Step(double seconds) {
    const double before = std::exchange(impl_->clock, impl_->clock + seconds);
    const auto isDue = [&](double every) { return std::floor(impl_->clock / every) != std::floor(before / every); };
    for (auto& [peer, guest] : impl_->guests) {
        impl_->Expire(guest);
        if (isDue(kFloodSeconds)) guest.bytes = 0;
    }
    if (isDue(kPingSeconds))
        for (Hosted& session : impl_->sessions) session.room.Ping(impl_->Milliseconds());
    impl_->Flush(isDue(kTickSeconds));
}

}  // namespace engine
