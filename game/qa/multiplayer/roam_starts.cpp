// Looks whether events can begin where the player is.
//     expect fair starts      each event's eight trucks would stand apart, upright, and on the ground. Only for the host
//     expect held start       the player's truck stays on its spot in the countdown that comes
#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "engine/scene/transform.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/start_places.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/qa/multiplayer/roam_events.h"

using namespace engine;

namespace game {
namespace {

using Phase = FreeroamEventPhase;

// What is wrong with the places of an event that is set up.
std::string FaultOf(const FreeroamEvents& events, const EventModeBase& mode) {
    constexpr int kTrucks = 8;
    constexpr float kApart = 4, kHighest = 12, kSteepest = 0.8f;
    std::vector<Vec3> places;
    std::string faults;
    for (int i = 0; i < kTrucks; i++) {
        const Vec3 place = StartPlaceOf(mode, events, i, kTrucks).position;
        for (std::size_t k = 0; k < places.size(); k++)
            if (const float apart = Distance(places[k], place); apart < kApart)
                faults += fmt::format(" {} and {} are {:.1f} m apart;", k, i, apart);
        const auto below = Ground::Below(place, 1);
        if (!below || below->normal.y < kSteepest) faults += fmt::format(" {} is on no ground, or a steep one;", i);
        const float above = place.y - events.StartAnchor().y;
        if (std::abs(above) > kHighest) faults += fmt::format(" {} is {:.1f} m above the others;", i, above);
        places.push_back(place);
    }
    return faults;
}

Task<> ExpectFairStarts(std::vector<std::string>) {
    FreeroamEvents& events = RoamEvents();
    int bad = 0;
    for (const FreeroamEventType type : FreeroamEventCatalog::Implemented()) {
        while (events.Phase() != Phase::Idle) {
            events.HostSetPhaseSeconds(0);
            co_await NextFrame();
        }
        events.HostSetBotFill(7);
        events.HostLaunchEvent(type);
        EventModeBase& mode = *events.CurrentMode();
        mode.Setup(events);
        // not checked for this event, which takes place on a deck high above the ground
        const std::string faults = type == FreeroamEventType::PropHunt ? "" : FaultOf(events, mode);
        mode.Cleanup(events);
        if (faults.empty()) continue;
        Log::Info(fmt::format("{}:{}", FreeroamEventCatalog::MemberName(type), faults));
        bad++;
    }
    if (bad) throw Error(fmt::format("{} events begin badly here", bad));
}

Task<> ExpectHeldStart(std::vector<std::string>) {
    constexpr float kSettles = 1, kStill = 0.4f;  // seconds after the truck was placed; metres that it may move from then on
    while (RoamEvents().Phase() != Phase::Countdown) co_await NextFrame();
    co_await GameSeconds(kSettles);
    const Transform& truck = NetworkTruck::local->GetTransform();
    const Vec3 place = truck.Position();
    while (RoamEvents().Phase() == Phase::Countdown) co_await NextFrame();
    if (const float rolled = EventModeBase::DistXZ(place, truck.Position()); rolled > kStill)
        throw Error(fmt::format("The truck rolled {:.1f} m before GO", rolled));
}

const TourStep starts{"expect fair starts", &ExpectFairStarts}, held{"expect held start", &ExpectHeldStart};

}  // namespace
}  // namespace game
