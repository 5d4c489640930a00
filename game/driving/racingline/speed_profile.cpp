#include "game/driving/racingline/speed_profile.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/query.h"

using namespace engine;

namespace game {
namespace {

constexpr float LAUNCH_MIN_PITCH = 8, LIP_PITCH_DROP = 10, kRisingPitch = 4;                                // degrees
constexpr float LIP_MIN_RISE = 1, LANDING_SIDE_SLACK = 1.5f, LANDING_SETTLE = 8, GROUND_PROBE_HEIGHT = 30;  // metres
constexpr float LANDING_MAX_UPSLOPE = 0.21256f;                                                             // tan 12°
constexpr float FLIGHT_STEP = 0.05f, MAX_FLIGHT_TIME = 4;                                                   // seconds
constexpr float JUMP_SPEED_STEP = 1, MIN_JUMP_SPEED = 5;                                                    // m/s
constexpr float kDroop = 0.35f;  // metres that wheels reach down when the truck rises
constexpr float kMostTurn = 10;  // degrees that the driver can steer back after a landing

}  // namespace

SpeedProfile::SpeedProfile(RacingLine& line, const Abilities& can, std::vector<float> given, const Flight& flight)
    : offsets(std::move(given)), line_(line), flight_(flight) {
    for (int i = 0; const float offset : offsets) {
        const Vec3 position = line.At(i).position + line.Lateral(i) * offset;
        planned.push_back(RemoveY(position));
        ground_.push_back(GroundHeight(position));
        i++;
    }
    arc = ArcOf(planned);
    for (std::size_t i = 0; const auto [back, ahead] : CurvatureWindows(arc))
        speeds.push_back(CornerSpeed(Curvature(planned[back], planned[i++], planned[ahead]), can));
    FindLips();
    PlanBraking(can.brakeDecel);
}

void SpeedProfile::FindLips() {
    pitch_.resize(arc.size());
    for (std::size_t i = 0; i + 1 < arc.size(); i++) {
        const float run = arc[i + 1] - arc[i], rise = ground_[i + 1] - ground_[i];
        if (run > 0.01f && !std::isnan(rise)) pitch_[i] = std::atan2(rise, run) / kRadians;
    }
    for (std::size_t i = 1; i + 2 < arc.size(); i++) {
        if (pitch_[i] < LAUNCH_MIN_PITCH || pitch_[i + 1] > pitch_[i] - LIP_PITCH_DROP) continue;
        std::size_t foot = i;
        while (foot > 0 && pitch_[foot - 1] >= kRisingPitch) foot--;
        if (ground_[i + 1] - ground_[foot] >= LIP_MIN_RISE) lips.push_back(i + 1);
    }
}

// A smooth hump has no lip, but a fast truck leaves the ground there as well. While it flies it neither brakes nor follows a
// bend: it must land slowly enough for what comes then, and only so far off the way's direction that it can be steered back.
float SpeedProfile::CrestSpeed(std::size_t point) const {
    float speed = speeds[point];
    for (; point > 0 && speed > MIN_JUMP_SPEED; speed -= JUMP_SPEED_STEP) {
        const std::size_t landing = LandingBehind(point, speed);
        if (landing == point ||
            (speed <= AllowedLandingSpeed(landing) &&
             FlatAngle(planned[point] - planned[point - 1], planned[landing + 1] - planned[landing]) <= kMostTurn))
            break;
    }
    return speed;
}

// Where a truck that passes a point at this speed touches down; the point itself if its wheels stay on the ground.
std::size_t SpeedProfile::LandingBehind(std::size_t point, float speed) const {
    const float slope = std::tan(pitch_[point - 1] * kRadians);
    float highest = 0;
    for (std::size_t i = point + 1; i + 1 < arc.size(); i++) {
        const float run = arc[i] - arc[point], time = run / speed;
        const float above = ground_[point] + slope * run - flight_.gravity * time * time / 2 - ground_[i];
        if (above <= 0) return highest > kDroop ? i : point;
        highest = std::max(highest, above);
    }
    return point;
}

// Goes backwards from the end, so that the truck slows down in time for each point. A climb helps to brake.
void SpeedProfile::PlanBraking(float brakeDecel) {
    for (std::size_t i = speeds.size() - 1; i-- > 0;) {
        if (const auto takeoff = std::ranges::binary_search(lips, i) ? TakeoffSpeed(i, 0, 0) : std::nullopt) {
            speeds[i] = *takeoff;
            continue;
        }
        const float climb = ground_[i + 1] - ground_[i];
        const float work = (std::isnan(climb) ? 0 : climb * flight_.gravity) + (arc[i + 1] - arc[i]) * brakeDecel;
        speeds[i] = std::min(speeds[i], std::sqrt(std::max(0.f, speeds[i + 1] * speeds[i + 1] + 2 * work)));
        speeds[i] = CrestSpeed(i);
    }
}

float SpeedProfile::LiveTakeoffSpeed(std::size_t lip, float lateral, float headingError) const {
    return TakeoffSpeed(lip, lateral, headingError).value_or(speeds[lip]);
}

// The fastest take-off with a good landing; failing that, the slowest that lands on the track at all.
std::optional<float> SpeedProfile::TakeoffSpeed(std::size_t lip, float lateral, float headingError) const {
    const Vec3 heading = Quat::AngleAxis(headingError, Vec3::Up()) * Normalise(planned[lip] - planned[lip - 1]);
    const float level = std::cos(pitch_[lip - 1] * kRadians);
    const Vec3 direction = heading * level + Vec3::Up() * std::sin(pitch_[lip - 1] * kRadians);
    Vec3 origin = planned[lip] + line_.Lateral(int(lip)) * lateral + Vec3::Up() * ground_[lip];
    if (const float there = GroundHeight(origin); !std::isnan(there)) origin.y = there;

    std::optional<float> takeoff;
    for (float speed = speeds[lip]; speed >= MIN_JUMP_SPEED; speed -= JUMP_SPEED_STEP) {
        const std::optional<Vec3> landing = Fly(origin, direction * speed * flight_.launchScale);
        if (!landing) continue;
        const float slope = (GroundHeight(*landing + heading) - GroundHeight(*landing - heading)) / 2;
        const auto point = slope <= LANDING_MAX_UPSLOPE ? LandsOnTrack(*landing, lip) : std::nullopt;
        if (!point) continue;
        takeoff = speed;
        if (speed * level <= AllowedLandingSpeed(*point)) break;
    }
    return takeoff;
}

std::optional<Vec3> SpeedProfile::Fly(Vec3 position, Vec3 velocity) const {
    const Vec3 gain = -Vec3::Up() * flight_.gravity * FLIGHT_STEP;
    for (float time = 0; time < MAX_FLIGHT_TIME; time += FLIGHT_STEP) {
        position += (velocity + gain / 2) * FLIGHT_STEP;
        velocity += gain;
        if (velocity.y > 0) continue;
        if (const float height = GroundHeight(position); position.y <= height) return Vec3{position.x, height, position.z};
    }
    return std::nullopt;
}

std::optional<std::size_t> SpeedProfile::LandsOnTrack(Vec3 landing, std::size_t lip) const {
    const int nearest =
        int(NearestOnWay(arc, lip, planned.size(), [&](std::size_t i) { return FlatDistance(planned[i], landing); }));
    const float side = offsets[std::size_t(nearest)] + Dot(landing - planned[std::size_t(nearest)], line_.Lateral(nearest));
    const bool inside = side >= -line_.CorridorLeft(nearest) - LANDING_SIDE_SLACK &&
                        side <= line_.CorridorRight(nearest) + LANDING_SIDE_SLACK;
    return inside ? std::optional(std::size_t(nearest)) : std::nullopt;
}

float SpeedProfile::AllowedLandingSpeed(std::size_t point) const {
    std::size_t settle = point;
    while (settle + 1 < arc.size() && arc[settle] - arc[point] < LANDING_SETTLE) settle++;
    return std::min(speeds[point],
                    std::sqrt(speeds[settle] * speeds[settle] + 2 * flight_.landingDecel * (arc[settle] - arc[point])));
}

float SpeedProfile::GroundHeight(Vec3 position) const {
    const auto hit =
        Physics::Raycast({position + Vec3::Up() * GROUND_PROBE_HEIGHT, -Vec3::Up()}, 3 * GROUND_PROBE_HEIGHT, {drivable_});
    return hit ? hit->point.y : NAN;
}

}  // namespace game
