#include "game/framework/util/rolling_average.h"

#include <algorithm>

namespace game {

void RollingAverage::AddValue(float value) {
    Samples++;
    sampleValues[currentPosition] = value;
    currentPosition = (currentPosition + 1) % sampleValues.size();
}

float RollingAverage::MedianValue() const {
    thread_local std::vector<float> sorted;  // keeps its room: drivers ask in every step
    sorted = sampleValues;
    std::ranges::sort(sorted);
    const std::size_t middle = sorted.size() / 2;
    return sorted.size() % 2 ? sorted[middle] : (sorted[middle - 1] + sorted[middle]) * 0.5f;
}

}  // namespace game
