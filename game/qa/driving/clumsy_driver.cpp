#include "game/qa/driving/clumsy_driver.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/physics/body.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/level.h"
#include "game/qa/driving/player_truck.h"

using namespace engine;

namespace game {
namespace {

constexpr float kForesight = 0.4f;       // seconds that the driver looks ahead, since the truck goes on turning
constexpr float kThere = 14;             // metres from a place at which the driver has reached it
constexpr float kStraight = 10;          // degrees that the driver doesn't correct
constexpr float kFast = 55, kSlow = 20;  // km/h ahead, and in a bend
constexpr float kStuck = 4;              // km/h
constexpr int kPatient = 15;             // decisions without getting anywhere before backing off
constexpr double kPatience = 40;         // seconds for one place

}  // namespace

ClumsyDriver::ClumsyDriver() : keyboard_(Keyboard::Add("ClumsyDriver")) {}
ClumsyDriver::~ClumsyDriver() { keyboard_->Remove(); }

void ClumsyDriver::Look(Vec3 goal) {
    Fingers& next = coming_[std::size_t(decision_++) % coming_.size()];
    Press(next);
    next = Decide(PlayerTruck(), goal);
}

ClumsyDriver::Fingers ClumsyDriver::Decide(const TruckRoot& truck, Vec3 goal) {
    stuck_ = truck.veloKmh < kStuck ? stuck_ + 1 : std::min(stuck_, 0);
    if (stuck_ > kPatient) stuck_ = -kPatient;
    const Fingers ahead = Steer(truck, goal);
    if (stuck_ >= 0) return ahead;
    stuck_++;
    return {.left = ahead.right, .right = ahead.left, .brake = true};  // backs off
}

ClumsyDriver::Fingers ClumsyDriver::Steer(const TruckRoot& truck, Vec3 goal) {
    const Vec3 way = truck.GetTransform().PointToLocal(goal);
    const float turning = truck.chassis->Spin().y / kRadians;
    const float aside = std::atan2(way.x, way.z) / kRadians - turning * kForesight;
    const float speed = std::fabs(aside) > 3 * kStraight ? kSlow : kFast;
    return {.left = aside<-kStraight, .right = aside> kStraight,
            .throttle = truck.veloKmh<speed, .brake = truck.veloKmh> speed + 15};
}

void ClumsyDriver::Press(const Fingers& fingers) {
    List<Key> keys;
    if (fingers.left) keys.push_back(Key::A);
    if (fingers.right) keys.push_back(Key::D);
    if (fingers.throttle) keys.push_back(Key::W);
    if (fingers.brake) keys.push_back(Key::S);
    keyboard_->Queue(keys);
}

namespace {

// drive truck PLACE...: to each of these in turn
Task<> Drive(std::vector<std::string> places) {
    ClumsyDriver driver;
    const double start = Time::Now();
    for (const std::string& name : places) {
        const SceneObject* place = Find::ByName(name);
        if (!place) throw Error("There is no place " + name);
        const Vec3 goal = place->GetTransform().Position();
        const double latest = Time::Now() + kPatience;
        while (Distance(PlayerTruck().GetTransform().Position(), goal) > kThere) {
            if (Time::Now() > latest) throw Error("The driver does not reach " + name);
            driver.Look(goal);
            co_await GameSeconds(ClumsyDriver::kLook);
        }
    }
    Log::Info(fmt::format("The driver came round in {:.1f} s", Time::Now() - start));
}

// drive lane: to the finish of the player's lane in an arena
Task<> DriveLane(std::vector<std::string>) {
    constexpr float kAhead = 13;  // metres, beyond what the lane says
    if (!Level::current || !Level::current->player) throw Error("There is no lane");
    const Ref<RacingLine> line = Level::current->player->racingLine;
    ClumsyDriver driver;
    const double start = Time::Now(), latest = start + 2 * kPatience;
    while (line && !line->finished) {
        if (Time::Now() > latest) throw Error("The driver does not reach the finish");
        driver.Look(line->GetLookAheadPoint(PlayerTruck().GetTransform().Position(), kAhead));
        co_await GameSeconds(ClumsyDriver::kLook);
    }
    if (line)
        Log::Info(fmt::format("The driver took {:.1f} s for {:.0f} m", Time::Now() - start,
                              line->GetPreFinishLinePath(line->looped).Length()));
}

const TourStep drive{"drive truck", &Drive}, driveLane{"drive lane", &DriveLane};

}  // namespace
}  // namespace game
