#include "engine/core/tour.h"

#include <algorithm>

namespace engine {

// Known before any step or rule is made, whatever the order of the files.
static constinit const TourStep* firstStep = nullptr;
static constinit const TourRule* firstRule = nullptr;

TourStep::TourStep(const char* name, Run run) : name(name), run(run), next_(std::exchange(firstStep, this)) {}

const TourStep* TourStep::Find(std::string_view name) {
    const TourStep* step = firstStep;
    while (step && step->name != name) step = step->next_;
    return step;
}

std::vector<std::string_view> TourStep::Names() {
    std::vector<std::string_view> names;
    for (const TourStep* step = firstStep; step; step = step->next_) names.push_back(step->name);
    std::ranges::sort(names);
    return names;
}

TourRule::TourRule(WhatIsWrong whatIsWrong) : whatIsWrong_(whatIsWrong), next_(std::exchange(firstRule, this)) {}

std::string TourRule::FirstBroken(std::string_view line) {
    std::string first;
    for (const TourRule* rule = firstRule; rule; rule = rule->next_)  // all of them, since they note what was before
        if (std::string wrong = rule->whatIsWrong_(line); first.empty()) first = std::move(wrong);
    return first;
}

}  // namespace engine
