#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace engine {

struct Samples;

struct Loudness {
    float left = 0, right = 0;

    bool operator==(const Loudness&) const = default;
};

// Plays a clip for one listener: reads its samples at any speed.
class Voice {
public:
    static constexpr int kMostFrames = 512;  // the most frames that one call of Add can mix

    Voice(std::shared_ptr<Samples>, double position, double pitch, bool loop);

    // Adds the next frames to a mix of two channels, while the loudness goes evenly from one value to the other.
    void Add(float* mix, int frames, Loudness from, Loudness to, std::vector<float>& window);

    void Pass(int frames);     // moves on without giving sound. A streamed clip isn't asked for samples
    void Skip(double frames);  // moves on by so many frames of the output, without mixing
    double Position() const;   // in frames of the clip
    bool Ended() const;
    void Set(double pitch, bool loop);
    std::shared_ptr<Samples> TakeSamples() { return std::move(samples_); }

    // Makes the buffer that Add works in.
    static std::vector<float> MakeWindow();

private:
    int FramesLeft(int wanted) const;
    void Read(std::vector<float>& window, int count) const;
    void ReadStream(std::vector<float>& window, int count);
    template <int channels> void Mix(float* mix, int frames, Loudness from, Loudness to, const float* window) const;

    std::shared_ptr<Samples> samples_;
    double position_;  // position in the clip; that of a streamed clip never starts again
    double step_ = 1;  // frames of the clip for each of the output
    bool loop_ = false;
    float last_[4] = {};  // the newest samples of a streamed clip, which are blended with the next ones
};

}  // namespace engine
