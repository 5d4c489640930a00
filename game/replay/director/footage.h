#pragma once

#include <optional>

#include "engine/core/maths.h"
#include "game/replay/recording/replay_recording.h"

namespace game::directing {

using engine::Quat;
using engine::Vec2;
using engine::Vec3;

inline constexpr Vec3 kUp = Vec3::Up();
constexpr Vec3 RightOf(Vec3 heading) { return {heading.z, 0, -heading.x}; }

struct Pose {
    Vec3 position;
    Quat rotation;

    Vec3 operator*(Vec3 local) const { return position + rotation * local; }
};

// Where the trucks of a recording are, and what a camera crew would make of that. Times are the recording's. A truck that
// is not known stands at the origin.
class Footage {
public:
    explicit Footage(const ReplayRecording& recording) : recording_(&recording) {}

    const ReplayRecording& Recording() const { return *recording_; }
    const ReplayMeta& Meta() const { return recording_->meta; }
    int TruckCount() const { return int(recording_->trucks.size()); }
    float TimeOfTick(int tick) const;                // past the end: the time of the last tick
    std::optional<float> FinishAt(int truck) const;  // when the truck crosses the finish line; nothing: it never does

    std::optional<Pose> TruckPose(float t, int truck) const;
    Vec3 Position(int truck, float t) const { return TruckPose(t, truck).value_or(Pose{}).position; }
    Vec3 Velocity(int truck, float t) const;  // limited to kMaxTruckSpeed, so that a respawn doesn't make the camera jump
    Vec3 Heading(int truck, float t) const;   // horizontal, of length 1; a truck that tumbles keeps its last heading
    uint8_t WheelsDown(int truck, float t) const;

    Vec3 Focus(int truck, float t) const;          // the point that cameras look at
    Vec3 SmoothedFocus(int truck, float t) const;  // like Focus, but without the bumps
    int Partner(int truck, float t) const;         // the nearest other one; the truck itself if it is alone

    static constexpr float kMaxTruckSpeed = 40;
    static constexpr float kSmoothWindow = 0.35f;

private:
    const ReplayRecording* recording_;
};

inline bool Airborne(const ReplayTruck& truck, int sample) { return (truck.grounded[sample] & 0xF) == 0; }

}  // namespace game::directing
