// Sends a relay random messages in random order. The relay must always know who plays where, and all players must agree on
// it.
#include <gtest/gtest.h>

#include <algorithm>

#include "tests/chance.h"
#include "tests/engine/app/session/ticket_maker.h"
#include "tests/engine/net/session/callers.h"

namespace engine {
namespace {

using wire::Topic;
using wire::Writer;

class Crowd {
public:
    explicit Crowd(std::mt19937& random)
        : random_(random),
          hasBackend_(Below(2)),
          all_(hasBackend_ ? RelaySettings{.ticketKey = Signer().PublicKey(), .guests = true} : RelaySettings()) {}

    void Act() {
        if (all_.callers.size() < 12 && Below(3) == 0) return Come();
        if (all_.callers.empty()) return;
        const int who = std::next(all_.callers.begin(), int(Below(all_.callers.size())))->first;
        switch (Below(14)) {
            case 0: return all_.HangUp(who);
            case 1: return Wait();
            case 2: return SendNonsense(who);
            case 3: return all_.Say(who, Topic::Kick, Writer().Player(Anybody()));
            case 4: return all_.Say(who, Topic::Master, Writer().Player(Anybody()));
            case 5: return all_.Say(who, Topic::Session, Writer().Number(Below(4) > 0).Properties(Properties()));
            case 6: return Spawn(who);
            case 7: return all_.Say(who, Topic::Despawn, Writer().Id(Thing()));
            case 8: return all_.Say(who, Topic::Authority, Writer().Id(Thing()).Number(Below(2)));
            case 9: return Call(who);
            case 10: return all_.Say(who, Topic::Kick, Writer().Player({}).Number(Below(200)).Text(Account()));
            case 11: return SendPayload(who);
            default: return Judge();
        }
    }

    // Compares what each player was told about their room: it must be the same for all.
    void Check() const {
        std::map<std::string, std::map<PlayerRef, const Callers::Caller*>> rooms;
        for (const auto& [number, caller] : all_.callers)
            if (all_.IsSeated(number))
                ASSERT_TRUE(rooms[caller.room.name].emplace(caller.player, &caller).second) << "two have one number";
        for (const auto& [name, players] : rooms)
            for (const auto& [player, caller] : players) {
                // In a world, one more seat is reserved for builders.
                const bool isWorld = hasBackend_ && !name.starts_with("match ");
                ASSERT_LE(players.size(), std::size_t(caller->room.mostPlayers + isWorld));
                std::set<PlayerRef> others;
                for (const auto& [other, there] : players)
                    if (other != player) others.insert(other);
                ASSERT_EQ(caller->others, others) << "in " << name;
                ASSERT_TRUE(players.contains(caller->master));
                ASSERT_EQ(caller->master, players.begin()->second->master);
            }
    }

private:
    uint32_t Below(std::size_t end) { return uint32_t(random_() % end); }
    PlayerRef Anybody() { return {int(Below(6))}; }
    NetworkId Thing() { return {(1 + Below(4)) * wire::kIdsPerJoin + Below(4)}; }

    SessionProperties Properties() {
        static constexpr const char* kCodes[] = {"AAAAA", "BBBBB"};
        SessionProperties all;
        if (Below(3) == 0) all.emplace("SessionVisibility", Below(2) ? "PRIVATE" : "PUBLIC");
        if (Below(3) == 0) all.emplace("JoinCode", kCodes[Below(2)]);
        return all;
    }

