// Who wins a freestyle run? These play the one that has been entered, to its end, and log the points and the place:
//     play freestyle W        holds that key, or those keys, from start to end
//     play freestyle touch    the same with W, and a touch of A every five seconds
//     play freestyle pump     the same with W, let go for a moment every five seconds
//     play freestyle sway     the same with W, and with A and D in turns, four seconds each
//     play freestyle react    looks for ramps, steers, brakes, levels the truck in the air, all 0.2 s late
//     play freestyle sharp    the same 0.1 s late
// `tools/freestyles` sends them through all arenas. The same drivers play the event of free roam that is on:
//     play event W
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <deque>
#include <functional>
#include <memory>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/input/device.h"
#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/levels.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/roam/bot_pilot.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_mode.h"
#include "game/qa/driving/player_truck.h"
#include "game/qa/multiplayer/roam_events.h"

using namespace engine;

namespace game {
namespace {

constexpr double kLook = 0.1;  // seconds from one decision to the next

// Drives over whatever is high enough to jump from, and lands on the wheels. Lying, it lets go, then rocks the truck upright.
class Reacting {
public:
    explicit Reacting(int late) : fingers_(std::size_t(late)) {}  // in decisions

    std::string Decide(const TruckRoot& truck) {
        fingers_.push_back(Wanted(truck));
        std::string keys = fingers_.front();
        fingers_.pop_front();
        return keys;
    }

private:
    std::string Wanted(const TruckRoot& truck) {
        const TrickMachine& tricks = *truck.trickController;
        const float up = truck.GetTransform().Up().y;
        if (tricks.allWheelsOffGround && !tricks.onGroundBody) return Land(truck);
        if (up > 0.3f) lies_ = 0;
        else if (++lies_ > 40) return lies_ = 0, "R";
        else return lies_ % 12 < 3 ? "" : lies_ % 24 < 12 ? "WA" : "WD";
        return Drive(truck);
    }

    // By where the truck will have turned when the fingers have followed. Once it is half over, the rest of a flip is shorter.
    static std::string Land(const TruckRoot& truck) {
        constexpr float kAhead = 0.45f, kCalm = 5;  // seconds, degrees
        const Transform& at = truck.GetTransform();
        const Vec3 spin = at.DirectionToLocal(truck.chassis->Spin()) / kRadians;
        const float nose = std::atan2(at.Forward().y, at.Up().y) / kRadians - spin.x * kAhead;
        const float lean = std::atan2(-at.Right().y, at.Up().y) / kRadians - spin.z * kAhead;
        const bool flips = spin.x < -60 && nose > 60;
        std::string keys = flips || nose < -kCalm ? "W" : nose > kCalm ? "S" : "";
        if (std::abs(lean) > kCalm) keys += lean < 0 ? 'A' : 'D';
        return keys;
    }

    std::string Drive(const TruckRoot& truck) {
        const Vec3 here = truck.GetTransform().Position();
        if (Time::Now() > goalUntil_ || Distance(here, goal_) < 8) ChooseGoal(truck);
        const BotPilot::Pedals pedals = pilot_.Drive(truck, BotTarget(goal_).Ramming(), float(kLook));
        if (pedals.rescue) return "R";
        std::string keys = pedals.brake ? "S" : pedals.throttle > 0.5f ? "W" : "";
        if (std::abs(pedals.steering) > 0.25f) keys += pedals.steering < 0 ? 'A' : 'D';
        return keys;
    }

    // The highest of some places in reach that need little steering; stands are higher than any ramp.
    void ChooseGoal(const TruckRoot& truck) {
        constexpr float kNear = 20, kHighest = 6;  // metres
        const Transform& at = truck.GetTransform();
        const uint32_t ground = Layers::Mask({"Ground", "Backflip"});
        float best = -10;
        for (int i = 0; i < 40; i++) {
            const Vec3 place{dice_.Range(-80.f, 80.f), 0, dice_.Range(-42.f, 42.f)};
            const auto hit = Physics::Raycast({place + Vec3::Up() * 40, -Vec3::Up()}, 60,
                                              {.layers = ground, .except = &truck.GetObject()});
            if (!hit || hit->point.y > kHighest) continue;
            const Vec3 way = hit->point - at.Position();
            const float distance = Length(way), worth = hit->point.y + 2 * Dot(way, at.Forward()) / distance;
            if (distance < kNear || worth <= best) continue;
            best = worth;
            goal_ = hit->point;
        }
        goalUntil_ = Time::Now() + 8;
    }

    Random dice_{7};
    BotPilot pilot_;
    std::deque<std::string> fingers_;
    Vec3 goal_;
    double goalUntil_ = 0;
    int lies_ = 0;  // decisions
};

bool IsFifthSecond(double since) { return std::fmod(since, 5) >= 5 - 2 * kLook; }

// Presses keys for as long as the player may drive.
Task<> Press(std::string driver, std::function<bool()> drives) {
    const auto keyboard = Keyboard::Add("FreestyleDriver");
    for (const double latest = Time::Now() + 30; !drives(); co_await NextFrame())
        if (Time::Now() > latest) throw Error("The run doesn't begin");

    Reacting reacting(driver == "sharp" ? 1 : 2);
    for (const double start = Time::Now(); drives();) {
        std::string keys = driver;
        if (keys == "react" || keys == "sharp") keys = reacting.Decide(PlayerTruck());
        else if (keys == "touch") keys = IsFifthSecond(Time::Now() - start) ? "WA" : "W";
        else if (keys == "pump") keys = IsFifthSecond(Time::Now() - start) ? "" : "W";
        else if (keys == "sway") keys = std::fmod(Time::Now() - start, 8) < 4 ? "WA" : "WD";
        List<Key> down;
        for (const char key : keys) down.push_back(Key(int(Key::A) + key - 'A'));
        keyboard->Queue(down);
        for (const double next = Time::Now() + kLook; drives() && Time::Now() < next;) co_await NextFrame();
    }
    keyboard->Remove();
}

Task<> PlayFreestyle(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say keys, touch, pump, sway, react or sharp");
    const int level = LevelAsset::current->oid;
    co_await Press(words[0], [] {
        const InputiPhone* const hands = InputiPhone::instance;
        return hands && hands->allowInput && PlayerTruck().inputController.get() == hands;
    });
    const auto result = Database::GetFreestyleScore(level);  // none: no points
    Log::Info(fmt::format("[freestyle] {} arena {} truck {} points {} place {}", words[0], level,
                          PlayerTruck().truckInfo->oid, result ? result->points : 0, result ? result->position : 12));
}

Task<> PlayEvent(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say keys, touch, pump, sway, react or sharp");
    const FreeroamEvents& events = RoamEvents();
    co_await Press(words[0], [&events] { return events.IsActive() && events.LocalIsParticipant(); });
    const auto self = events.TryGetLocalParticipant();
    const auto standings = events.GetStandingsSnapshot();
    if (!self) throw Error("The player has left the event");
    std::string all;
    for (const EventParticipant& one : standings) all += fmt::format(" {}", one.standing);
    const auto ahead = std::ranges::count_if(standings, [&](const auto& one) { return one.standing > self->standing; });
    Log::Info(fmt::format("[event] {} {} truck {} points {} place {} of{}",
                          FreeroamEventCatalog::MemberName(events.EventType()), words[0], PlayerTruck().truckInfo->oid,
                          self->standing, ahead + 1, all));
}

const TourStep play{"play freestyle", &PlayFreestyle}, playEvent{"play event", &PlayEvent};

}  // namespace
}  // namespace game
