#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/task.h"

namespace engine {

// Tours are texts that drive the program, for tests and people: a step a line, first its name, then its words.
//     wait 2
//     tap "play_button"
// Each area adds the steps that it knows how to do:
//     static Task<> Wait(std::vector<std::string> words) { co_await RealSeconds(...); }
//     static const TourStep step{"wait", &Wait};
// A step that fails throws an Error, which ends the tour.
class TourStep {
public:
    using Run = Task<> (*)(std::vector<std::string> words);

    TourStep(const char* name, Run);

    static const TourStep* Find(std::string_view name);  // nullptr: there is none
    static std::vector<std::string_view> Names();        // sorted, for the message that a step doesn't exist

    std::string_view name;
    Run run;

private:
    const TourStep* next_;
};

// What holds in each tour, whatever it does. It is asked after each step, with that step's line, and says what is wrong.
//     static const TourRule rule{&WhatIsWrong};
class TourRule {
public:
    using WhatIsWrong = std::string (*)(std::string_view line);  // empty: nothing

    explicit TourRule(WhatIsWrong);

    static std::string FirstBroken(std::string_view line);

private:
    WhatIsWrong whatIsWrong_;
    const TourRule* next_;
};

}  // namespace engine
