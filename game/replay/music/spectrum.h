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
    std::vector<float> onset;  // the strength of sounds that begin at this moment
    std::vector<float> kick;   // like onset, but only for the bass
    std::vector<float> rms;
    std::vector<ReplayBeatAnalyser::Chroma> chroma;
    std::vector<ReplayBeatAnalyser::Levels> levels;

    int Frames() const { return int(rms.size()); }
};

Analysis Spectral(std::span<const float> samples);

}  // namespace game::ReplayBeatAnalyser
