#pragma once

#include "game/replay/recording/replay_recording.h"

namespace game {

class Wheel;

// The four corners of a truck, also of one that is only looked at. One that is missing is null.
std::array<engine::Ref<Wheel>, ReplayTruck::WheelCount> CornerWheels(const TruckRoot&);

// Moves an object to its place in the recording. If the track has a reference, that must be in its place already.
void PoseTrack(const ReplayRecording&, const ReplayTrack&, float time);

// Turns and steers a wheel's model as the recording has it, between a sample and the next.
void PoseWheel(const ReplayTruck&, int corner, Wheel&, int sample, float fraction);

}  // namespace game
