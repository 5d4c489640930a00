// Lets tours play free roam and its events, alone or with others. Needs the mode GameModeMultiplayerMainMenu.
//     roam 1 yard             to that arena of the career, in the session "yard": the first player opens it
//     roam choose 1 yard      the same, but stops at the map, where the player chooses a place
//     roam to 370 0           goes there, as by a tap on the map
//     roam to Anna            goes to that player, as by a tap on their truck there
//     roam event Tag 5        the host starts it on the spot, with so many bots, and joins. "now": nobody else can
//     roam join               takes part in the event that is announced, on any peer
//     roam phase Active       waits for that phase, on any peer
//     roam seconds 40         the host leaves the phase that is on so many seconds more, or less
//     roam score 1234         what the host has in the event that is on
//     roam view 30 14 28      shows the event's place from 30 degrees, 14 m above and 28 m away, until `follow truck`
//     autopilot on            plays for the player: drives up to events, and does there what a bot would do
//     autopilot keys          the same by real keys, or with "pad" by a controller: the event's button, too
#include <fmt/format.h>

#include <algorithm>
#include <optional>

#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/core/turns.h"
#include "engine/net/session/session.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/files/roam_places.h"
#include "game/levels/objects/level.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/freeroam_runner.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/qa/multiplayer/roam_events.h"
#include "game/qa/multiplayer/roam_hands.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;
using Phase = FreeroamEventPhase;

constexpr std::string_view kPhases[] = {"Idle", "Announce", "Joining", "Countdown", "Active", "Results", "Cooldown"};

template <class Test> Task<> WaitFor(Test test, const char* otherwise) {
    for (const double latest = Time::Unscaled() + 120; !test(); co_await NextFrame())
        if (Time::Unscaled() > latest) throw Error(otherwise);
}

// roam choose 1 yard; roam choose "Stunt Park" yard; also the name of a level that the player has built
Task<> Choose(Words words) {
    if (words.size() != 2) throw ArgumentError("Say an arena of the career, and a session");
    std::string id = std::atoi(words[0].c_str()) ? "LEGACY" : words[0];
    for (const RoamPlace& place : RoamPlace::All())  // a level that the player has built has an id of its own
        if (place.title == words[0]) id = place.levelId;
    FusionLauncher& launcher = *FusionUtility::Open().fusionLauncher;
    if (!launcher.networkRunner) launcher.SetupNetworkRunner();
    const FusionLauncher::LobbyCreateArgs lobby{
        .sessionName = words[1], .visibility = "PUBLIC", .gamemodeKey = "freeroam", .levelName = words[0], .levelID = id};
    const bool isNew = co_await launcher.JoinSession(words[1], "", {.quietGameNotFound = true});
    if (isNew) co_await launcher.CreateSession(lobby, true);
    co_await WaitFor([] { return FreeroamMap::opened; }, "The map does not open");
}

// roam 1 yard
Task<> Enter(Words words) {
    co_await Choose(std::move(words));
    auto& runner = dynamic_cast<MultiplayerFreeroamRunner&>(*MatchRunner::current);
    const int number = runner.Network()->Session().Local().number;
    if (const Level* const arena = Level::current.Get())
        runner.Spawn(RunPlace::Pose::On(*arena->spawnPoints[std::size_t(number) % arena->spawnPoints.size()]));
    else runner.Spawn({Ground::SnapToOpenGround({8.f * float(number), 0, 0}, {}), {}});
    co_await WaitFor([] { return NetworkTruck::local && NetworkTruck::LocalCarController()->isInit; }, "There is no truck");
}

// roam to 370 0
Task<> GoTo(Words words) {
    constexpr float kAbove = 100;
    const FreeroamMap* const map = Find::First<FreeroamMap>();
    if (!map) throw Error("There is no map");
    if (words.size() == 1) {
        for (const NetworkPlayer* const player : NetworkEntity::Players())
            if (player->Truck() && player->KnownName().Text() == words[0])
                co_return map->onTruck(player->Truck()->Network()->Id().raw);
        throw Error("Nobody of this name drives here");
    }
    if (words.size() != 2) throw ArgumentError("Say where, in metres to the east and the north");
    map->onPlace({std::stof(words[0]), kAbove, std::stof(words[1])});
    co_return;
}

// roam event Tag 5
Task<> StartEvent(Words words) {
    const auto all = FreeroamEventCatalog::Implemented();
    const auto type = std::ranges::find(all, words.at(0), &FreeroamEventCatalog::MemberName);
    if (type == all.end()) throw ArgumentError("There is no event " + words[0]);
    const auto isIdle = [] {  // ends the pause after an event, since nobody waits for it
        if (RoamEvents().Phase() == Phase::Cooldown) RoamEvents().HostSetPhaseSeconds(0);
        return RoamEvents().Phase() == Phase::Idle;
    };
    co_await Until(isIdle);
    RoamEvents().HostSetBotFill(words.size() > 1 ? std::stoi(words[1]) : 0);
    RoamEvents().HostLaunchEvent(*type);
    if (RoamEvents().Phase() != Phase::Announce) throw Error("Only the host can start an event");
    co_await Until([] { return RoamEvents().Phase() == Phase::Joining; });
    RoamEvents().JoinActiveEvent();
    // "now": joining ends at once, so nobody else gets in
    if (words.size() > 2 && words[2] == "now") RoamEvents().HostSetPhaseSeconds(1);
}

