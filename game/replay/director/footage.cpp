#include "game/replay/director/footage.h"

#include <bit>

#include "game/framework/util/vectors.h"

namespace game::directing {
namespace {

constexpr float kLookHeight = 1.2f;
constexpr float kVelocityWindow = 0.1f;
// the least upward part of the truck's up axis; if it is lower, the nose doesn't show where the truck is going
constexpr float kUprightThreshold = 0.2f;
constexpr float kTravelWeight = 0.05f;

}  // namespace

float Footage::TimeOfTick(int tick) const {
    const std::vector<float>& times = recording_->tickTimes;
    return times.empty() ? 0 : times[std::clamp(tick, 0, int(times.size()) - 1)];
}

// A finish time is a reading of the race's clock, which starts later than the recording.
std::optional<float> Footage::FinishAt(int truck) const {
    const float finish = recording_->FinishTimeOf(truck);
    if (finish <= 0) return {};
    bool countdown = false;
    for (const float t : recording_->tickTimes)
        if (recording_->ClockAt(t, countdown) >= finish - 0.001f && !countdown) return t;
    return finish;
}

std::optional<Pose> Footage::TruckPose(float t, int truck) const {
    if (!recording_->HasTruck(truck)) return {};
    const int root = recording_->trucks[truck].rootTrack;
    if (root < 0 || root >= std::ssize(recording_->tracks)) return {};
    Pose pose;
    if (!recording_->tracks[root].Sample(*recording_, t, pose.position, pose.rotation)) return {};
    return pose;
}

Vec3 Footage::Velocity(int truck, float t) const {
    const Vec3 way = Position(truck, t + kVelocityWindow / 2) - Position(truck, t - kVelocityWindow / 2);
    return engine::MoveTowards({}, way / kVelocityWindow, kMaxTruckSpeed);
}

Vec3 Footage::Heading(int truck, float t) const {
    Vec3 sum = RemoveY(Position(truck, t) - Position(truck, t - kSmoothWindow)) * kTravelWeight;
    for (int i = 0; i <= 4; i++) {
        const Quat turn = TruckPose(t - kSmoothWindow / 4 * i, truck).value_or(Pose{}).rotation;
        const float upright = engine::Clamp01(((turn * kUp).y - kUprightThreshold) / (1 - kUprightThreshold));
        sum += RemoveY(turn * Vec3::Forward()) * upright;
    }
    return Dot(sum, sum) > 1e-6f ? Normalise(sum) : Vec3::Forward();
}

uint8_t Footage::WheelsDown(int truck, float t) const {
    int sample = 0;
    float fraction = 0;
    if (!recording_->HasTruck(truck) || !recording_->trucks[truck].Index(*recording_, t, sample, fraction)) return 0;
    return std::popcount(recording_->trucks[truck].grounded[sample] & 0xFu);
}

Vec3 Footage::Focus(int truck, float t) const { return Position(truck, t) + kUp * kLookHeight; }

Vec3 Footage::SmoothedFocus(int truck, float t) const {
    Vec3 sum;
    for (int i = 0; i <= 4; i++) sum += Position(truck, t + kSmoothWindow * (0.5f - 0.25f * i));
    return sum / 5 + kUp * kLookHeight;
}

// In a show, the trucks of other rounds have poses too, but are not there.
int Footage::Partner(int truck, float t) const {
    const auto own = TruckPose(t, truck);
    int partner = truck;
    float nearest = engine::kInfinity;
    for (int other = 0; own && other < TruckCount(); other++) {
        const auto pose = other != truck && recording_->InRound(other, t) ? TruckPose(t, other) : std::nullopt;
        if (const float apart = pose ? Distance(pose->position, own->position) : nearest; apart < nearest)
            nearest = apart, partner = other;
    }
    return partner;
}

}  // namespace game::directing
