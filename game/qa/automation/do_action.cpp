#include "engine/app/tour_player.h"
#include "engine/core/tour.h"
#include "game/qa/automation/actions.h"
#include "game/qa/runs/action_log.h"
#include "game/qa/runs/test_run.h"
#include "game/qa/steps/targets.h"

using namespace engine;

namespace game {

Task<std::vector<std::string>> DoAction(RemoteRequest request) {
    constexpr double kRest = 0.05;  // seconds after each action, so that the next one meets what has answered to it
    std::vector<std::string> lines = co_await StepsOfAction(std::move(request));
    std::string problem;
    for (const std::string& line : lines) {
        TestReport::Started(line);
        const std::string failure = co_await PlayStep(line, TestRunFolder());
        if (failure.empty()) {
            TestReport::Done(line);
            continue;
        }
        TestReport::Failed(line, failure);
        problem = line + ": " + failure + ". There is " + WhatIsThere();
        if (lines.size() > 1) co_await TourStep::Find("hands off")->run({});  // so that no key stays pressed
        break;
    }
    co_await RealSeconds(kRest);
    if (!problem.empty()) throw Error(problem);
    co_return lines;
}

}  // namespace game
