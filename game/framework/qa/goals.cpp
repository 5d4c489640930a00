#include "game/framework/qa/goals.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <limits>
#include <map>
#include <mutex>
#include <optional>
#include <ranges>
#include <set>

#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/assets/preferences.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/qa/tester_role.h"

using namespace engine;

namespace game {
namespace {

constexpr double kExceptionWindow = 5;  // seconds
constexpr double kRepeats = 30;         // seconds between lines that say the same

struct Assertion {
    std::string id, text, instructions;
    Priority priority;
    GoalNeeds needs;
    std::string expected, actual = {};  // as JSON. If `actual` is empty, the next value counts as new
    std::string missReason = {};
    bool wasHit = false, rearmed = false;
    double repeatedAt = 0, suppressedAt = -std::numeric_limits<double>::infinity();

    // For goals that consist of several items
    std::map<std::string, bool, std::less<>> items = {};  // once an item is true, it stays so
    std::map<std::string, bool, std::less<>> lastOutcome = {};

    int Done() const { return int(std::ranges::count(items | std::views::values, true)); }
    bool Complete() const { return items.empty() ? wasHit : Done() == int(items.size()); }
};

std::vector<Assertion>& All() {
    static std::vector<Assertion>& all = *new std::vector<Assertion>;
    return all;
}

void Say(const std::string& text) { Log::Info("[Snagwire.Goal] " + text); }

std::string ForPeople(const std::string& json) {
    if (json == "null") return "";
    return json.size() > 1 && json.front() == '"' ? json.substr(1, json.size() - 2) : json;
}

// ---- What this version has seen once

std::string SeenKey() { return "Snagwire.goalsObserved." + Application::Info().version; }

using Keys = std::set<std::string, std::less<>>;
std::optional<Keys> seen;  // nothing: not read yet

Keys& Seen() {
    if (!seen) {
        seen.emplace();
        const std::string stored = Preferences::Text(SeenKey());
        for (const auto key : std::views::split(stored, '\n'))
            if (!key.empty()) seen->emplace(key.begin(), key.end());
    }
    return *seen;
}

void MarkSeen(const std::string& id) {
    if (!Seen().insert(id).second) return;
    std::string all;
    for (const std::string& key : Seen()) all += (all.empty() ? "" : "\n") + key;
    Preferences::Set(SeenKey(), all);
    Preferences::Save();
}

// The name of an item among the goals that were seen. They are kept, so that nobody has to do 28 tricks in one evening.
std::string SeenName(std::string_view id, std::string_view item) { return fmt::format("{} [{}]", id, item); }

// ---- The last exception

struct {
    std::mutex mutex;
    std::string title;
    double at = -std::numeric_limits<double>::infinity();
} exception;

// The last exception, if it came lately. Empty: there was none.
std::string RecentException() {
    const std::lock_guard lock(exception.mutex);
    if (Time::Real() - exception.at > kExceptionWindow) return "";
    return exception.title.empty() ? "an exception" : exception.title;
}

// Tests start one game after another, and each has its own folder and clock.
const StartupHook forget{Startup::Earliest, [] {
                             All().clear(), seen.reset();
                             exception.at = -std::numeric_limits<double>::infinity();
                         }};

// ---- What happens when a declaration runs

std::string SessionTagLog() {
    const auto& [id, seat, run] = GoalReporter::session;
    return (seat.empty() ? "" : " session=" + id + " seat=" + seat) + (run.empty() ? "" : " run=" + run);
}

void EmitObserved(const Assertion& goal) {
    const bool complete = goal.items.empty() || goal.Complete();
    if (complete) MarkSeen(goal.id);
    Say(fmt::format("Goal {}: id=\"{}\" name=\"{}\" value={}{}", complete ? "Reached" : "Progress", goal.id, goal.text,
                    goal.actual, SessionTagLog()));
    Snagwire::Properties properties{{"id", goal.id}, {"text", goal.text}, {"value", goal.actual}};
    if (!goal.items.empty()) {
        Json::Map items;
        for (const auto& [item, done] : goal.items) items.Set(item, done);
        properties.emplace_back("total", std::to_string(goal.items.size()));
        properties.emplace_back("items", Json(std::move(items)).Serialize());
    }
    const auto& [id, seat, run] = GoalReporter::session;
    if (!seat.empty()) properties.insert(properties.end(), {{"session", id}, {"seat", seat}});
    if (!run.empty()) properties.emplace_back("run", run);
    Snagwire::LogDesign("goal.observed", properties);
    if (complete) GoalReporter::Reached.Raise(goal.id, false);
}

// Logs that `what` was met but doesn't count, since an exception came just before.
void SaySuppressed(Assertion& goal, const std::string& what, const std::string& error) {
    if (Time::Real() - goal.suppressedAt < kRepeats) return;
    goal.suppressedAt = Time::Real();
    Say(
        fmt::format("suppressed {}, but {} was thrown within 5000ms before. "
                    "Fix that exception (it is not this goal's failure).",
                    what, error));
}

void OnHit(Assertion& goal, bool news) {
    if (const std::string error = RecentException(); !error.empty()) {
        goal.actual.clear();
        return SaySuppressed(goal, fmt::format("assertion hit {}: the goal was met", goal.id), error);
    }
    const Assertion met = goal;  // a copy, since listeners may declare new goals
    EmitObserved(met);
    if (news) GoalReporter::Hit.Raise(met.id, met.text);
}

Assertion& Declared(Assertion given) {
    const auto known = std::ranges::find(All(), given.id, &Assertion::id);
    if (known == All().end()) return All().emplace_back(std::move(given));
    known->text = std::move(given.text), known->instructions = std::move(given.instructions);
    known->priority = given.priority, known->needs = given.needs, known->expected = std::move(given.expected);
    return *known;
}

void AssertItem(Assertion given, const std::string& item, const std::vector<std::string>& all, bool hit,
                const std::string& whenMissed) {
    Assertion& goal = Declared(std::move(given));
    const bool wasComplete = !goal.items.empty() && goal.Complete();
    bool changed = false;
    const auto know = [&](const std::string& one) {
        changed |= !one.empty() && goal.items.try_emplace(one, Seen().contains(SeenName(goal.id, one))).second;
    };
    std::ranges::for_each(all, know);
    know(item);

    bool& done = goal.items[item];
    const std::string error = hit && !done ? RecentException() : "";
    const bool passed = hit && error.empty();
    if (!error.empty()) SaySuppressed(goal, fmt::format("item hit {} [{}]: the item passed", goal.id, item), error);
    if (passed && !done) {
        done = changed = true;
        MarkSeen(SeenName(goal.id, item));
    }
    const auto last = goal.lastOutcome.find(item);
    const bool isNews = last == goal.lastOutcome.end() || last->second != passed;
    goal.lastOutcome[item] = passed;
    if (!hit) goal.missReason = item + ": " + whenMissed;
    const bool rearmed = std::exchange(goal.rearmed, false), quiet = rearmed && !changed;
    goal.wasHit = goal.Complete();
    goal.actual = std::to_string(goal.Done());

    const Assertion now = goal;  // a copy, since listeners may declare new goals
    if (changed || rearmed) EmitObserved(now);
    if (changed) {
        if (now.wasHit && !wasComplete) GoalReporter::Hit.Raise(now.id, now.text);
        else GoalReporter::Progressed.Raise();
    }
    if (hit || !isNews || quiet) return;
    Say(fmt::format("MISS \"{}\" [{}]: {}", now.text, item, whenMissed));
    GoalReporter::Missed.Raise(now.id, now.missReason);
}

void Assert(Assertion given, std::string actual, bool hit, std::string whenMissed) {
    Assertion& goal = Declared(std::move(given));
    const bool same = goal.actual == actual, changed = !same || goal.rearmed;
    goal.rearmed = false;
    goal.actual = std::move(actual);
    goal.wasHit = hit;
    goal.missReason = hit ? "" : std::move(whenMissed);
    if (changed) {
        goal.repeatedAt = Time::Real();
        if (hit) return OnHit(goal, !same);
        if (same) return;
        const std::string id = goal.id, reason = goal.missReason;
        Say("MISS \"" + goal.text + "\": " + reason);
        return GoalReporter::Missed.Raise(id, reason);
    }
    if (!hit || Time::Real() - goal.repeatedAt < kRepeats) return;
    goal.repeatedAt = Time::Real();
    Say(fmt::format("Goal Reached: id=\"{}\" name=\"{}\" value={} repeat=true{}", goal.id, goal.text, goal.actual,
                    SessionTagLog()));
    GoalReporter::Reached.Raise(std::string(goal.id), true);
}

// ---- Goals that no code has passed yet

constexpr std::array kImportant{
    "purchase", "purchases", "iap", "shop", "store", "buy", "checkout", "monetization-purchase", "monetisation-purchase"};

// [{"id":..., "text":..., "priority":"important", "instructions":..., "value":"Database.profile.level", "expected":3}]
// or, if it takes several: "steps":["Buy a truck", "Paint it"]. A `value`, if there is one, then says how many are done.
std::vector<GoalHudItem> GoalsIn(const Json& list) {
    std::vector<GoalHudItem> all;
    for (const Json& each : list.AsList() ? *list.AsList() : Json::List()) {
        const Json::Map* const goal = each.AsMap();
        if (!goal || goal->GetString("id").empty()) continue;
        GoalHudItem item{goal->GetString("id"), goal->GetString("text", goal->GetString("id")),
                         goal->GetString("instructions"),
                         goal->GetString("priority") == "important" ? Priority::Important : Priority::Normal};
        item.value = goal->GetString("value");
        item.expected = goal->Has("expected") ? (*goal)["expected"] : Json(true);
        if (const Json::List* const steps = (*goal)["steps"].AsList())
            for (const Json& step : *steps) item.steps.push_back(step.AsText() ? *step.AsText() : "");
        const auto known = std::ranges::find(all, item.id, &GoalHudItem::id);
        if (known == all.end()) all.push_back(std::move(item));
        else *known = std::move(item);
    }
    return all;
}

constexpr const char* kServerGoals = "Snagwire.serverGoals.json";

std::vector<GoalHudItem>& ServerGoals() {
    static auto& goals = *new std::vector([] {
        try {
            return GoalsIn(Json::Parse(Preferences::Text(kServerGoals)));
        } catch (const FormatError& error) {
            Log::Warning(std::string("[Snagwire.GoalCatalog] server goal load failed: ") + error.what());
            return std::vector<GoalHudItem>();
        }
    }());
    return goals;
}

// "SnagwireGoalCatalog.json": {"goals":[...]}
std::vector<GoalHudItem> ReadCatalog() {
    std::vector<GoalHudItem> all;
    try {
        const auto file = Assets::Read("Configs/SnagwireGoalCatalog.json");
        if (!file) return all;
        all = GoalsIn(Json::ParseObject(AsText(*file))["goals"]);
        Say(fmt::format("loaded {} declared goal(s) for the HUD", all.size()));
    } catch (const std::exception& error) {
        Log::Warning(std::string("[Snagwire.GoalCatalog] catalog load failed: ") + error.what());
    }
    return all;
}

}  // namespace

GoalBuilder& GoalBuilder::Category(std::string_view group) {
    const std::size_t first = std::min(group.find_first_not_of(' '), group.size());
    std::string name(group.substr(first, group.find_last_not_of(' ') + 1 - first));
    std::ranges::transform(name, name.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    if (std::ranges::find(kImportant, name) != kImportant.end()) priority_ = game::Priority::Important;
    return *this;
}

void GoalBuilder::Is(const Json& actual, const Json& expected, std::string_view whenMissed) const {
    if (!RoleState::IsTester() || key_.empty()) return;
    Assertion given{key_, text_, instructions_, priority_, needs_, expected.Serialize()};
    std::string found = actual.Serialize();
    const bool hit = found == given.expected;
    const auto judge = [given = std::move(given), found = std::move(found), hit, reason = std::string(whenMissed),
                        item = item_, items = items_] {
        if (item.empty()) Assert(given, found, hit, reason);
        else AssertItem(given, item, items, hit, reason);
    };
    if (Main::Here()) judge();
    else Main::Post(judge);
}

std::vector<GoalHudItem> GoalReporter::GetPendingGoals() {
    static const std::vector<GoalHudItem>& catalog = *new std::vector(ReadCatalog());
    std::vector<GoalHudItem> important, normal;
    const auto add = [&](GoalHudItem goal) {
        if (goal.steps.size()) {
            goal.totalSteps = int(goal.steps.size());
            goal.currentStep = int(std::ranges::count_if(
                goal.steps, [&](const std::string& step) { return Seen().contains(SeenName(goal.id, step)); }));
        }
        if (!Seen().contains(goal.id))
            (goal.priority == Priority::Important ? important : normal).push_back(std::move(goal));
    };
    for (const Assertion& goal : All()) {
        GoalHudItem item{goal.id, goal.text, goal.instructions, goal.priority};
        if (goal.items.empty()) item.expectedText = ForPeople(goal.expected);
        else item.currentStep = goal.Done(), item.totalSteps = int(goal.items.size());
        item.needs = goal.needs;
        add(std::move(item));
    }
    const auto isDeclared = [](const GoalHudItem& goal) {
        return std::ranges::find(All(), goal.id, &Assertion::id) != All().end();
    };
    for (const GoalHudItem& goal : ServerGoals())
        if (!isDeclared(goal)) add(goal);
    for (const GoalHudItem& goal : catalog)
        if (!isDeclared(goal) && std::ranges::find(ServerGoals(), goal.id, &GoalHudItem::id) == ServerGoals().end())
            add(goal);
    std::ranges::move(normal, std::back_inserter(important));
    return important;
}

void GoalReporter::SetServerGoals(const Json& list) {
    if (!list.AsList()) return;
    ServerGoals() = GoalsIn(list);
    if (const std::string text = list.Serialize(); text != Preferences::Text(kServerGoals)) {
        Preferences::Set(kServerGoals, text);
        Preferences::Save();
    }
    Log::Info(fmt::format("[Snagwire.GoalCatalog] applied {} server goal(s) for the HUD", ServerGoals().size()));
}

const std::vector<GoalHudItem>& GoalReporter::GetServerGoals() { return ServerGoals(); }

GoalReportState GoalReporter::GetReportState(std::string_view id) {
    const auto goal = std::ranges::find(All(), id, &Assertion::id);
    if (goal == All().end()) return {};
    if (!goal->items.empty()) return {true, goal->Complete(), goal->missReason};
    return {true, goal->wasHit, goal->missReason, ForPeople(goal->actual), ForPeople(goal->expected)};
}

void GoalReporter::RearmForSession() {
    std::vector<Assertion> met;
    for (Assertion& goal : All()) {
        goal.rearmed = !goal.wasHit || goal.actual.empty() || !goal.items.empty();
        if (!goal.rearmed) met.push_back(goal);
    }
    for (const Assertion& goal : met) EmitObserved(goal);
}

void GoalReporter::NoteException(std::string_view title) {
    const std::lock_guard lock(exception.mutex);
    exception.title = title.empty() ? exception.title : std::string(title);
    exception.at = Time::Real();
}

}  // namespace game
