#pragma once

#include "game/replay/recording/replay_recording.h"

namespace game {

class Wheel;

// The four corners of a truck, also of one that is only looked at. One that is missing is null.
std::array<engine::Ref<Wheel>, ReplayTruck::WheelCount> CornerWheels(const TruckRoot&);

// Sets a track's thing where the recording has it. Its reference, if it has one, must stand there already.
void PoseTrack(const ReplayRecording&, const ReplayTrack&, float time);

// Turns and steers a wheel's model as the recording has it, between a sample and the next.
void PoseWheel(const ReplayTruck&, int corner, Wheel&, int sample, float fraction);

}  // namespace game
