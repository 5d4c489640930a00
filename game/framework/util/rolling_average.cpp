#include "game/framework/util/rolling_average.h"

#include <algorithm>

namespace game {

void RollingAverage::AddValue(float value) {
    samples++;
    sampleValues_[currentPosition_] = value;
    currentPosition_ = (currentPosition_ + 1) % sampleValues_.size();
}

float RollingAverage::MedianValue() const {
    thread_local std::vector<float> sorted;  // keeps its room: drivers ask in every step
    sorted = sampleValues_;
    std::ranges::sort(sorted);
    const std::size_t middle = sorted.size() / 2;
    return sorted.size() % 2 ? sorted[middle] : (sorted[middle - 1] + sorted[middle]) * 0.5f;
}

}  // namespace game
