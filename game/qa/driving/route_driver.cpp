#include "game/qa/driving/route_driver.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/levels/game_mode_runner_base.h"
#include "game/qa/driving/player_truck.h"

using namespace engine;

namespace game {
namespace {

constexpr float kForesight = 0.35f;  // seconds that the driver looks ahead, since the truck goes on turning
constexpr float kBraking = 4;        // m/s²

Vec2 Flat(Vec3 v) { return {v.x, v.z}; }

}  // namespace

RoutePoint RoutePoint::Read(std::string_view word) {
    RoutePoint point;
    const auto cut = [&](char mark) {
        const std::size_t at = word.rfind(mark);
        if (at == word.npos) return 0.f;
        const float number = NumberIn(std::string(word.substr(at + 1)));
        word = word.substr(0, at);
        return number;
    };
    point.from = cut('~');
    point.speed = cut('@');
    point.at.y = cut(',');
    point.at.x = NumberIn(std::string(word));
    return point;
}

RouteDriver::RouteDriver(std::vector<RoutePoint> route)
    : keyboard_(Keyboard::Add("RouteDriver")), route_(std::move(route)), start_(Time::Now()) {
    last_ = Flat(PlayerTruck().GetTransform().Position());
    route_.insert(route_.begin(), RoutePoint{last_});
}
RouteDriver::~RouteDriver() { keyboard_->Remove(); }

bool RouteDriver::Look() {
    const TruckRoot& truck = PlayerTruck();
    const Vec2 here = Flat(truck.GetTransform().Position());
    if (const Vec2 before = std::exchange(last_, here); Distance(here, before) > 8) {
        Log::Info(fmt::format("The driver was put back at {:.0f},{:.0f}", before.x, before.y));
        next_ = NextFrom(here);
    }
    const auto passed = [&] {
        const Vec2 way = route_[next_].at - route_[next_ - 1].at;
        return Dot(here - route_[next_].at, way) > -2 * Length(way) && Time::Now() - start_ >= route_[next_].from;
    };
    while (next_ < route_.size() && passed()) next_++;
    if (next_ == route_.size()) return keyboard_->Queue({}), false;
    List<Key> keys;
    for (const char key : Steer(truck) + Pedal(truck))
        keys.push_back(key == 'W' ? Key::W : key == 'A' ? Key::A : key == 'S' ? Key::S : Key::D);
    keyboard_->Queue(keys);
    return true;
}

std::size_t RouteDriver::NextFrom(Vec2 place) const {
    std::size_t nearest = 1;
    float least = kInfinity;
    for (std::size_t i = 1; i < route_.size(); i++) {
        const Vec2 from = route_[i - 1].at, way = route_[i].at - from;
        const float share = std::clamp(Dot(place - from, way) / std::max(Dot(way, way), 0.01f), 0.f, 1.f);
        if (const float away = Distance(place, from + way * share); away < least) least = away, nearest = i;
    }
    return nearest;
}

// Towards a point of the route that is further ahead the faster the truck is.
std::string RouteDriver::Steer(const TruckRoot& truck) const {
    const Vec2 here = Flat(truck.GetTransform().Position()), from = route_[next_ - 1].at, to = route_[next_].at;
    const float length = std::max(Distance(from, to), 0.1f), speed = Length(truck.chassis->Velocity());
    const Vec2 way = (to - from) / length;
    float ahead = Dot(here - from, way) + 7 + 0.45f * speed;
    Vec2 aim = from + way * std::min(ahead, length);
    if (ahead > length && next_ + 1 < route_.size()) {
        const Vec2 then = route_[next_ + 1].at - to;
        aim = to + then * std::min((ahead - length) / std::max(Length(then), 0.1f), 1.f);
    } else if (ahead > length) aim = from + way * ahead;
    const Vec3 goal = truck.GetTransform().PointToLocal({aim.x, truck.GetTransform().Position().y, aim.y});
    const float wrong = (std::atan2(goal.x, goal.z) - truck.chassis->Spin().y * kForesight) / kRadians;
    return wrong > 2.5f ? "D" : wrong < -2.5f ? "A" : "";
}

std::string RouteDriver::Pedal(const TruckRoot& truck) const {
    const Vec2 here = Flat(truck.GetTransform().Position());
    const float speed = std::abs(truck.veloKmh) / 3.6f;
    float allowed = 1000, away = Distance(here, route_[next_].at);
    for (std::size_t i = next_; i < route_.size() && away < 120; i++) {
        const bool waits = route_[i].from > Time::Now() - start_;
        const float there = waits ? 0 : route_[i].speed / 3.6f;
        if (waits) away = std::max(away - 3, 0.f);
        if (waits || there > 0) allowed = std::min(allowed, std::sqrt(there * there + 2 * kBraking * away));
        if (i + 1 < route_.size()) away += Distance(route_[i].at, route_[i + 1].at);
    }
    const bool rollsOn = Dot(truck.chassis->Velocity(), truck.GetTransform().Forward()) > 0.7f;
    if (speed > allowed + 2 || allowed < 0.5f) return rollsOn ? "S" : "";
    return speed < allowed ? "W" : "";
}

namespace {

bool IsRunning() {
    const auto runners = GameModeRunnerBase::All();
    return std::ranges::any_of(runners, [](auto* runner) { return runner->CurrentPhase() == Run::Phase::Running; });
}

// drive route 0,-40 12,0@50 ...: from the start of the run on, see RoutePoint
Task<> Drive(std::vector<std::string> words) {
    constexpr double kPatience = 90;
    std::vector<RoutePoint> route;
    for (const std::string& word : words) route.push_back(RoutePoint::Read(word));
    const bool isRun = !GameModeRunnerBase::All().empty();
    while (isRun && !IsRunning()) co_await NextFrame();
    RouteDriver driver(route);
    const double start = Time::Now();
    while (driver.Look() && (!isRun || IsRunning())) {
        if (Time::Now() - start > kPatience)
            throw Error(fmt::format("The driver does not get past point {}", driver.Passed()));
        // Also ends with the run: the game's clock stops as soon as the result is shown.
        for (const double look = Time::Now() + RouteDriver::kLook; Time::Now() < look && (!isRun || IsRunning());)
            co_await NextFrame();
    }
    Log::Info(fmt::format("The driver has come to the end of his route in {:.2f} s", Time::Now() - start));
}

const TourStep drive{"drive route", &Drive};

}  // namespace
}  // namespace game
