#include "game/driving/racingline/ai/traffic.h"

#include <algorithm>

#include "engine/scene/layers.h"

using namespace engine;

namespace game {
namespace {

constexpr int LANE_COUNT = 9;
constexpr float MIN_SCAN_DISTANCE = 12, CAST_HEIGHT = 1, MIN_AHEAD = 2.5f, SIDE_SCAN_SLACK = 3;  // metres
constexpr float FOLLOW_CATCH_UP = 0.5f;         // m/s for each metre too far behind
constexpr float CORNER_SPEED_FRACTION = 0.85f;  // of his top speed: a slow corner
constexpr Vec3 SIDE_CAST_EXTENTS{0.1f, 0.8f, 3};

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

Traffic::Traffic(VehicleStateInfo& state)
    : state_(state), cornerTurns_(NextCornerTurns(state)), truckMask_(Layers::Mask({"Truck", "Wheel", "Axle"})) {}

void Traffic::UpdateTraffic(float lateral) {
    const int i = state_.closestNodeIndex;
    state_.trafficSpeed = kInfinity;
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
    if (!ahead) return inside != 0 && CastForTruck(-state_.forward, state_.tuning.defendRange) ? planned + inside : planned;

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

std::optional<Traffic::Other> Traffic::LaneBlocked(float offset) {
    const float scan = std::max(state_.FlatSpeed() * state_.tuning.avoidTime, MIN_SCAN_DISTANCE);
    const auto ahead = state_.racingLine.Path().GetPointOnSpline(state_.currentProgress + scan);
    const Vec3 way =
        state_.racingLine.OffsetPoint(ahead.closestInterpolatedNode, ahead.closestPoint, offset) - state_.position;
    return CastForTruck(Normalise(way), Length(way));
}

// One that he gains on, or that is close.
std::optional<Traffic::Other> Traffic::CastForTruck(Vec3 direction, float distance) {
    for (const Hit& hit : Physics::SweepAll(Volume::Ball(Origin(), state_.tuning.avoidRadius), direction, distance,
                                            castHits_, OtherTrucks())) {
        if (hit.distance <= 0 || !hit.HitBody() || Dot(direction, hit.point - Origin()) < MIN_AHEAD) continue;
        const float speed = Dot(direction, hit.HitBody()->Velocity());
        if (Dot(direction, state_.currentVelocity) - speed > 0.5f || hit.distance < state_.tuning.followGap)
            return Other{hit.distance, std::max(speed, 0.f)};
    }
    return std::nullopt;
}

std::optional<float> Traffic::SideGap(Vec3 direction) {
    const Volume side = Volume::Box(Origin(), SIDE_CAST_EXTENTS, state_.truck.chassis->GetTransform().Rotation());
    for (const Hit& hit :
         Physics::SweepAll(side, direction, state_.tuning.sideClearance + SIDE_SCAN_SLACK, castHits_, OtherTrucks()))
        if (hit.distance > 0 && hit.HitBody()) return hit.distance;
    return std::nullopt;
}

Vec3 Traffic::Origin() const { return state_.position + Vec3::Up() * CAST_HEIGHT; }

}  // namespace game
