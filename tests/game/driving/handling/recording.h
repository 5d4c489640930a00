#pragma once

#include <span>
#include <vector>

namespace game {

// A recording of the final sound, and its measurements. Loudness is in LUFS: decibels, weighted according to human hearing.
class Recording {
public:
    explicit Recording(std::span<const float> sound);  // stereo, with 48,000 samples a second

    double Seconds() const;
    float Peak() const;
    float TruePeak() const;  // the peak in decibels, including the wave between two samples

    float Loudness(double from, double to) const;
    float Loudest(double from, double to, double window = 0.05) const;  // the loudest window of this length
    float Quietest(double from, double to, double window = 0.05) const;
    // The largest loss of loudness within that time, in decibels.
    float SteepestFall(double from, double to, double within = 0.1) const;

    // The share of the sound's energy between these frequencies, 0 to 1.
    float Share(float lowest, float highest, double from, double to) const;

    // The strongest tone between these frequencies, and how much louder it is than its surroundings. Longer recordings give
    // more reliable results.
    struct Tone {
        float hertz = 0, stands = 0;  // decibels
    };
    Tone Strongest(float lowest, float highest, double from, double to) const;

    void Save(const char* name) const;  // saves it as HEARD/name.wav, if the environment variable HEARD contains a folder

private:
    std::vector<double> Spectrum(double from, double to) const;  // the power at each frequency, in steps of kRate / kWindow

    std::vector<float> sound_;
    std::vector<double> power_;  // the sum of the weighted power from the start to each frame
};

}  // namespace game
