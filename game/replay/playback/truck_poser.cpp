#include "game/replay/playback/truck_poser.h"

#include "engine/scene/scene_object.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"

using namespace engine;

namespace game {

std::array<Ref<Wheel>, ReplayTruck::WheelCount> CornerWheels(const TruckRoot& car) {
    const Wheels* wheels = car.wheels.Get();
    if (!wheels) return {};
    return {wheels->frontLeftWheel, wheels->frontRightWheel, wheels->rearLeftWheel, wheels->rearRightWheel};
}

void PoseTrack(const ReplayRecording& recording, const ReplayTrack& track, float time) {
    Transform* const place = track.live.Get();
    Vec3 position;
    Quat rotation;
    if (!place || !track.Sample(recording, time, position, rotation)) return;
    if (track.reference >= 0) {
        const Transform* const frame = recording.tracks[track.reference].live.Get();
        if (!frame) return;
        position = frame->Position() + frame->Rotation() * position;
        rotation = frame->Rotation() * rotation;
    }
    // Only if it has moved, since each move costs physics and rendering some work, and most of a level never moves.
    if (position != place->Position() || rotation != place->Rotation()) place->SetPose(position, rotation);
}

void PoseWheel(const ReplayTruck& data, int corner, Wheel& wheel, int sample, float fraction) {
    constexpr float kDegreesPerSpin = 36;
    if (!wheel.model) return;
    const int next = std::min(sample + 1, data.SampleCount() - 1);
    const std::vector<float>&spin = data.wheelSpin[corner], &steer = data.wheelSteer[corner];
    wheel.rotation = Lerp(spin[sample], spin[next], fraction);
    const float turned = steer[sample] + fraction * DeltaAngle(steer[sample], steer[next]);
    wheel.model->GetTransform().SetLocalRotation(Quat::Euler({wheel.rotation * kDegreesPerSpin, turned, 0}));
}

}  // namespace game
