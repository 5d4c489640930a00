// A run that plays a tour, line by line.
#include <sstream>

#include "engine/app/tour_player.h"
#include "game/qa/runs/action_log.h"
#include "game/qa/runs/stuck.h"
#include "game/qa/runs/test_run.h"
#include "game/qa/steps/targets.h"

using namespace engine;

namespace game {
namespace {

struct Line {
    int number;
    std::string text;
};

class TourSource final : public RunSource {
public:
    explicit TourSource(std::vector<Line> lines) : lines_(std::move(lines)) {}
    bool IsTour() const override { return true; }

    Task<std::string> Play(TestRun& run) override {
        for (const Line& line : lines_) {
            run.Reach(line.number);
            if (run.PausesNow() && !co_await run.Park({"pause", "line " + std::to_string(line.number),
                                                       "paused before line " + std::to_string(line.number)}))
                throw Error("Test run stopped at a breakpoint");
            while (co_await PlayLine(run, line.text) == TestRun::Directive::Retry) {
            }
        }
        co_return "";
    }

    Task<Json> Help(std::string text) override {
        std::istringstream lines(text);
        for (std::string line; std::getline(lines, line);)
            if (const std::string failure = co_await PlayStep(line, TestRunFolder()); !failure.empty())
                co_return Json::Map{{"ok", false}, {"errors", Json::List{Json::Map{{"message", line + ": " + failure}}}}};
        co_return Json::Map{{"ok", true}, {"output", ""}};
    }

private:
    // Says how it goes on after a failure. Throws that if nobody helps.
    static Task<TestRun::Directive> PlayLine(TestRun& run, std::string plain) {
        const std::string text = run.party.Filled(plain);
        const TestRun::Record action = run.Begin(text);
        TestReport::Started(text);
        std::string failure = co_await PlayStep(text, TestRunFolder());
        if (failure.empty()) TestReport::Done(text);
        else TestReport::Failed(text, failure);
        if (!failure.empty()) failure += ". There is " + WhatIsThere();
        const std::optional<Search> search = SearchIn(text);
        co_await run.End(action, failure, search);
        if (failure.empty()) co_return TestRun::Directive::Continue;

        const bool isGoal = text.starts_with("await goal ");
        TestRun::Trouble trouble{isGoal   ? "goal"
                                 : search ? "element"
                                          : "exception",
                                 isGoal   ? WordsIn(text).at(2)
                                 : search ? search->ToString()
                                          : text,
                                 failure};
        const std::optional<TestRun::Directive> next =
            run.IsGivenUp() ? std::nullopt : co_await run.Park(std::move(trouble));
        if (!next) throw Error(failure);
        co_return *next;
    }

    const std::vector<Line> lines_;
};

}  // namespace

ReadSource ReadTour(const std::string& text, int fromLine) {
    std::vector<Line> lines;
    Json::List mistakes;
    std::istringstream all(text);
    int number = 0;
    for (std::string line; std::getline(all, line);) {
        number++;
        const std::size_t first = line.find_first_not_of(" \t\r");
        if (first == line.npos || line.compare(first, 2, "//") == 0) continue;
        const std::string plain = line.substr(first, line.find_last_not_of(" \t\r") + 1 - first);
        if (const std::string problem = ProblemIn(plain); !problem.empty())
            mistakes.push_back(Json::Map{{"line", number}, {"message", problem}});
        if (number >= fromLine || plain.starts_with("step ") || plain.starts_with("share "))
            lines.push_back({number, plain});
    }
    if (!mistakes.empty()) return std::unexpected(std::move(mistakes));
    return std::make_shared<TourSource>(std::move(lines));
}

}  // namespace game
