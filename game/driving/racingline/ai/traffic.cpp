#include "game/driving/racingline/ai/traffic.h"

#include <algorithm>

#include "engine/physics/body.h"
#include "game/driving/vehicle/running_trucks.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {
namespace {

constexpr int LANE_COUNT = 9;
constexpr float MIN_SCAN_DISTANCE = 12, MIN_AHEAD = 2.5f, SIDE_SCAN_SLACK = 3;  // metres
constexpr float TYRE = 0.8f;             // metres from a wheel's hub to the edge of its tyre, ahead and aside
constexpr float OTHER_LEVEL = 3;         // higher or lower than this, a truck is on another road, or flies
constexpr float FOLLOW_CATCH_UP = 0.5f;  // m/s for each metre too far behind
// a corner is slow if it allows less than this share of the driver's top speed
constexpr float CORNER_SPEED_FRACTION = 0.85f;
constexpr float BESIDE = 3;  // metres, of the truck's own length to each end

std::vector<float> NextCornerTurns(const VehicleStateInfo& state) {
    const std::vector<Vec3>& way = state.plan.planned;
    std::vector<float> turns(way.size());
    float turn = 0;
    for (int j = int(way.size()) - 4; j >= 3; j--) {
        const auto i = std::size_t(j);
        if (state.plan.speeds[i] < CORNER_SPEED_FRACTION * state.maxVelocity)
            turn = AngleSigned(way[i] - way[i - 3], way[i + 3] - way[i]) >= 0 ? 1 : -1;
        turns[i] = turn;
    }
    return turns;
}

}  // namespace

Traffic::Traffic(VehicleStateInfo& state) : state_(state), cornerTurns_(NextCornerTurns(state)) {}

void Traffic::UpdateTraffic(float lateral) {
    const int i = state_.closestNodeIndex;
    state_.trafficSpeed = kInfinity;
    FindNear();
    const float goal =
        std::clamp(KeepClear(ChooseLane(), lateral), -state_.racingLine.CorridorLeft(i), state_.racingLine.CorridorRight(i));
    state_.trafficOffset = MoveTowards(state_.trafficOffset, goal - state_.plan.offsets[std::size_t(i)],
                                       state_.tuning.avoidShiftRate * state_.deltaTime);
}

float Traffic::ChooseLane() {
    const int i = state_.closestNodeIndex;
    const float planned = state_.plan.offsets[std::size_t(i)],
                inside = cornerTurns_[std::size_t(i)] * state_.tuning.insideBias;
    const std::optional<Other> ahead = LaneBlocked(planned);
    if (!ahead) return inside != 0 && FindTruck(-state_.forward, state_.tuning.defendRange) ? planned + inside : planned;

    const float wanted = planned + state_.trafficOffset;
    float choice = wanted, cheapest = kInfinity;
    for (int k = 0; k < LANE_COUNT; k++) {
        const float lane =
            Lerp(-state_.racingLine.CorridorLeft(i), state_.racingLine.CorridorRight(i), float(k) / (LANE_COUNT - 1));
        const float cost = std::abs(lane - wanted) - (lane >= planned ? inside : -inside);
        if (cost < cheapest && !LaneBlocked(lane)) cheapest = cost, choice = lane;
    }
    if (cheapest == kInfinity || ahead->distance < state_.tuning.followGap)
        state_.trafficSpeed = ahead->speed + std::max(ahead->distance - state_.tuning.followGap, 0.f) * FOLLOW_CATCH_UP;
    return choice;
}

float Traffic::KeepClear(float goal, float lateral) {
    const Vec3 right = state_.racingLine.Lateral(state_.closestNodeIndex);
    if (const auto gap = SideGap(-right)) goal = std::max(goal, lateral - (*gap - state_.tuning.sideClearance));
    if (const auto gap = SideGap(right)) goal = std::min(goal, lateral + (*gap - state_.tuning.sideClearance));
    return goal;
}

