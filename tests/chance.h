#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <iostream>
#include <random>

// Plays so many games of chance, the same ones each time, and says which one failed. GRAVELMAW_CHANCE_SECONDS=3600 goes on for
// an hour instead, GRAVELMAW_CHANCE=N begins with number N.
inline void ByChance(unsigned games, auto play) {
    using Clock = std::chrono::steady_clock;
    const char *const wanted = std::getenv("GRAVELMAW_CHANCE"), *const seconds = std::getenv("GRAVELMAW_CHANCE_SECONDS");
    const unsigned first = wanted ? unsigned(std::atoi(wanted)) : 1;
    const auto end = Clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
    unsigned number = first;
    while (!testing::Test::HasFailure() && (seconds ? Clock::now() < end : number < first + games)) {
        const testing::ScopedTrace trace(__FILE__, __LINE__, "GRAVELMAW_CHANCE=" + std::to_string(number));
        std::mt19937 random(number++);
        play(random);
    }
    std::cout << number - first << " games, the last of number " << number - 1 << "\n";
}
