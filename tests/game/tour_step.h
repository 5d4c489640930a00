#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/loop.h"
#include "engine/core/tour.h"

namespace game {

inline engine::Task<> Tell(engine::Task<> step, bool* done) {
    co_await std::move(step);
    *done = true;
}

// Runs one step of a tour within a test: Do("click", {"END RUN"}).
inline void Do(std::string_view step, std::vector<std::string> words) {
    bool done = false;
    const engine::Task<> running = Tell(engine::TourStep::Find(step)->run(words), &done);
    while (!running.Done()) engine::Loop::Step(1 / 60.0);
    EXPECT_TRUE(done) << step << " " << words.front();
}

}  // namespace game
