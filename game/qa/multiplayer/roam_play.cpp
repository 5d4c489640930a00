// Whole events in one line of a tour, and pictures of them.
//     roam play Tag 2 5       with so many bots, for so many seconds, from the beacon to the fireworks. "to the end": as long
//                             as it lasts. With several players all take this step: the host starts it, the others join
//     roam watch FILE 20      for so many seconds of the event that is on, keeps the player's view at its liveliest moment
//     expect bots ahead       among the results that are shown: bots have won, and most of them got somewhere
#include <fmt/format.h>

#include <algorithm>
#include <optional>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/net/session/session.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/scene/transform.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/freeroam_events.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;
using Phase = FreeroamEventPhase;

FreeroamEvents& Events() {
    if (!FreeroamEvents::current) throw Error("The player is not in free roam");
    return *FreeroamEvents::current;
}

template <class Test> Task<> WaitFor(Test test, const char* otherwise) {
    for (const double latest = Time::Unscaled() + 400; !test(); co_await NextFrame())
        if (Time::Unscaled() > latest) throw Error(otherwise);
}

// As the host: ends what nobody needs to watch.
void Hurry(double seconds) {
    if (Events().PhaseSecondsRemaining() > seconds) Events().HostSetPhaseSeconds(seconds);
}

Task<> Begin(FreeroamEventType type, int bots) {
    co_await WaitFor(
        [] {
            if (Events().Phase() == Phase::Results || Events().Phase() == Phase::Cooldown) Hurry(0);
            return Events().Phase() == Phase::Idle;
        },
        "The last event does not end");
    Events().HostSetBotFill(bots);
    Events().HostLaunchEvent(type);
    Hurry(0.5);
}

// roam play Tag 2 5; roam play Tag 7 to the end
Task<> PlayEvent(Words words) {
    const auto all = FreeroamEventCatalog::Implemented();
    const auto type = std::ranges::find(all, words.at(0), &FreeroamEventCatalog::MemberName);
    if (type == all.end() || words.size() < 3) throw ArgumentError("Say an event, how many bots, and how many seconds");
    const bool leads = Events().IsEventHost();
    if (leads) co_await Begin(*type, std::stoi(words[1]));
    co_await WaitFor([&] { return Events().Phase() == Phase::Joining && Events().EventType() == *type; },
                     "The event is not announced");
    Events().JoinActiveEvent();
    const auto everybody = [] {
        return Events().CountHumanParticipants() == int(Events().Network()->Session().Players().size());
    };
    co_await WaitFor([&] { return everybody() || Events().Phase() > Phase::Joining; }, "Not everybody could join");
    if (leads) Hurry(0.5);
    co_await WaitFor([] { return Events().Phase() == Phase::Countdown; }, "It does not count down");
    if (leads) Hurry(1.5);
    co_await WaitFor([] { return Events().Phase() == Phase::Active; }, "It does not begin");
    if (words[2] != "to") {
        co_await GameSeconds(std::stof(words[2]));
        if (leads && Events().Phase() == Phase::Active) Hurry(0.2);
    }
    co_await WaitFor([] { return Events().Phase() == Phase::Results; }, "It does not end");
    Events().FireWinnerFireworks();
    for (const EventParticipant& one : Events().GetStandingsSnapshot())
        Log::Info(fmt::format("{}: {}: score {}, standing {}, flags {}", words[0], Events().GetParticipantName(one),
                              one.score, one.standing, int(one.flags)));
}

// expect bots ahead
Task<> ExpectBotsAhead(Words) {
    const auto standings = Events().GetStandingsSnapshot();
    const auto isBot = [](const EventParticipant& one) { return one.IsBot(); };
    const auto bots = std::ranges::count_if(standings, isBot);
    const auto scored = std::ranges::count_if(standings, [&](const auto& one) { return isBot(one) && one.standing > 0; });
    const auto winner = Events().TryGetEventWinner();
    if (!winner || !winner->IsBot()) throw Error("No bot has won");
    if (scored * 2 < bots) throw Error(fmt::format("Only {} of {} bots got somewhere", scored, bots));
    co_return;
}

// ---- The liveliest moment

// Tells how much goes on in the player's view: trucks near by, what the event is about, and what just happened.
class Liveliness {
public:
    Liveliness() {
        heard_ = Events().onModeFx.Add([this](Vec3 at) { happened_ = at, when_ = Time::Now(); });
    }

    double Now() const {
        const Camera* const camera = Generator::Cameras::CurrentRenderCamera();
        const TruckRoot* const own = NetworkTruck::LocalCarController();
        if (!camera || !own) return 0;
        FreeroamEvents& events = Events();
        double sum = 0;
        for (const int slot : events.JoinedSlots()) {
            const auto one = *events.TryGetParticipant(slot);
            if (const auto truck = events.IsLocal(one) ? std::nullopt : events.TruckOf(one))
                sum += 0.35 * InView(*camera, truck->position);
        }
        const auto self = events.TryGetLocalParticipant();
        EventModeBase* const mode = events.CurrentMode();
        if (const auto goal = self && mode ? mode->NavPoint(events, *self) : std::nullopt) sum += 2 * InView(*camera, *goal);
        const double age = Time::Now() - when_;
        if (age > 0.15 && age < 0.9) sum += 2.5 * InView(*camera, happened_);
        const Transform& truck = own->GetTransform();
        constexpr float kLeast = 7;  // metres from the camera: nearer, there is something behind it
        if (InView(*camera, truck.Position()) == 0 || camera->ToView(truck.Position()).z < kLeast) return 0.01 * sum;
        return truck.Up().y > 0.7f ? sum : sum * 0.4;
    }

private:
    // 1 where it is as near as the player's truck, 0 where it is not seen.
    static double InView(const Camera& camera, Vec3 point) {
        constexpr float kNear = 12;
        const Vec3 at = camera.ToView(point + Vec3::Up());
        if (at.z < 4 || at.x < 0.12f || at.x > 0.88f || at.y < 0.12f || at.y > 0.85f) return 0;
        const Vec3 eye = camera.GetTransform().Position(), way = point + Vec3::Up() - eye;
        if (!Ground::HasFreeView(point, -Normalise(way), Length(way))) return 0;
        return std::min(kNear / at.z, 1.f);
    }

    Subscription heard_;
    Vec3 happened_;
    double when_ = -kInfinity;
};

// roam watch tag.png 20
Task<> WatchEvent(Words words) {
    if (words.size() != 2) throw ArgumentError("Say a file and how many seconds");
    constexpr double kLeast = 0.05, kBetter = 1.15;  // or too many pictures would be drawn for nothing
    const Liveliness liveliness;
    double best = 0;
    std::optional<Image> kept;
    co_await GameSeconds(2);  // until the camera has found its place
    for (const double end = Time::Now() + std::stod(words[1]); Time::Now() < end && Events().IsActive();
         co_await NextFrame()) {
        const double now = liveliness.Now();
        if (kept && now < best * kBetter + kLeast) continue;
        best = now;
        kept = co_await Graphics::Capture();
    }
    if (!kept) throw Error("No event is on");
    Log::Info(fmt::format("The liveliest moment has {:.2f}", best));
    Files::Replace(words[0], WritePng(*kept));
}

const TourStep play{"roam play", &PlayEvent}, watch{"roam watch", &WatchEvent}, ahead{"expect bots", &ExpectBotsAhead};

}  // namespace
}  // namespace game
