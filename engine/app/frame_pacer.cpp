#include "engine/app/frame_pacer.h"

#include <thread>
#include <utility>

namespace engine {

double FramePacer::Next(int rate) {
    if (rate >= 1) {
        const auto frame = std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(1.0 / rate));
        due_ += frame;
        std::this_thread::sleep_until(due_);
        // A frame was late: the next ones don't hurry to make up for it
        if (Clock::now() > due_ + frame) due_ = Clock::now();
    }
    const auto now = Clock::now();
    return std::chrono::duration<double>(now - std::exchange(last_, now)).count();
}

}  // namespace engine
