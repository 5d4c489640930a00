// What a run tells of itself: to programs, and to people.
#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/files.h"
#include "engine/core/time.h"
#include "game/qa/profiler/screen_motion.h"
#include "game/qa/runs/test_run.h"

using namespace engine;

namespace game {
namespace {

int64_t Ms(double seconds) { return int64_t(seconds * 1000); }

}  // namespace

Json::Map TestRun::Status() const {
    const double now = ended_ >= 0 ? ended_ : Time::Real() - begun_;
    Json::Map status{{"ok", true},
                     {"runId", id_},
                     {"state", state_},
                     {"elapsedMs", Ms(now)},
                     {"actions", actionCount_},
                     {"heals", heals_},
                     {"line", line_},
                     {"source_lines", settings_.lineCount}};
    if (!settings_.pauseAt.empty()) status.Set("pause_at", settings_.pauseAt);
    if (settings_.fromLine > 1) status.Set("from_line", settings_.fromLine);
    if (runTo_ > 0) status.Set("run_to", runTo_);

    Json::List goals, steps, lines, trace;
    Json::Map waiting;
    for (const Goal& goal : goals_) {
        Json::Map each{{"id", goal.id},
                       {"reached", goal.status == "reached"},
                       {"status", goal.status},
                       {"required", goal.required},
                       {"step", goal.step}};
        if (goal.reachedAt >= 0) each.Set("atMs", Ms(goal.reachedAt));
        goals.push_back(std::move(each));
        if (goal.waitingSince >= 0)
            waiting = {{"id", goal.id},
                       {"step", goal.step},
                       {"sinceMs", Ms(goal.waitingSince)},
                       {"timeoutMs", Ms(goal.timeout)},
                       {"required", goal.required}};
    }
    status.Set("goals", std::move(goals));
    if (!waiting.IsEmpty()) status.Set("waiting_goal", std::move(waiting));
    if (const auto own = party.Status()) status.Set("party", *own);
    status.Set("recorded", LinesOf(recorded_, source_->IsTour()));
    if (stuck_) status.Set("stuck", *stuck_);
    if (ended_ < 0 && SnagwireScreenMotion::StaticMs() >= 0)
        status.Set("screen_static_ms", SnagwireScreenMotion::StaticMs());
    if (!actions_.empty()) status.Set("currentAction", actions_.back()->text);
    if (!output_.empty()) status.Set("output", output_);
    if (!error_.IsEmpty()) status.Set("error", error_);

    for (const Trace& each : trace_) trace.push_back(Json::List{each.line, Ms(each.at)});
    for (const Record& kept : actions_) {
        const Action& line = *kept;
        Json::Map each{
            {"line", line.line}, {"text", line.text}, {"durationMs", Ms((line.ended < 0 ? now : line.ended) - line.begun)}};
        if (!line.failure.empty()) each.Set("error", line.failure);
        for (const auto& [key, file] : {std::pair("hierarchy", &line.hierarchy), std::pair("picture", &line.picture),
                                        std::pair("explained", &line.explained)})
            if (!file->empty()) each.Set(key, Files::In(TestRunFolder(), *file).string());
        lines.push_back(std::move(each));
    }
    if (ended_ >= 0) status.Set("trace_dropped", traceDropped_).Set("trace", std::move(trace));
    for (const Step& step : steps_)
        steps.push_back(Json::Map{{"name", step.name},
                                  {"status", step.status},
                                  {"startMs", Ms(step.begun)},
                                  {"durationMs", Ms((step.ended < 0 ? now : step.ended) - step.begun)},
                                  {"actions", step.actions}});
    return status.Set("steps", std::move(steps)).Set("lines", std::move(lines));
}

double TestRun::Elapsed() const { return Time::Real() - begun_; }

std::string TestRun::Report() const {
    std::string text = fmt::format("# Test run {}: {}\n", id_, state_);
    if (!output_.empty()) text += "\nResult: " + output_ + "\n";
    if (!error_.IsEmpty()) text += fmt::format("\nLine {}: **{}**\n", line_, error_.GetString("message"));
    std::size_t step = 0;
    const auto addSteps = [&](double until) {
        for (; step < steps_.size() && steps_[step].begun <= until; step++)
            text += fmt::format("\n## {}: {}\n", steps_[step].name, steps_[step].status);
    };
    for (const Record& kept : actions_) {
        const Action& line = *kept;
        addSteps(line.begun);
        text +=
            fmt::format("{}- `{}` {:.1f} s{}\n", &kept == &actions_.front() ? "\n" : "", line.text,
                        std::max(line.ended - line.begun, 0.0), line.failure.empty() ? "" : ": **" + line.failure + "**");
        if (!line.explained.empty())
            text += fmt::format("\n  [What was looked for, and what is there]({})\n", line.explained);
        if (!line.hierarchy.empty()) text += fmt::format("\n  [What stood in the scenes]({})\n", line.hierarchy);
        if (!line.picture.empty()) text += fmt::format("\n  ![]({})\n", line.picture);
    }
    addSteps(Elapsed());
    for (const Goal& goal : goals_) text += fmt::format("\n- goal \"{}\": {}", goal.id, goal.status);
    return text;
}

}  // namespace game