// roam join
Task<> JoinEvent(Words) {
    co_await WaitFor([] { return RoamEvents().Phase() == Phase::Joining; }, "No event can be joined");
    RoamEvents().JoinActiveEvent();
    co_await WaitFor([] { return RoamEvents().LocalIsParticipant(); }, "The host does not let him in");
}

// roam phase Active
Task<> WaitForPhase(Words words) {
    const auto wanted = std::ranges::find(kPhases, words.at(0));
    if (wanted == std::end(kPhases)) throw ArgumentError("There is no phase " + words[0]);
    for (const double latest = Time::Unscaled() + 400; RoamEvents().Phase() != Phase(wanted - kPhases); co_await NextFrame())
        if (Time::Unscaled() > latest) throw Error("It is still in " + std::string(kPhases[int(RoamEvents().Phase())]));
    for (const EventParticipant& one : RoamEvents().GetStandingsSnapshot())
        Log::Info(fmt::format("{}: score {}, standing {}, flags {}", RoamEvents().GetParticipantName(one), one.score,
                              one.standing, int(one.flags)));
}

// roam seconds 40
Task<> SetSeconds(Words words) {
    RoamEvents().HostSetPhaseSeconds(std::stod(words.at(0)));
    co_return;
}

// roam score 1234
Task<> SetScore(Words words) {
    FreeroamEvents& events = RoamEvents();
    EventParticipant self = events.TryGetLocalParticipant().value_or(EventParticipant());
    self.score = self.standing = std::stoi(words.at(0));
    events.SetParticipant(events.LocalSlot(), self);
    co_return;
}

// roam view 30 14 28
Task<> ViewEvent(Words words) {
    if (words.size() != 3) throw ArgumentError("Say degrees round the event, metres above it, and metres away");
    for (CameraBase* camera : Find::All<CameraBase>()) camera->SetEnabled(false);
    const Vec3 centre = RoamEvents().EventCenter();
    const Vec3 side = Quat::AngleAxis(std::stof(words[0]), Vec3::Up()) * Vec3::Forward();
    for (Camera* camera : Find::All<Camera>()) {
        if (!camera->Enabled() || camera->GetObject().Layer() == Layers::Index("UI")) continue;
        camera->GetTransform().SetPosition(centre + side * std::stof(words[2]) + Vec3::Up() * std::stof(words[1]));
        camera->GetTransform().LookAt(centre + Vec3::Up() * 2);
    }
    co_return;
}

// ---- Playing

std::optional<Subscription> playing;

void Play(BotPilot& pilot, RoamHands* hands) {
    TruckRoot* const truck = NetworkTruck::LocalCarController();
    if (!FreeroamEvents::current || !FreeroamEvents::current->Network() || !truck || !truck->isInit) return;
    FreeroamEvents& events = *FreeroamEvents::current;
    const auto self = events.TryGetLocalParticipant();
    EventModeBase* const mode = events.CurrentMode();
    const bool plays = self && mode && events.IsActive() && events.LocalIsParticipant();
    const bool comes = !self && events.EventBeaconActive();
    BotPilot::Pedals pedals;
    if (plays || comes)
        pedals = pilot.Drive(*truck, plays ? mode->GetBotTarget(events, *self) : BotTarget(events.EventCenter()).Stopping(),
                             Time::Delta());
    else pedals = BotPilot::Halt(*truck);
    if (hands) return hands->Do(pedals, plays, Time::Delta());
    if (pedals.rescue) truck->Respawn(true);
    truck->scriptInput = {
        .throttle = pedals.throttle, .brake = pedals.brake ? 1.f : 0.f, .steer = pedals.steering, .rearSteer = {}};
}

// autopilot on
Task<> Autopilot(Words words) {
    playing.reset();
    if (TruckRoot* const truck = NetworkTruck::LocalCarController()) truck->scriptInput = {};
    if (words.at(0) == "off") co_return;
    const auto hands = words[0] == "on" ? nullptr : std::make_shared<RoamHands>(words[0] == "pad");
    playing = Loop::Add(Turns::kPilots, [pilot = BotPilot(), hands]() mutable { Play(pilot, hands.get()); });
    co_return;
}

const TourStep enter{"roam", &Enter}, choose{"roam choose", &Choose}, goTo{"roam to", &GoTo},
    startEvent{"roam event", &StartEvent}, join{"roam join", &JoinEvent}, phase{"roam phase", &WaitForPhase},
    seconds{"roam seconds", &SetSeconds}, viewEvent{"roam view", &ViewEvent}, score{"roam score", &SetScore},
    autopilot{"autopilot", &Autopilot};

}  // namespace
}  // namespace game
