// A player who says anything to the others, as no game of ours would. Nobody may be harmed by it.
//     lie 10           makes calls and sends data for so many seconds
//     lie as host 10   leads the session: all that the others take from its leader alone is at its worst, too
//     lie as host 10 NetworkTruck   only about what has this in its name
//     lie as host 10 Runner state   only in its state: calls soon end a match, and with it all other lies
//     lie in words Callme 4   writes nothing but this wherever a text could be
//     lie about hits 4   in a mode of the players' own, says that this player's truck is hit ten times in each frame
//     lie in building       sends what this player has built, whether or not they may build now
//     lie about end         ends a match's results, as only the host may
// GRAVELMAW_LIES=8 picks other lies.
#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <random>

#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/net/session/peer.h"
#include "engine/scene/find.h"
#include "game/editor/scopes/scene_scopes.h"
#include "game/modes/match/scripted/scripted_runner.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/session/reliable_data.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/screens/rooms/drag_board.h"
#include "game/screens/rooms/match_board.h"

using namespace engine;

namespace game {
namespace {

constexpr uint32_t kWorst[] = {0,          1,          2,          3,          7,          8,         255,
                               0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0x7F7FFFFF, 0x7FC00000, 0x42C80000};
constexpr std::size_t kPayload = 1000;  // bytes; the relay disconnects whoever sends more
constexpr std::array kTargets = {To::Authority, To::All, To::Others, To::One};

const char* EnvironmentOr(const char* name, const char* otherwise) {
    const char* const value = std::getenv(name);
    return value ? value : otherwise;
}

class Liar {
public:
    std::string word;  // the only text that they write; empty: any

    // Calls functions of the session's objects. The relay disconnects players who send much more than this.
    void Lie(bool asHost, const std::string& about, bool onlyState = false) {
        List<NetworkObject*> all;
        for (NetworkObject* object : Find::All<NetworkObject>())
            if (object->Name().contains(about)) all.push_back(object);
        if (all.empty()) throw InvalidOperation("There is nobody to lie to");
        for (int i = 0; i < 12; i++) {
            Replica* const replica = Replica::Of(*all[Below(uint32_t(all.size()))]);
            if (!replica) continue;
            if (onlyState) {
                if (replica->IsMine()) Write(*replica);
                continue;
            }
            Call(*replica);
            if (!asHost) continue;
            if (replica->IsMine()) Write(*replica);
            if (!Below(10)) SendRecord(*replica);
            if (!Below(40)) Spawn(*replica);
            if (!Below(60)) ChangeProperties(replica->peer.session);
        }
    }

private:
    uint32_t Below(uint32_t end) { return uint32_t(random_()) % end; }
    uint32_t Word() { return Below(3) ? kWorst[Below(std::size(kWorst))] : uint32_t(random_()); }
    std::string Text() { return !word.empty() ? word : std::string(Below(9) ? Below(40) : Below(250), char(Below(256))); }

    // Writes state to others: counts, indexes, places, endless texts. The liar's own game keeps the true state.
    void Write(Replica& to) {
        const auto words = uint32_t(to.truth->Words().size());
        wire::Writer out;
        out.Id(to.birth.id);
        for (uint32_t at = 0, skipped = 0; at < words; at += skipped + 1) {
            skipped = Below(std::max(words / 3, 2u));
            if (at + skipped >= words) break;
            out.Number(skipped).Signed(int32_t(Word()));
        }
        to.peer.Say(wire::Topic::Words, out);
    }

    // Sends a record of any kind about an object that the others know: a genuine one with some bytes changed, or cut off.
    void SendRecord(Replica& about) {
        const auto type = ReliableDataType(1 + Below(uint32_t(ReliableDataType::LevelDamage)));
        Bytes record;
        const NetworkTruck* const truck = about.Bound() ? about.Bound()->Get<NetworkTruck>() : nullptr;
        const auto genuine = truck ? truck->TryGetCachedSpawnPayload() : std::nullopt;
        if (genuine && Below(2)) record = SerializeSpawnPayload(*genuine);
        if (type == ReliableDataType::ScriptUi)
            record = {std::byte{1}, std::byte(about.peer.local.number), {}, {}, {}, std::byte(Below(4))};
        for (uint32_t left = Below(60); left && !genuine; left--) {
            const uint32_t word = Below(2) ? Word() : Below(30);
            const Span bytes = std::as_bytes(std::span(&word, 1));
            record.insert(record.end(), bytes.begin(), bytes.begin() + 1 + Below(4));
        }
        for (uint32_t left = Below(12); left && !record.empty(); left--)
            record[Below(uint32_t(record.size()))] = std::byte(Word());
        if (!Below(4)) record.resize(Below(uint32_t(record.size()) + 1));
        const int revision = Below(3) ? int(Below(4)) : int(Word());
        FusionUtility::instance->fusionLauncher->SendReliableDataSetToAll(
            WrapReliablePayload(about.birth.id, revision, record), type);
    }

