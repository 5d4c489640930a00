#include "engine/core/tour.h"

#include <algorithm>

namespace engine {

static constinit const TourStep* firstStep = nullptr;  // known before any step is made, whatever the order of the files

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

}  // namespace engine
