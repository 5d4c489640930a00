#pragma once

#include <array>
#include <span>
#include <vector>

namespace game::ReplayBeatAnalyser {

inline constexpr int kSampleRate = 22050, kFrameSize = 1024, kHop = 128;
inline constexpr double kFrameRate = double(kSampleRate) / kHop;

using Chroma = std::array<float, 12>;  // from C up
using Levels = std::array<float, 4>;   // decibels, from the bass up

// A piece of music, frame by frame.
struct Analysis {
    std::vector<float> onset;  // how much begins here
    std::vector<float> kick;   // the same, in the bass alone
    std::vector<float> rms;
    std::vector<ReplayBeatAnalyser::Chroma> chroma;
    std::vector<ReplayBeatAnalyser::Levels> levels;

    int Frames() const { return int(rms.size()); }
};

Analysis Spectral(std::span<const float> samples);

}  // namespace game::ReplayBeatAnalyser
