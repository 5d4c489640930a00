#include "game/qa/driving/stuntman.h"

#include <cmath>

#include "engine/core/error.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/input/device.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/qa/driving/player_truck.h"

using namespace engine;

namespace game {

Stunt Stunt::Read(const std::vector<std::string>& words) {
    Stunt stunt;
    int times = 1;
    for (const std::string& word : words) {
        const std::size_t equals = word.find('=');
        if (equals == word.npos) throw ArgumentError(word + " has no value");
        const std::string name = word.substr(0, equals), value = word.substr(equals + 1);
        if (name == "at") {
            const std::size_t comma = value.find(',');
            if (comma == value.npos) throw ArgumentError("at needs x and z");
            stunt.at = {NumberIn(value.substr(0, comma)), NumberIn(value.substr(comma + 1))};
        } else if (name == "keys") {
            for (std::size_t from = 0; from < value.size();) {
                const std::size_t to = std::min(value.find(',', from), value.size());
                const std::string part = value.substr(from, to - from);
                const std::size_t digits = part.find_first_of("0123456789.");
                stunt.keys.push_back({part.substr(0, digits), digits == part.npos ? 0.f : NumberIn(part.substr(digits))});
                from = to + 1;
            }
        } else if (name == "turn") stunt.turn = NumberIn(value);
        else if (name == "run") stunt.run = NumberIn(value);
        else if (name == "speed") stunt.speed = NumberIn(value);
        else if (name == "aside") stunt.aside = NumberIn(value);
        else if (name == "flat") stunt.flat = NumberIn(value) != 0;
        else if (name == "times") times = int(NumberIn(value));
        else if (name == "nose") stunt.nose = NumberIn(value);
        else if (name == "lean") stunt.lean = NumberIn(value);
        else if (name == "seconds") stunt.seconds = NumberIn(value);
        else throw ArgumentError("A stunt has no " + name);
    }
    const std::vector<Keys> once = stunt.keys;
    while (--times > 0) stunt.keys.insert(stunt.keys.end(), once.begin(), once.end());
    return stunt;
}

namespace {

class Fingers {
public:
    Fingers() : keyboard_(Keyboard::Add("Stuntman")) {}
    ~Fingers() { keyboard_->Remove(); }
    Fingers(const Fingers&) = delete;

    void Press(std::string_view keys) const {
        List<Key> down;
        for (const char key : keys) down.push_back(key == 'W' ? Key::W : key == 'A' ? Key::A : key == 'S' ? Key::S : Key::D);
        keyboard_->Queue(down);
    }

private:
    std::shared_ptr<Keyboard> keyboard_;
};

// Keys that keep the truck on the line to the ramp, and at the right speed.
std::string TowardsRamp(const TruckRoot& truck, const Stunt& stunt) {
    const Vec3 at = truck.GetTransform().Position(), velocity = truck.chassis->Velocity();
    const float heading = stunt.turn * kRadians;
    const Vec2 ahead{std::sin(heading), std::cos(heading)}, right{ahead.y, -ahead.x};
    const float off = Dot(Vec2{at.x, at.z} - stunt.at, right) - stunt.aside;
    const float speed = Length(velocity), way = stunt.speed < 0 ? -1.f : 1.f;
    const Vec3 nose = truck.GetTransform().Forward() * way;  // or its tail, when it drives backwards
    const float heads = std::atan2(Dot(Vec2{nose.x, nose.z}, right), Dot(Vec2{nose.x, nose.z}, ahead));
    const float wrong = (std::atan2(-off, std::max(12.f, 1.2f * speed)) - heads - 0.5f * truck.chassis->Spin().y) / kRadians;
    std::string keys;
    if (speed * 3.6f < std::abs(stunt.speed)) keys = way > 0 ? "W" : "S";
    if (std::abs(wrong) > 1.5f) keys += wrong * way > 0 ? 'D' : 'A';
    return keys;
}

// Keys that balance the truck. Like a good player, this goes by where the truck will have turned in a moment, not by where
// it is.
std::string Balance(const TruckRoot& truck, const Stunt& stunt) {
    constexpr float kAhead = 0.25f, kCalm = 4;  // seconds, degrees
    const Transform& at = truck.GetTransform();
    const Vec3 spin = at.DirectionToLocal(truck.chassis->Spin()) / kRadians;
    const float nose = std::atan2(at.Forward().y, at.Up().y) / kRadians - spin.x * kAhead;
    const float lean = std::atan2(-at.Right().y, at.Up().y) / kRadians - spin.z * kAhead;
    std::string keys;
    if (stunt.nose && std::abs(nose - *stunt.nose) > kCalm) keys += nose < *stunt.nose ? 'W' : 'S';
    if (stunt.lean && std::abs(lean - *stunt.lean) > kCalm) keys += lean < *stunt.lean ? 'A' : 'D';
    if (!stunt.nose) keys += 'W';
    return keys;
}

}  // namespace

Task<StuntOutcome> Perform(Stunt stunt) {
    const Fingers fingers;
    TruckRoot& truck = PlayerTruck();
    TrickMachine& tricks = *truck.trickController;
    const float heading = stunt.turn * kRadians;
    const Vec2 ahead{std::sin(heading), std::cos(heading)}, right{ahead.y, -ahead.x};
    const Vec2 start = stunt.at - ahead * stunt.run + right * stunt.aside;
    fingers.Press("");
    truck.damageController->failuresEnabled = false;  // set each time, since each stunt has a new truck
    truck.Respawn({start.x, 1, start.y}, Quat::Euler({0, stunt.turn + (stunt.speed < 0 ? 180 : 0), 0}), false);
    co_await GameSeconds(0.5);

    StuntOutcome outcome;
    bool arrived = false;  // earlier tricks belong to the stunt before: they are reported one by one, some of them late
    const auto watch = tricks.onChangedPhase.Add([&](TruckRoot&, Trick& trick, TrickPhase, TrickPhase to, bool) {
        if (arrived && to == TrickPhase::Activated) outcome.tricks.insert(trick.name);
    });
    const double began = Time::Now();
    const auto along = [&] {
        const Vec3 at = truck.GetTransform().Position();
        return Dot(Vec2{at.x, at.z} - stunt.at, ahead);
    };
    while (!arrived && Time::Now() - began < 12) {
        fingers.Press(TowardsRamp(truck, stunt));
        co_await NextFrame();
        arrived = stunt.flat ? truck.veloKmh > std::abs(stunt.speed) - 1 || along() > 0
                             : tricks.allWheelsOffGround && along() > -25;
    }
    double next = Time::Now();
    const double latest = next + stunt.seconds;
    std::size_t part = 0;
    bool holds = false;
    int calm = 0;
    while (Time::Now() < latest && calm < 60) {
        if (!holds && Time::Now() >= next) {
            if (part < stunt.keys.size()) {
                fingers.Press(stunt.keys[part].keys);
                holds = stunt.keys[part].seconds <= 0;
                next += stunt.keys[part++].seconds;
            } else fingers.Press(""), holds = true;
        }
        if (part == stunt.keys.size() && (stunt.nose || stunt.lean) && Time::Now() >= next)
            fingers.Press(Balance(truck, stunt));
        co_await NextFrame();
        calm = holds && tricks.onGroundWheels == 4 && truck.GetTransform().Up().y > 0.8f ? calm + 1 : 0;
    }
    fingers.Press("");
    outcome.stands = tricks.onGroundWheels >= 3 && truck.GetTransform().Up().y > 0.6f;
    co_return outcome;
}

}  // namespace game
