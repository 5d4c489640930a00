// By HTTP:  GET /goals    POST /goals {"on":true}    POST /goals {"action":"next"}
// In tours: goals on | off          expect goal "Open the Level Editor"        this version has seen it work
#include "game/qa/goals/goal_hud.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/core/tour.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/qa/goals.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/qa/tester_role.h"
#include "game/qa/goals/goal_banner.h"
#include "game/qa/remote/remote_route.h"

using namespace engine;

namespace game {
namespace {

using State = GoalBannerModel::State;

constexpr int kSpeeds[] = {1, 2, 4};
constexpr double kShownFor = 5;  // seconds

struct {
    bool enabled = false, visible = false, celebrating = false;
    std::vector<GoalHudItem> view = {};  // goals to work through, with skipped ones last
    std::size_t cursor = 0, speed = 0;
    std::string pinned = {}, shown = {};  // the goal that the tester moved to; what the card says
    std::set<std::string, std::less<>> skipped = {};
    Task<> hiding = {};
} hud;

void Hide() {
    hud.visible = hud.celebrating = false;
    hud.shown.clear();
    SnagwireGoalBannerManaged::Hide();
}

Task<> HideLater() {
    co_await RealSeconds(kShownFor);
    Hide();
}

void Show(const GoalBannerModel& model) {
    SnagwireGoalBannerManaged::Show(model);
    hud.visible = true;
    hud.hiding = HideLater();
}

void RebuildView() {
    hud.view.clear();
    for (const bool skipped : {false, true})
        for (GoalHudItem& goal : GoalReporter::GetPendingGoals())
            if (hud.skipped.contains(goal.id) == skipped) hud.view.push_back(std::move(goal));
    const auto pinned = std::ranges::find(hud.view, hud.pinned, &GoalHudItem::id);
    hud.cursor = pinned == hud.view.end() ? 0 : std::size_t(pinned - hud.view.begin());
    if (pinned == hud.view.end()) hud.pinned.clear();
}

std::string BodyOf(const GoalHudItem& goal) {
    const std::string then = goal.totalSteps > 0         ? fmt::format("  ({}/{})", goal.currentStep, goal.totalSteps)
                             : goal.expectedText.empty() ? ""
                                                         : "  (expect: " + goal.expectedText + ")";
    return goal.text + then + (goal.instructions.empty() ? "" : "\n" + goal.instructions);
}

// Shows the present goal. `news` brings the card back for some seconds; without it, only its text changes.
void RenderCurrent(State state, std::string missReason, bool news) {
    if (hud.view.empty()) return Hide();
    const GoalHudItem& goal = hud.view[hud.cursor];
    const GoalReportState judged = GoalReporter::GetReportState(goal.id);
    const GoalBannerModel model{.state = state,
                                .body = BodyOf(goal),
                                .missReason = std::move(missReason),
                                .index = int(hud.cursor) + 1,
                                .count = int(hud.view.size()),
                                .speed = fmt::format("{}x", kSpeeds[hud.speed]),
                                .showControls = true,
                                .canReport = judged.isAssertion && !judged.lastWasHit && !judged.lastMissReason.empty()};
    std::string key = fmt::format("{}|{}/{}|{}|{}/{}|{}", goal.id, goal.currentStep, goal.totalSteps, model.speed,
                                  model.index, model.count, model.canReport);
    if (!news && key == hud.shown) return;
    hud.shown = std::move(key);
    if (news) Show(model);
    else if (hud.visible) SnagwireGoalBannerManaged::Show(model);
}

void ShowNow() {
    hud.celebrating = false;
    RebuildView();
    RenderCurrent(State::Active, {}, true);
}

// ---- What the reporter tells

void OnGoalHit(const std::string&, const std::string& text) {
    if (!hud.enabled) return;
    hud.celebrating = true;
    Show({.state = State::Celebrate, .body = text});
}

void OnGoalMiss(const std::string& id, const std::string& reason) {
    if (!hud.enabled || hud.celebrating || !hud.visible) return;
    if (hud.cursor < hud.view.size() && hud.view[hud.cursor].id == id) RenderCurrent(State::Shake, reason, true);
}

void OnProgress() {
    if (!hud.enabled || hud.celebrating) return;
    RebuildView();
    RenderCurrent(State::Active, {}, false);
}

// ---- What the tester does

void Move(int by) {
    RebuildView();
    if (hud.view.empty()) return Hide();
    hud.cursor = (hud.cursor + hud.view.size() + std::size_t(by)) % hud.view.size();
    hud.pinned = hud.view[hud.cursor].id;
    RenderCurrent(State::Active, {}, true);
}

void SkipCurrent() {
    if (hud.cursor >= hud.view.size()) return;
    hud.skipped.insert(hud.view[hud.cursor].id);
    hud.pinned.clear();
    for (std::size_t i = 1; i < hud.view.size() && hud.pinned.empty(); i++)
        if (const GoalHudItem& next = hud.view[(hud.cursor + i) % hud.view.size()]; !hud.skipped.contains(next.id))
            hud.pinned = next.id;
    RebuildView();
    RenderCurrent(State::Active, {}, true);
}

void SetSpeed(std::size_t speed) {
    hud.speed = speed;
    Timescale::SetNormal(float(kSpeeds[speed]));
}

void CycleSpeed() {
    SetSpeed((hud.speed + 1) % std::size(kSpeeds));
    if (!hud.celebrating) RenderCurrent(State::Active, {}, true);
}

void ReportCurrent() {
    if (hud.cursor >= hud.view.size()) return;
    const GoalHudItem& goal = hud.view[hud.cursor];
    const GoalReportState judged = GoalReporter::GetReportState(goal.id);
    std::string text = "QA goal: " + goal.text;
    const auto add = [&](const char* before, const std::string& what) {
        if (!what.empty()) text += before + what;
    };
    add("\nHow to get here: ", goal.instructions);
    if (judged.isAssertion && !judged.lastWasHit && !judged.lastMissReason.empty()) {
        add("\n\nWhat went wrong: ", judged.lastMissReason);
        add("\nExpected: ", judged.expectedText);
        add("\nGot: ", judged.lastActualText);
    } else {
        add("\n\nExpected: ", goal.expectedText);
    }
    Snagwire::ReportFromGoal(goal.id, goal.text, text + "\n\n");
}

// ---- By HTTP and in tours

Json::List PlatformsOf(const GoalNeeds& needs) {
    constexpr const char* kNames[] = {"Editor", "Windows", "Mac", "Linux", "Android", "iOS"};
    Json::List names;
    for (std::size_t i = 0; i < std::size(kNames); i++)
        if (int(needs.platforms) >> i & 1) names.push_back(kNames[i]);
    return names;
}

Json GoalList(const RemoteRequest&) {
    Json::List list;
    for (const GoalHudItem& goal : GoalReporter::GetPendingGoals()) {
        const GoalReportState judged = GoalReporter::GetReportState(goal.id);
        Json::Map each{{"id", goal.id}, {"text", goal.text}, {"instructions", goal.instructions}};
        if (judged.isAssertion) each.Set("missed", judged.lastMissReason);
        if (goal.totalSteps > 0) each.Set("done", goal.currentStep).Set("of", goal.totalSteps);
        if (goal.needs.players > 1) each.Set("players", goal.needs.players);
        if (goal.needs.allPlayers) each.Set("allPlayers", true);
        if (goal.needs.platforms != GoalPlatform::Any) each.Set("platforms", PlatformsOf(goal.needs));
        list.push_back(std::move(each));
    }
    return Json::Map{{"pending", std::move(list)}};
}

Json Command(const RemoteRequest& request) {
    if (request.Has("on")) SnagwireGoalHud::SetEnabled(request.Flag("on"));
    if (request.Has("action")) SnagwireGoalHud::HandleAction(request.Text("action"));
    return Json::Map{{"ok", true}};
}

Task<> Switch(std::vector<std::string> words) {
    if (words.size() != 1 || (words[0] != "on" && words[0] != "off")) throw ArgumentError("Say on or off");
    if (!RoleState::IsInternal()) throw InvalidOperation("Goals are for testers: the game needs --development");
    SnagwireGoalHud::SetEnabled(words[0] == "on");
    co_return;
}

Task<> ExpectGoal(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say the key of the goal");
    const GoalReportState judged = GoalReporter::GetReportState(words[0]);
    if (!judged.isAssertion) throw Error("No such goal was declared on the way here");
    if (!judged.lastWasHit) throw Error(judged.lastMissReason);
    if (judged.lastActualText.empty()) throw Error("It was met right after an exception, which doesn't count");
    co_return;
}

const RemoteRoute list{"GET /goals", &GoalList}, command{"POST /goals", &Command};
const TourStep goals{"goals", &Switch}, expectGoal{"expect goal", &ExpectGoal};

const StartupHook hook{Startup::BeforeFirstScene, [] {
                           if (!RoleState::IsInternal()) return;
                           GoalReporter::Hit.Add(&OnGoalHit).Forget();
                           GoalReporter::Missed.Add(&OnGoalMiss).Forget();
                           GoalReporter::Progressed.Add(&OnProgress).Forget();
                           Log::Listen(ListenOn::AnyThread, [](const LogEntry& entry) {
                               if (entry.kind == LogKind::Exception) GoalReporter::NoteException(entry.message);
                           }).Forget();
                       }};

}  // namespace

bool SnagwireGoalHud::IsEnabled() { return hud.enabled; }

void SnagwireGoalHud::SetEnabled(bool on) {
    if (hud.enabled == on) return;
    hud.enabled = on;
    hud.pinned.clear();
    if (on) return ShowNow();
    if (hud.speed) SetSpeed(0);
    Hide();
}

void SnagwireGoalHud::HandleAction(std::string_view action) {
    if (!hud.enabled) return;
    if (action == "next") Move(1);
    else if (action == "prev") Move(-1);
    else if (action == "skip") SkipCurrent();
    else if (action == "speed") CycleSpeed();
    else if (action == "report") ReportCurrent();
    else if (action == "show") ShowNow();
}

}  // namespace game
