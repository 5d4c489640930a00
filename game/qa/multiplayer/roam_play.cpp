// Whole events in one line of a tour.
//     roam play Tag 2 5       with so many bots, for so many seconds, from the beacon to the fireworks. "to the end": as long
//                             as it lasts. With several players all take this step: the host starts it, the others join
// expect bots ahead in the results that are shown, a bot has won, alone or beside others, and half of them have points
//     expect bots score 10    all bots together have at least so many points
#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/net/session/session.h"
#include "game/modes/roam/event_catalog.h"
#include "game/qa/multiplayer/roam_events.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;
using Phase = FreeroamEventPhase;

template <class Test> Task<> WaitFor(Test test, const char* otherwise) {
    for (const double latest = Time::Unscaled() + 400; !test(); co_await NextFrame())
        if (Time::Unscaled() > latest) throw Error(otherwise);
}

// As the host, ends a phase early that nobody needs to watch.
void Hurry(double seconds) {
    if (RoamEvents().PhaseSecondsRemaining() > seconds) RoamEvents().HostSetPhaseSeconds(seconds);
}

Task<> Begin(FreeroamEventType type, int bots) {
    co_await WaitFor(
        [] {
            if (RoamEvents().Phase() == Phase::Results || RoamEvents().Phase() == Phase::Cooldown) Hurry(0);
            return RoamEvents().Phase() == Phase::Idle;
        },
        "The last event does not end");
    RoamEvents().HostSetBotFill(bots);
    RoamEvents().HostLaunchEvent(type);
    Hurry(0.5);
}

// roam play Tag 2 5; roam play Tag 7 to the end
Task<> PlayEvent(Words words) {
    const auto all = FreeroamEventCatalog::Implemented();
    const auto type = std::ranges::find(all, words.at(0), &FreeroamEventCatalog::MemberName);
    if (type == all.end() || words.size() < 3) throw ArgumentError("Say an event, how many bots, and how many seconds");
    const bool leads = RoamEvents().IsEventHost();
    if (leads) co_await Begin(*type, std::stoi(words[1]));
    co_await WaitFor([&] { return RoamEvents().Phase() == Phase::Joining && RoamEvents().EventType() == *type; },
                     "The event is not announced");
    RoamEvents().JoinActiveEvent();
    const auto everybody = [] {
        return RoamEvents().CountHumanParticipants() == int(RoamEvents().Network()->Session().Players().size());
    };
    co_await WaitFor([&] { return everybody() || RoamEvents().Phase() > Phase::Joining; }, "Not everybody could join");
    if (leads) Hurry(0.5);
    co_await WaitFor([] { return RoamEvents().Phase() == Phase::Countdown; }, "It does not count down");
    if (leads) Hurry(1.5);
    co_await WaitFor([] { return RoamEvents().Phase() == Phase::Active; }, "It does not begin");
    const int begun = RoamEvents().CurrentTick();
    if (words[2] != "to") {
        co_await GameSeconds(std::stof(words[2]));
        if (leads && RoamEvents().Phase() == Phase::Active) Hurry(0.2);
    }
    co_await WaitFor([] { return RoamEvents().Phase() == Phase::Results; }, "It does not end");
    RoamEvents().FireWinnerFireworks();
    Log::Info(fmt::format("{} lasted {:.0f} s", words[0], RoamEvents().Since(begun)));
    for (const EventParticipant& one : RoamEvents().GetStandingsSnapshot())
        Log::Info(fmt::format("{}: {}: score {}, standing {}, flags {}", words[0], RoamEvents().GetParticipantName(one),
                              one.score, one.standing, int(one.flags)));
}

// expect bots ahead
Task<> ExpectBotsAhead(Words) {
    const auto standings = RoamEvents().GetStandingsSnapshot();
    const auto isBot = [](const EventParticipant& one) { return one.IsBot(); };
    const auto bots = std::ranges::count_if(standings, isBot);
    // Whoever was thrown out stands below zero, whatever they had scored.
    const auto gotSomewhere = [](const EventParticipant& one) { return one.IsBot() && (one.score > 0 || one.standing > 0); };
    const auto scored = std::ranges::count_if(standings, gotSomewhere);
    const auto winner = RoamEvents().TryGetEventWinner();
    const auto ties = [&](const auto& one) { return isBot(one) && one.standing >= winner->standing; };
    if (!winner || std::ranges::none_of(standings, ties)) throw Error("No bot has won");
    if (scored * 2 < bots) throw Error(fmt::format("Only {} of {} bots got somewhere", scored, bots));
    co_return;
}

// expect bots score 10
Task<> ExpectBotsScore(Words words) {
    int score = 0;
    for (const EventParticipant& one : RoamEvents().GetStandingsSnapshot()) score += one.IsBot() ? one.score : 0;
    if (score < std::stoi(words.at(0))) throw Error(fmt::format("All bots together scored {}", score));
    co_return;
}

const TourStep play{"roam play", &PlayEvent}, ahead{"expect bots", &ExpectBotsAhead},
    score{"expect bots score", &ExpectBotsScore};

}  // namespace
}  // namespace game
