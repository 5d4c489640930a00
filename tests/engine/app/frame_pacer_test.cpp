#include "engine/app/frame_pacer.h"

#include <gtest/gtest.h>

#include <thread>

namespace engine {

static double SecondsFor(int frames, int rate, FramePacer& pacer) {
    double all = 0;
    for (int i = 0; i < frames; i++) all += pacer.Next(rate);
    return all;
}

TEST(FramePacer, KeepsTheRateAndMakesUpForNothing) {
    FramePacer pacer;
    EXPECT_GE(SecondsFor(30, 100, pacer), 0.29);
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    EXPECT_GE(SecondsFor(11, 100, pacer), 0.29);  // one long frame, and ten of normal length
    EXPECT_LT(SecondsFor(1000, 0, pacer), 5);     // without a rate, no frame waits
}

}  // namespace engine
