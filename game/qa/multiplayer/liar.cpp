// A player who says anything to the others, as no game of ours would: "lie 10", for so many seconds. What he calls stands in
// the log. Nobody may be harmed by it.
#include <algorithm>
#include <array>
#include <random>

#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/net/session/peer.h"
#include "engine/scene/find.h"
#include "game/multiplayer/session/reliable_data.h"

using namespace engine;

namespace game {
namespace {

constexpr uint32_t kWorst[] = {0,          1,          2,          3,          7,          8,         255,
                               0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0x7F7FFFFF, 0x7FC00000, 0x42C80000};
constexpr std::size_t kPayload = 1000;  // bytes. The relay sends those away who say more
constexpr std::array kTargets = {To::Authority, To::All, To::Others, To::One};

class Liar {
public:
    // To objects of the session. Who says much more is sent away by the relay.
    void Lie() {
        const List<NetworkObject*> all = Find::All<NetworkObject>();
        if (all.empty()) throw InvalidOperation("There is nobody to lie to");
        for (int i = 0; i < 12; i++)
            if (Replica* const replica = Replica::Of(*all[Below(uint32_t(all.size()))])) Call(*replica);
    }

private:
    uint32_t Below(uint32_t end) { return uint32_t(random_()) % end; }

    Bytes Arguments() {
        detail::Arguments all;
        for (uint32_t left = Below(10); left; left--) {
            const uint32_t word = Below(3) ? kWorst[Below(std::size(kWorst))] : uint32_t(random_());
            if (Below(6)) all.Put(std::span(&word, 1));
            else all.Put(AsBytes(std::string(Below(9) ? Below(40) : Below(900), char(Below(256)))));
        }
        return all.bytes;
    }

    void Call(Replica& to) {
        const Bytes arguments = Arguments();
        const List<PlayerRef> players = to.peer.session.Players();
        const PlayerRef target = players.empty() ? PlayerRef() : players[Below(uint32_t(players.size()))];
        to.peer.Say(wire::Topic::Call,
                    wire::Call{to.birth.id, Below(6), Below(20), kTargets[Below(4)], target, false, arguments}.Write());
        if (target && target != to.peer.local && !Below(8))
            to.peer.SendPayload(target, Span(arguments).first(std::min(arguments.size(), kPayload)));
    }

    std::mt19937 random_{7};
};

Task<> LieFor(std::vector<std::string> words) {
    Liar liar;
    for (const double end = Time::Now() + std::stod(words.at(0)); Time::Now() < end; co_await NextFrame()) liar.Lie();
}

const TourStep lie{"lie", &LieFor};

}  // namespace
}  // namespace game