    static const TicketMaker& Signer() {
        static const TicketMaker signer;
        return signer;
    }
    const char* Account() {
        static constexpr const char* kAccounts[] = {"anna", "bert", "carl", "root"};
        return kAccounts[Below(4)];
    }
    // A ticket from the backend, for a world or only for matches. Some players have no account.
    std::string TicketFor(const std::string& world) {
        if (!hasBackend_ || Below(4) == 0) return "";
        static std::map<std::string, std::string> known;  // kept, since signing takes long
        const std::string account = Account(), leads = Below(2) ? "true" : "false";
        const std::string text = R"({"until":1e11,"id":")" + account + R"(","role":")" + (account == "root" ? "admin" : "") +
                                 R"(","session":")" + (Below(4) ? world : "beach") +
                                 R"(","version":"1","players":3,"leads":)" + leads + "}";
        std::string& ticket = known[text];
        return ticket.empty() ? ticket = Signer().Sign(text) : ticket;
    }

    void Come() {
        static constexpr const char *kNames[] = {"", "arena", "beach"}, *kKeys[] = {"", "a", "b", "c"};
        const int who = all_.Call("10.0.0." + std::to_string(Below(9)));
        if (Below(10) == 0) return all_.Say(who, Topic::Watch, Writer().Number(wire::kProtocol).Text("1"));
        const std::string name = kNames[Below(3)];
        static const SessionKey kSigners[2];
        const Callers::Wish wish{.name = name,
                                 .players = int(Below(5)),
                                 .key = kKeys[Below(4)],
                                 .properties = Properties(),
                                 .mayCreate = Below(4) > 0,
                                 .ticket = TicketFor(name),
                                 .signer = Below(10) ? nullptr : &kSigners[Below(2)]};  // rarely, since signing takes long
        all_.Say(who, Topic::Hello, Callers::Hello(wish));
        if (Below(4)) all_.Answer(who, wish);
    }

    void Judge() {
        for (auto& [number, caller] : all_.callers)
            if (!caller.knocks.empty()) {
                const uint32_t newcomer = caller.knocks.back();
                caller.knocks.pop_back();
                return all_.Say(number, Topic::Verdict, Writer().Number(newcomer).Number(Below(4) > 0));
            }
    }

    void Wait() {
        std::set<int> silent;
        for (const auto& [number, caller] : all_.callers)
            if (Below(3) == 0) silent.insert(number);
        all_.Pass(Below(8) ? Below(40) / 10.0 : 25, silent);
    }

    void Spawn(int who) {
        wire::Birth birth = {};
        birth.id = {all_.callers.at(who).join * wire::kIdsPerJoin + Below(4)};
        birth.path = "Truck";
        if (Below(2)) birth.input = Anybody();
        birth.staysVacant = Below(2), birth.withMaster = Below(3) == 0;
        Writer out = birth.Write();
        out.Number(2).Signed(1).Signed(2);
        all_.Say(who, Topic::Spawn, out);
    }

    void Call(int who) {
        wire::Call call = {};
        call.id = Thing(), call.to = To(Below(4)), call.player = Anybody(), call.arguments = AsBytes("hello");
        all_.Say(who, Topic::Call, call.Write());
    }

    void SendPayload(int who) {
        const Bytes payload(Below(wire::kLongestPayload + 10));
        all_.core.Received(who, wire::kPayloadChannel, Writer().Player(Anybody()).Data(payload).bytes);
    }

    // Sends messages of all kinds with a valid beginning, so that the relay reads on, and some that are completely random.
    void SendNonsense(int who) {
        Bytes noise(Below(40));
        for (std::byte& byte : noise) byte = std::byte(Below(3) ? Below(4) : Below(256));
        if (Below(3) == 0) return all_.Babble(noise);
        Writer packet;
        packet.Number(all_.callers.at(who).version - 1)
            .Number(0)
            .Number(1)
            .Number(2 * Below(uint32_t(wire::kLastTopic) + 2));
        if (Below(2)) packet.Number(noise.size());
        all_.core.Received(who, int(Below(2)), packet.Raw(noise).bytes);
    }

    std::mt19937& random_;
    const bool hasBackend_;  // whether a backend identifies players and names worlds
    Callers all_;
};

TEST(RelayTest, ByChanceAllAgreeOnWhoPlaysWhere) {
    ByChance(200, [](std::mt19937& random) {
        Crowd crowd(random);
        for (int step = 0; step < 400 && !testing::Test::HasFatalFailure(); step++) crowd.Act(), crowd.Check();
    });
}

}  // namespace
}  // namespace engine
