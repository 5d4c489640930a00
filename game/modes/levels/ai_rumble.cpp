#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/transform.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/gamemodes/rumble_data.h"

using namespace engine;

namespace game {

static constexpr double kFlippedFor = 5, kReverseEvery = 5;  // seconds
static constexpr float kThinks = 0.1f;                       // seconds from one update to the next

static constexpr float kStraight = 30, kTurningSpeed = 25;  // degrees, km/h

static Vec3 Flattened(Vec3 v) { return {v.x, 0, v.z}; }
static bool Chance(double share) { return Random::Shared().Share() < share; }

InputAIRumble::InputAIRumble(std::vector<Ref<TruckRoot>> targets, const RumbleZoneData* zone)
    : potentialTargets_(std::move(targets)), rumbleZone_(zone) {
    SwitchTarget();
}

void InputAIRumble::ManualAIUpdate(TruckRoot& car) {
    myTruck_ = &car;
    WatchForFlip();
    currentState = ChooseState();
    if (Time::Now() - lastTargetCheck_ > targetCheckInterval) ReconsiderTarget();
    if (reverse_ <= 0) WatchForStandstill();
    Act();
    reverse_ = std::max(reverse_ - kThinks, 0.f);
}

// ---- Trouble

void InputAIRumble::WatchForFlip() {
    const TrickMachine& senses = *myTruck_->trickController;
    // On its roof a truck may roll along on its tyres, with the body off the ground.
    const bool isUpright = myTruck_->GetTransform().Up().y > 0.3f;
    const bool liesOnBody = senses.onGroundBody && Time::Now() - senses.offGroundBodyOn > 0.5;
    if (!isFlipped_ && (liesOnBody || !isUpright)) {
        isFlipped_ = true;
        timeSinceFlipped_ = Time::Now();
    } else if (isUpright && !senses.onGroundBody) {
        isFlipped_ = false;
    }
    if (!isFlipped_ || Time::Now() - timeSinceFlipped_ <= kFlippedFor) return;
    myTruck_->Respawn(myTruck_->GetTransform().Position(), {}, false);
    isFlipped_ = false;
}

void InputAIRumble::WatchForStandstill() {
    const Vec3 ahead = Normalise(Flattened(myTruck_->GetTransform().Forward()));
    forwardMomentum_.AddValue(std::abs(Dot(myTruck_->chassis->Velocity(), ahead)));
    if (forwardMomentum_.samples <= 50 || Time::Now() - reverseTime_ <= kReverseEvery) return;
    if (forwardMomentum_.MedianValue() >= 0.1f) return;
    reverse_ = 3;
    reverseTime_ = Time::Now();
    forwardMomentum_.samples = 0;
}

// ---- Whom to hit

void InputAIRumble::SwitchTarget() {
    std::vector<Ref<TruckRoot>> others = potentialTargets_;
    std::erase_if(others, [&](const Ref<TruckRoot>& truck) { return !truck || truck == currentTarget; });
    if (!others.empty()) currentTarget = others[Random::Shared().Range(0, int(others.size()))];
}

void InputAIRumble::OnHitBy(TruckRoot* attacker) {
    if (!attacker || attacker == myTruck_.Get() || !Chance(0.7)) return;
    currentTarget = attacker;
    currentState = AIState::ChasingTarget;
}

void InputAIRumble::ReconsiderTarget() {
    lastTargetCheck_ = Time::Now();
    std::erase_if(potentialTargets_, [](const Ref<TruckRoot>& truck) { return !truck; });
    if (potentialTargets_.empty()) return;
    if (Chance(0.3)) return SwitchTarget();

    const auto away = [&](const Ref<TruckRoot>& truck) {
        const bool scores = rumbleZone_ && rumbleZone_->IsTruckInZone(*truck);
        return scores ? Distance(truck->GetTransform().Position(), myTruck_->GetTransform().Position()) : kInfinity;
    };
    const Ref<TruckRoot> nearest = std::ranges::min(potentialTargets_, {}, away);
    if (away(nearest) < kInfinity && nearest != currentTarget && Chance(0.5)) currentTarget = nearest;
}

// ---- Driving

Vec3 InputAIRumble::WayTo(Vec3 point) const { return Flattened(point - myTruck_->GetTransform().Position()); }

InputAIRumble::AIState InputAIRumble::ChooseState() const {
    const Vec3 here = myTruck_->GetTransform().Position();
    const bool nearZone = !rumbleZone_ || rumbleZone_->IsInZone(here) ||
                          Distance(here, rumbleZone_->GetTransform().Position()) <= zoneReturnDistance;
    if (!nearZone || !currentTarget) return AIState::ReturningToZone;
    return Length(WayTo(currentTarget->GetTransform().Position())) < ramDistance ? AIState::RammingTarget
                                                                                 : AIState::ChasingTarget;
}

void InputAIRumble::Act() {
    if (currentState == AIState::ReturningToZone || !currentTarget) {
        if (rumbleZone_) DriveTo(rumbleZone_->GetTransform().Position(), 0.6f);
        else throttle = 0, braking = 1;
        return;
    }
    const Vec3 rival = currentTarget->GetTransform().Position();
    const Vec3 velocity = currentTarget->chassis ? currentTarget->chassis->Velocity() : Vec3();
    if (currentState == AIState::RammingTarget) DriveTo(rival + velocity * 0.2f, 1);
    else DriveTo(rival + velocity * (0.5f * Distance(rival, myTruck_->GetTransform().Position()) / 20), 0.8f);
}

void InputAIRumble::DriveTo(Vec3 point, float throttleScale) {
    braking = reverse_ > 0 ? 1 : 0;
    throttle = 0;
    if (reverse_ > 0) return;
    const bool rams = currentState == AIState::RammingTarget;
    const Vec3 way = WayTo(point), ahead = Flattened(myTruck_->GetTransform().Forward());
    const float degrees = std::copysign(Angle(ahead, way), Cross(ahead, way).y), aside = std::abs(degrees);
    steering = std::clamp(degrees / (rams ? 10 : 20), -1.f, 1.f);
    throttle = rams ? 1 : Clamp01((Length(way) / 30 - 0.3f) / 0.7f) * throttleScale;
    // At high speed, the truck would circle around a target beside it.
    if (aside < kStraight) return;
    const bool isFast = 3.6f * myTruck_->localVelocity.z > kTurningSpeed;
    throttle = isFast ? 0 : 0.5f;
    braking = isFast && aside > 2 * kStraight;
}

}  // namespace game
