#include "engine/app/tour_player.h"
#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "game/qa/automation/actions.h"
#include "game/qa/automation/outcome.h"
#include "game/qa/runs/action_log.h"
#include "game/qa/runs/test_run.h"
#include "game/qa/steps/targets.h"

using namespace engine;

namespace game {
namespace {

Task<std::vector<std::string>> Play(RemoteRequest request) {
    std::vector<std::string> lines = co_await StepsOfAction(std::move(request));
    for (const std::string& line : lines) {
        TestReport::Started(line);
        const std::string failure = co_await PlayStep(line, TestRunFolder());
        if (failure.empty()) {
            TestReport::Done(line);
            continue;
        }
        TestReport::Failed(line, failure);
        if (lines.size() > 1) co_await TourStep::Find("hands off")->run({});  // so that no key stays pressed
        throw Error(line + ": " + failure + ". There is " + WhatIsThere());
    }
    co_return lines;
}

}  // namespace

Task<ActionDone> DoAction(RemoteRequest request) {
    constexpr double kRest = 0.05;  // seconds after each action, so that the next one meets what has answered to it
    const bool mayMiss = !request.Flag("throwIfMissing", true);
    Outcome() = {};
    ActionDone done;
    std::exception_ptr failure;
    try {
        done.steps = co_await Play(std::move(request));
        done.outcome = std::exchange(Outcome(), {});
    } catch (const ArgumentError&) {
        failure = std::current_exception();
    } catch (const std::exception& error) {
        if (mayMiss) Log::Warning(std::string("[UIAutomation] ") + error.what());
        else failure = std::current_exception();
    }
    co_await RealSeconds(kRest);
    if (failure) std::rethrow_exception(failure);
    co_return done;
}

}  // namespace game
