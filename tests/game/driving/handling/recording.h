#pragma once

#include <span>
#include <vector>

namespace game {

// A stretch of the final mix, and how it sounds in figures. Loudness is in LUFS: decibels, weighted as ears hear.
class Recording {
public:
    explicit Recording(std::span<const float> sound);  // stereo, 48,000 a second

    double Seconds() const;
    float Peak() const;

    float Loudness(double from, double to) const;
    float Loudest(double from, double to, double window = 0.05) const;  // of all such windows
    float Quietest(double from, double to, double window = 0.05) const;
    float SteepestFall(double from, double to, double within = 0.1) const;  // decibels that it loses in that time

    // Of the energy, what lies between these frequencies: 0 to 1.
    float Share(float lowest, float highest, double from, double to) const;

    void Save(const char* name) const;  // as HEARD/name.wav, if there is an environment variable HEARD with a folder

private:
    std::vector<float> sound_;
    std::vector<double> power_;  // weighted, added up from the beginning; one more than frames
};

}  // namespace game
