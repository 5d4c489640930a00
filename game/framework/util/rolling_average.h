#pragma once

#include <vector>

namespace game {

// A window of the latest values, and its median. Slots that were never written count as 0.
class RollingAverage {
public:
    explicit RollingAverage(int sampleCount) : sampleValues_(std::size_t(sampleCount)) {}

    int samples = 0;  // added so far, also those that have left the window

    // These need a window of at least one slot.
    void AddValue(float);
    float MedianValue() const;

private:
    std::vector<float> sampleValues_;
    std::size_t currentPosition_ = 0;
};

}  // namespace game
