#include "tests/speed/chance_driver.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game::speed {

ChanceDriver::ChanceDriver(int seed, std::vector<Vec3> targets) : dice_(seed), targets_(std::move(targets)) {
    isBase = blocked = false;
    isInit = true;
}

void ChanceDriver::Press(TruckRoot& truck, Pedals& ofTruck) {
    constexpr float kPatience = 3;  // seconds for which it lies on its roof or stands before a wall, until it gives up
    const float step = float(Time::FixedStep());
    const bool lies = truck.GetTransform().Up().y < 0.3f, stands = Length(truck.chassis->Velocity()) < 1;
    stuck_ = stands && (lies || mood_ != Mood::Rests) ? stuck_ + step : 0;
    if (stuck_ > kPatience) {
        if (lies) truck.Respawn();
        stuck_ = left_ = 0;
    }
    if ((left_ -= step) <= 0) Choose(truck);

    static_cast<Pedals&>(*this) = {};
    switch (mood_) {
        case Mood::Jumps: throttle = 1, steering = side_ * 0.1f; break;
        case Mood::Rams: throttle = 1, SteerTo(truck, 1); break;
        case Mood::BacksUp: braking = 1, SteerTo(truck, -1); break;
        case Mood::Spins: throttle = 1, steering = side_ < 0 ? -1 : 1; break;
        case Mood::Rests: handbrake = 1; break;
    }
    ofTruck = *this;
}

void ChanceDriver::Choose(TruckRoot& truck) {
    static constexpr struct {
        Mood mood;
        float share, least, most;  // how often this mood comes, and how long it lasts in seconds
    } kMoods[] = {{Mood::Jumps, 0.2f, 2, 5},
                  {Mood::Rams, 0.4f, 3, 7},
                  {Mood::BacksUp, 0.25f, 2, 6},
                  {Mood::Spins, 0.1f, 1, 3},
                  {Mood::Rests, 0.05f, 1, 2}};
    float dice = dice_.Range(0.f, 1.f);
    const auto* next = kMoods;
    while (next + 1 != std::end(kMoods) && dice > next->share) dice -= next++->share;
    mood_ = next->mood, left_ = dice_.Range(next->least, next->most), side_ = dice_.Range(-1.f, 1.f);
    const Vec3 here = truck.GetTransform().Position();
    target_ = targets_[std::size_t(dice_.Range(0, int(targets_.size())))];
    if (mood_ == Mood::BacksUp)  // into the nearest thing, so that there is no room for a camera behind the truck
        target_ = *std::ranges::min_element(targets_, {}, [&](Vec3 one) { return Distance(one, here); });
}

void ChanceDriver::SteerTo(const TruckRoot& truck, float ahead) {
    const Vec3 way = truck.GetTransform().DirectionToLocal(target_ - truck.GetTransform().Position()) * ahead;
    steering = std::clamp(std::atan2(way.x, way.z) * 1.5f, -1.f, 1.f);
}

}  // namespace game::speed
