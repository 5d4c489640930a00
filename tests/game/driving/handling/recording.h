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
    float TruePeak() const;  // decibels; also of what the wave does between two samples

    float Loudness(double from, double to) const;
    float Loudest(double from, double to, double window = 0.05) const;  // the loudest window of this length
    float Quietest(double from, double to, double window = 0.05) const;
    float SteepestFall(double from, double to, double within = 0.1) const;  // decibels that it loses in that time

    // The share of the sound's energy between these frequencies, 0 to 1.
    float Share(float lowest, float highest, double from, double to) const;

    // The strongest tone between these frequencies, and how far it stands over what lies around it. Longer stretches are surer.
    struct Tone {
        float hertz = 0, stands = 0;  // decibels
    };
    Tone Strongest(float lowest, float highest, double from, double to) const;

    void Save(const char* name) const;  // as HEARD/name.wav, if there is an environment variable HEARD with a folder

private:
    std::vector<double> Spectrum(double from, double to) const;  // power, in steps of kRate / kWindow

    std::vector<float> sound_;
    std::vector<double> power_;  // weighted, added up from the beginning; one more than frames
};

}  // namespace game
