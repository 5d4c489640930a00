#include "game/qa/profiler/frame_figures.h"

#include <climits>
#include <utility>

#include "engine/core/loop.h"
#include "engine/core/turns.h"
#include "game/qa/profiler/allocation_counter.h"

using namespace engine;

namespace game {

FrameFigures::FrameFigures() : allocated_(allocatedByThread) {
    around_.push_back(Loop::Add(Turns::FirstIn(Stage::Begin), [this] {
        current_.bytes = allocatedByThread - std::exchange(allocated_, allocatedByThread);
        last_ = std::exchange(current_, {});
    }));
    Watch(Stage::Physics, &Frame::physicsMs);  // may run several times in a frame, or not at all
    Watch(Stage::Update, &Frame::updateMs);
}

void FrameFigures::Watch(Stage stage, double Frame::* milliseconds) {
    around_.push_back(Loop::Add(Turns::FirstIn(stage), [this] { begun_ = Time::Real(); }));
    around_.push_back(
        Loop::Add(Turns::LastIn(stage), [this, milliseconds] { current_.*milliseconds += (Time::Real() - begun_) * 1000; }));
}

}  // namespace game
