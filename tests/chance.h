#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <iostream>
#include <random>

// Plays one game of chance after another for two seconds, or for GRAVELMAW_CHANCE_SECONDS, and says which one failed.
// GRAVELMAW_CHANCE=N begins with number N.
inline void ByChance(auto play) {
    using Clock = std::chrono::steady_clock;
    const auto setting = [](const char* name, double otherwise) {
        const char* const value = std::getenv(name);
        return value ? std::atof(value) : otherwise;
    };
    const auto end = Clock::now() + std::chrono::duration<double>(setting("GRAVELMAW_CHANCE_SECONDS", 2));
    const auto first = unsigned(setting("GRAVELMAW_CHANCE", 1));
    unsigned number = first;
    do {
        const testing::ScopedTrace trace(__FILE__, __LINE__, "GRAVELMAW_CHANCE=" + std::to_string(number));
        std::mt19937 random(number++);
        play(random);
    } while (Clock::now() < end && !testing::Test::HasFailure());
    std::cout << number - first << " games, the last of number " << number - 1 << "\n";
}