std::optional<Traffic::Other> Traffic::LaneBlocked(float offset) const {
    const float scan = std::max(state_.FlatSpeed() * state_.tuning.avoidTime, MIN_SCAN_DISTANCE);
    const auto ahead = state_.racingLine.Path().GetPointOnSpline(state_.currentProgress + scan);
    const Vec3 way =
        state_.racingLine.OffsetPoint(ahead.closestInterpolatedNode, ahead.closestPoint, offset) - state_.position;
    return FindTruck(Normalise(way), Length(way));
}

// The direction in which the truck's length lies on the ground, even when it stands on its nose.
static Vec3 LiesAlong(const Transform& truck) {
    const Vec3 ahead = RemoveY(truck.Forward());
    return Normalise(Length(ahead) > 0.3f ? ahead : RemoveY(truck.Up()));
}

// All trucks know each other's place, so nobody has to look with rays.
void Traffic::FindNear() {
    near_.clear();
    const float sight =
        std::max({state_.FlatSpeed() * state_.tuning.avoidTime, MIN_SCAN_DISTANCE, state_.tuning.defendRange}) + 10;
    for (const TruckRoot* other : RunningTrucks()) {
        const Vec3 way = other->GetTransform().Position() - state_.position;
        if (other == &state_.truck || other->replayDriven || std::abs(way.y) > OTHER_LEVEL || Length(way) > sight) continue;
        Near& near = near_.emplace_back(RemoveY(way), LiesAlong(other->GetTransform()), Vec3(), other->chassis->Velocity());
        near.right = Cross(Vec3::Up(), near.forward);
        for (const Ref<Wheel>& wheel : other->allWheels) {
            const Vec3 tyre = wheel ? wheel->GetTransform().Position() - other->GetTransform().Position() : Vec3();
            near.length = std::max(near.length, std::abs(Dot(tyre, near.forward)) + TYRE);
            near.width = std::max(near.width, std::abs(Dot(tyre, near.right)) + TYRE);
        }
    }
}

// The nearest truck that a ball would meet in this direction, if it is close or the driver gains on it.
std::optional<Traffic::Other> Traffic::FindTruck(Vec3 direction, float distance) const {
    std::optional<Other> nearest;
    const float ball = state_.tuning.avoidRadius;
    for (const Near& other : near_) {
        float enters = -kInfinity, leaves = distance;
        for (const auto& [axis, half] : {std::pair(other.forward, other.length), std::pair(other.right, other.width)}) {
            const float start = -Dot(axis, other.centre), speed = Dot(axis, direction), room = half + ball;
            if (std::abs(speed) < 1e-6f) {
                if (std::abs(start) > room) leaves = -kInfinity;
                continue;
            }
            const auto [first, last] = std::minmax({(-room - start) / speed, (room - start) / speed});
            enters = std::max(enters, first), leaves = std::min(leaves, last);
        }
        if (enters > leaves || enters <= 0 || enters + ball < MIN_AHEAD) continue;
        const float speed = Dot(direction, other.velocity);
        const bool matters = Dot(direction, state_.currentVelocity) - speed > 0.5f || enters < state_.tuning.followGap;
        if (matters && (!nearest || enters < nearest->distance)) nearest = {enters, std::max(speed, 0.f)};
    }
    return nearest;
}

// Metres to the nearest truck that drives alongside, on this side.
std::optional<float> Traffic::SideGap(Vec3 direction) const {
    std::optional<float> nearest;
    const Vec3 side = Normalise(RemoveY(direction)), ahead = Cross(side, Vec3::Up());
    for (const Near& other : near_) {
        const auto reach = [&](Vec3 way) {
            return std::abs(Dot(way, other.forward)) * other.length + std::abs(Dot(way, other.right)) * other.width;
        };
        if (std::abs(Dot(ahead, other.centre)) > BESIDE + reach(ahead)) continue;
        const float gap = Dot(side, other.centre) - reach(side);
        if (gap > 0 && gap < state_.tuning.sideClearance + SIDE_SCAN_SLACK && (!nearest || gap < *nearest)) nearest = gap;
    }
    return nearest;
}

}  // namespace game
