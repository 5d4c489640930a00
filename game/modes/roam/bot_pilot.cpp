#include "game/modes/roam/bot_pilot.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/util/vectors.h"
#include "game/modes/roam/event_mode.h"

using namespace engine;

namespace game {
namespace {

float ForwardSpeed(const TruckRoot& truck) {
    return truck.chassis ? Dot(truck.chassis->Velocity(), truck.GetTransform().Forward()) : 0;
}

}  // namespace

BotPilot::Pedals BotPilot::Halt(const TruckRoot& truck) {
    const float speed = ForwardSpeed(truck);
    return {.throttle = speed < -1.5f ? 0.5f : 0, .brake = speed > 1.5f};
}

BotPilot::Pedals BotPilot::Drive(const TruckRoot& truck, const BotTarget& target, float seconds) {
    constexpr float kArrive = 4, kLyingLong = 1.5f, kStillLong = 1.2f, kBackFor = 1.3f;
    constexpr int kMostTries = 3;

    const Transform& place = truck.GetTransform();
    const Vec3 forward = RemoveY(place.Forward()), to = RemoveY(target.point - place.Position());
    const float distance = Length(to), speed = ForwardSpeed(truck);

    lying_ = place.Up().y < 0.35f ? lying_ + seconds : 0;
    if (lying_ > kLyingLong || tries_ > kMostTries) {
        *this = {};
        return {.rescue = true, .heading = Quat::Look(distance > 1 ? to : forward)};
    }

    if (target.stops && distance < target.within) return still_ = 0, Halt(truck);

    // Stuck against a wall, or on top of something.
    moved_ = std::abs(speed) > 5 ? moved_ + seconds : 0;
    if (moved_ > 1.5f) tries_ = 0;
    still_ = std::abs(speed) < 1.2f ? still_ + seconds : 0;
    const float angle =
        Length(forward) > 0.01f && distance > 0.01f ? SignedAngleProjectedOnAxis(forward, to, Vec3::Up()) : 0;
    if (backing_ <= 0 && still_ > kStillLong) backing_ = kBackFor, still_ = 0, tries_++, backSteer_ = angle > 0 ? -1 : 1;
    if (backing_ > 0) {
        backing_ -= seconds;
        return {.steering = backSteer_, .brake = true};
    }

    if (distance < kArrive && !target.rams) return {.throttle = 0.45f * target.speed, .steering = 1};

    // A goal beside or behind the truck lies inside its turning circle, so it drives there backwards.
    const float behind = 180 - std::abs(angle);
    reverses_ = target.stops && distance < (reverses_ ? 18 : 14) && behind < (reverses_ ? 110 : 75);
    if (reverses_) {
        const float comes = std::max(distance - target.within, 0.f);
        return {.throttle = speed < 0 && speed * speed > 10 * comes ? 0.5f : 0,
                .steering = std::copysign(std::min(behind / 40, 1.f), angle),
                .brake = speed > -6 && speed * speed <= 10 * comes};
    }

    if ((untilFeel_ -= seconds) <= 0) untilFeel_ = 0.1f, away_ = FeelAhead(truck, target.rams);
    const float turn = std::clamp(angle + away_, -180.f, 180.f), sharp = std::abs(turn);
    // how far the wheels may turn: any more at this speed would roll the truck over
    const float lock = Lerp(1, 0.6f, (speed - 8) / 12);
    Pedals pedals{.throttle = 1, .steering = std::clamp(turn / 40, -lock, lock)};
    if (sharp > 110) pedals.throttle = speed < 5 ? 0.8f : 0.4f;
    const float bend = Lerp(24, 7, (sharp - 12) / 60);  // m/s, from a gentle one to a hairpin
    if (speed > std::min(bend, target.fastest))
        pedals.throttle = 0, pedals.brake = speed > std::min(bend + 4, target.fastest + 1);
    if (target.stops && speed > 0 && speed * speed > 14 * std::max(distance - target.within, 0.f))
        pedals.throttle = 0, pedals.brake = true;
    pedals.throttle *= target.speed;
    return pedals;
}

// Looks ahead along three rays. Slopes that can be climbed are no obstacles, nor is a truck that shall be rammed.
float BotPilot::FeelAhead(const TruckRoot& truck, bool rams) {
    constexpr float kSpread = 22, kWall = 0.55f;
    const Transform& place = truck.GetTransform();
    const float reach = 7 + 0.8f * std::max(ForwardSpeed(truck), 0.f);
    const auto free = [&](float degrees) {
        const Ray ray{place.Position() + Vec3::Up() * 0.8f,
                      Quat::AngleAxis(degrees, Vec3::Up()) * Normalise(place.Forward() + Vec3::Up() * 0.05f)};
        const auto hit = Physics::Raycast(ray, reach, {.except = &truck.GetObject()});
        if (!hit || hit->normal.y > kWall || (rams && hit->HitBody())) return reach;
        return hit->distance;
    };
    const float ahead = free(0), left = free(-kSpread), right = free(kSpread);
    const float nearest = std::min({ahead, left, right});
    if (nearest >= reach) return 0;
    return (right >= left ? 1 : -1) * Lerp(75, 15, nearest / reach);
}

}  // namespace game