    void Spawn(Replica& like) {
        static constexpr const char* kPaths[] = {
            "Multiplayer/NetworkPlayer", "Multiplayer/SessionInfo", "UI/FreeroamMap",
            "../../../etc/passwd",       "Chassis/monster",         "Events/NetworkEventProp"};
        Peer& peer = like.peer;
        wire::Birth birth = like.birth;
        birth.id = {like.birth.id.raw / wire::kIdsPerJoin * wire::kIdsPerJoin + wire::kIdsPerJoin / 2 + spawned_++};
        if (!birth.path.empty() && Below(2)) birth.path = kPaths[Below(std::size(kPaths))];
        birth.position = {std::bit_cast<float>(Word()), std::bit_cast<float>(Word()), 0};
        birth.rotation = {std::bit_cast<float>(Word()), 0, 0, std::bit_cast<float>(Word())};
        birth.input = {int(Below(9))};
        wire::Writer out = birth.Write();
        const std::size_t words = like.truth->Words().size() + (Below(4) ? 0 : 1);
        out.Number(words);
        for (std::size_t i = 0; i < words; i++) out.Signed(int32_t(Below(3) ? 0 : Word()));
        peer.Say(wire::Topic::Spawn, out);
    }

    void ChangeProperties(NetworkSession& session) {
        static constexpr const char* kKeys[] = {"LevelName",  "LevelID",  "RunMode",       "GameModeKey",
                                                "MaxPlayers", "JoinCode", "ActivePlayers", "SessionVisibility"};
        const SessionProperty worst = Below(2) ? SessionProperty(int(Word())) : SessionProperty(Text());
        session.SetProperties({{kKeys[Below(std::size(kKeys))], worst}});
    }

    Bytes Arguments() {
        detail::Arguments all;
        for (uint32_t left = Below(10); left; left--) {
            const uint32_t word = Word();
            if (Below(this->word.empty() ? 6 : 2)) all.Put(std::span(&word, 1));
            else all.Put(AsBytes(Text()));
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

    std::mt19937 random_{unsigned(std::atoi(EnvironmentOr("GRAVELMAW_LIES", "7")))};
    uint32_t spawned_ = 0;
};

Task<> Lie(std::vector<std::string> words, bool asHost) {
    Liar liar;
    for (const double end = Time::Now() + std::stod(words.at(0)); Time::Now() < end; co_await NextFrame())
        liar.Lie(asHost, words.size() > 1 ? words[1] : "", words.size() > 2 && words[2] == "state");
}

Task<> LieInWords(std::vector<std::string> words) {
    Liar liar;
    liar.word = words.at(0);
    NetworkSession& session = *FusionUtility::Runner();
    for (const char* key : {"SessionName", "LevelName", "JoinCode", "Region"}) session.SetProperties({{key, liar.word}});
    NetworkPlayer::local->username = liar.word;
    for (const double end = Time::Now() + std::stod(words.at(1)); Time::Now() < end; co_await NextFrame())
        liar.Lie(false, "");
}

Task<> LieAboutHits(std::vector<std::string> words) {
    constexpr uint32_t kReportHit = 5;  // the number of the call that reports a hit, after the calls that all matches have
    constexpr int kSlots = 3, kResets = 3, kEachFrame = 10;
    Replica* const match = Replica::Of(*Find::First<ScriptedMultiplayerRunner>()->Network());
    for (const double end = Time::Now() + std::stod(words.at(0)); Time::Now() < end; co_await NextFrame())
        for (int i = 0; i < kSlots * kResets * kEachFrame; i++) {
            // who was hit, by whom, how hard, and since which reset; others accept it only for this player's own slot
            detail::Arguments hit;
            for (const int word : {i % kSlots, (i + 1) % kSlots, std::bit_cast<int>(5.f), 1 + i / kSlots % kResets})
                detail::Argument<int>::Put(word, hit);
            match->peer.Say(wire::Topic::Call,
                            wire::Call{match->birth.id, 0, kReportHit, To::Authority, {}, false, hit.bytes}.Write());
        }
}

// Presses the button that only the host sees.
Task<> LieAboutTheEnd(std::vector<std::string>) {
    if (const auto* const drag = Find::First<DragBoard>()) drag->onContinue();
    else Find::First<MultiplayerMatchBoard>()->onContinue();
    co_return;
}

Task<> LieInBuilding(std::vector<std::string>) {
    BuildDirector::instance->PushChanges(BuildSceneScopes::TakeLocalChanges());
    co_return;
}

const TourStep lieInBuilding{"lie in building", &LieInBuilding};
const TourStep lieAboutHits{"lie about hits", &LieAboutHits};
const TourStep lieAboutTheEnd{"lie about end", &LieAboutTheEnd};
const TourStep lieInWords{"lie in words", &LieInWords};
const TourStep lie{"lie", [](std::vector<std::string> words) { return Lie(std::move(words), false); }};
const TourStep lieAsHost{"lie as host", [](std::vector<std::string> words) { return Lie(std::move(words), true); }};

}  // namespace
}  // namespace game
