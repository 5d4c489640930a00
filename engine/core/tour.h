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

}  // namespace engine
