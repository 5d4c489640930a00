// What a test does as a player would: the class ActionExecutor.
#include <fmt/format.h>

#include "engine/input/screen.h"
#include "engine/types/type.h"
#include "game/qa/remote/value_json.h"
#include "game/qa/runs/awaited.h"
#include "game/qa/runs/search_api.h"
#include "game/qa/runs/test_action.h"
#include "game/qa/runs/test_run.h"

using namespace engine;

namespace game {
namespace {

enum class SwipeDirection { Left, Right, Up, Down };
void Describe(Type<SwipeDirection>& t) {
    t.Name("VYRGames.SnagwireSdk.SwipeDirection");
    t.Value("Left", SwipeDirection::Left).Value("Right", SwipeDirection::Right);
    t.Value("Up", SwipeDirection::Up).Value("Down", SwipeDirection::Down);
}
std::string NameOf(SwipeDirection direction) {
    constexpr const char* kNames[] = {"left", "right", "up", "down"};
    return kNames[int(direction) & 3];
}

// ---- From a call of a script to a program's action. See actions.cpp for what each takes.

using Parameters = std::vector<std::pair<const char*, Json>>;

struct Aim {
    Value target;
    double searchTime = -1;  // seconds; below 0: as usual
    int index = 0;
};

Value Start(std::string method, const char* action, std::optional<Search> target, const Parameters& parameters) {
    Json::Map request{{"action", action}};
    std::string text = target ? target->ToString() : "";
    if (target)
        for (const auto& [key, value] : target->Target()) request.Set(key, value);
    for (const auto& [key, value] : parameters) {
        request.Set(key, value);
        text += (text.empty() ? "" : ", ") + (value.AsText() ? *value.AsText() : value.Serialize());
    }
    return Awaited(Do({method + "(" + text + ")", std::move(request), std::move(target)})).AsValue();
}
Value Start(const char* method, const char* action, const Parameters& parameters = {}) {
    return Start(method, action, std::nullopt, parameters);
}
Value On(const Aim& aim, const char* method, const char* action, Parameters parameters = {}) {
    Search search = SearchOf(aim.target);
    if (aim.index != 0) search.index = aim.index;
    if (aim.searchTime >= 0) parameters.emplace_back("searchTime", aim.searchTime);
    return Start(method, action, std::move(search), parameters);
}

Json Shares(Vec2 pixels) { return Json::List{pixels.x / float(Screen::Width()), pixels.y / float(Screen::Height())}; }
Json TargetIn(const Value& given) { return SearchOf(given).Target(); }

Task<Value> Find(Search search, bool isNeeded, double seconds) {
    if (isNeeded)
        co_await Do({"Find(" + search.ToString() + ")",
                     search.Target().Set("action", "exists").Set("required", true).Set("seconds", seconds), search});
    Value found = co_await FindFor(search, seconds);
    co_return found;
}

// ---- What scripts see

struct ActionExecutor {
    static void Describe(Type<ActionExecutor>& t) {
        t.Name("VYRGames.SnagwireSdk.ActionExecutor");
        DescribePointer(t);
        DescribeGestures(t);
        DescribeKeys(t);
        DescribeControls(t);
        DescribeWaits(t);
        DescribeObjects(t);
    }

    static void DescribePointer(Type<ActionExecutor>& t) {
        const ParameterDescription searchTime{"searchTime", -1.0}, index{"index", 0}, duration{"duration", 0.15},
            holdTime{"holdTime", 0.05};
        t.Method(
             "Click", +[](Value on, double time, int index) { return On({on, time, index}, "Click", "click"); })
            .Takes({"search", searchTime, index});
        t.Method(
             "DoubleClick",
             +[](Value on, double time, int index) { return On({on, time, index}, "DoubleClick", "doubleclick"); })
            .Takes({"search", searchTime, index});
        t.Method(
             "TripleClick",
             +[](Value on, double time, int index) { return On({on, time, index}, "TripleClick", "tripleclick"); })
            .Takes({"search", searchTime, index});
        t.Method(
             "Hold", +[](Value on, double seconds, double time,
                         int index) { return On({on, time, index}, "Hold", "hold", {{"seconds", seconds}}); })
            .Takes({"search", "seconds", searchTime, index});
        t.Method(
             "ClickAt", +[](Vec2 share) { return Start("ClickAt", "click", {{"at", Json::List{share.x, share.y}}}); })
            .Takes({"normalizedPosition"});
        t.Method(
             "DoubleClickAt", +[](Vec2 at) { return Start("DoubleClickAt", "doubleclick", {{"at", Shares(at)}}); })
            .Takes({"screenPosition"});
        t.Method(
             "TripleClickAt", +[](Vec2 at) { return Start("TripleClickAt", "tripleclick", {{"at", Shares(at)}}); })
            .Takes({"screenPosition"});
        t.Method(
             "HoldAt",
             +[](Vec2 at, double seconds) { return Start("HoldAt", "hold", {{"at", Shares(at)}, {"seconds", seconds}}); })
            .Takes({"screenPosition", "seconds"});
        t.Method(
             "Drag",
             +[](Value on, Vec2 by, double duration, double time, int index, double holdTime) {
                 return On({on, time, index}, "Drag", "drag",
                           {{"direction", Shares(by)}, {"duration", duration}, {"holdTime", holdTime}});
             })
            .Takes({"search", "direction", duration, searchTime, index, holdTime});
        t.Method(
             "DragTo",
             +[](Value from, Value to, double duration, double holdTime) {
                 return Start(
                     "DragTo", "drag",
                     {{"from", TargetIn(from)}, {"to", TargetIn(to)}, {"duration", duration}, {"holdTime", holdTime}});
             })
            .Takes({"fromSearch", "toSearch", duration, holdTime});
    }

    static void DescribeGestures(Type<ActionExecutor>& t) {
        const ParameterDescription distance{"distance", 0.2}, duration{"duration", 0.15};
        t.Method(
             "Swipe",
             +[](SwipeDirection way, double distance, double duration) {
                 return Start("Swipe", "swipe",
                              {{"direction", NameOf(way)}, {"distance", distance}, {"duration", duration}});
             })
            .Takes({"direction", distance, duration});
        t.Method(
             "Swipe",
             +[](Value on, SwipeDirection way, double distance, double duration) {
                 return On({on}, "Swipe", "swipe",
                           {{"direction", NameOf(way)}, {"distance", distance}, {"duration", duration}});
             })
            .Takes({"search", "direction", distance, duration});
        t.Method(
             "TwoFingerSwipe",
             +[](SwipeDirection way, double distance, double duration) {
                 return Start("TwoFingerSwipe", "twofingerswipe",
                              {{"direction", NameOf(way)}, {"distance", distance}, {"duration", duration}});
             })
            .Takes({"direction", distance, duration});
        t.Method(
             "Pinch", +[](double scale,
                          double duration) { return Start("Pinch", "pinch", {{"scale", scale}, {"duration", duration}}); })
            .Takes({"scale", duration});
        t.Method(
             "Rotate",
             +[](double degrees, double duration) {
                 return Start("Rotate", "rotate", {{"degrees", degrees}, {"duration", duration}});
             })
            .Takes({"degrees", duration});
    }

    static void DescribeKeys(Type<ActionExecutor>& t) {
        t.Method("PressKey", +[](std::string key) { return Start("PressKey", "key", {{"key", key}}); }).Takes({"keyName"});
        t.Method(
             "PressKeys", +[](std::string text) { return Start("PressKeys", "keys", {{"text", text}}); })
            .Takes({"text"});
        t.Method(
             "HoldKey", +[](std::string key,
                            double duration) { return Start("HoldKey", "holdkey", {{"key", key}, {"duration", duration}}); })
            .Takes({"keyName", "duration"});
        t.Method(
             "HoldKeys",
             +[](double duration, std::vector<std::string> keys) {
                 return Start("HoldKeys", "holdkeys",
                              {{"keys", Json::List(keys.begin(), keys.end())}, {"duration", duration}});
             })
            .Takes({"duration", Rest("keyNames")});
        t.Method(
             "TypeText", +[](std::string text) { return Start("TypeText", "typetext", {{"value", text}}); })
            .Takes({"text"});
        t.Method(
             "Type",
             +[](Value on, std::string text, bool clear, bool enter, double time, int index) {
                 return On({on, time, index}, "Type", "type", {{"value", text}, {"clear", clear}, {"enter", enter}});
             })
            .Takes({"search", "text", {"clearFirst", true}, {"pressEnter", false}, {"searchTime", -1.0}, {"index", 0}});
        t.Method(
             "TextInput",
             +[](Value on, std::string text, double time, bool enter) {
                 return On({on, time}, "TextInput", "type", {{"value", text}, {"enter", enter}});
             })
            .Takes({"search", "input", {"seconds", kPatience}, {"pressEnter", false}});
    }

    static void DescribeControls(Type<ActionExecutor>& t) {
        const ParameterDescription searchTime{"searchTime", -1.0};
        t.Method(
             "Scroll", +[](Value on, double delta) { return On({on}, "Scroll", "scroll", {{"delta", delta}}); })
            .Takes({"search", "delta"});
        t.Method(
             "Scroll", +[](Value on, std::string way,
                           double amount) { return On({on}, "Scroll", "scroll", {{"direction", way}, {"amount", amount}}); })
            .Takes({"search", "direction", {"amount", 0.3}});
        t.Method(
             "ScrollTo",
             +[](Value list, Value target) { return On({list}, "ScrollTo", "scrollto", {{"target", TargetIn(target)}}); })
            .Takes({"scrollViewSearch", "targetSearch"});
        t.Method(
             "ScrollToAndClick",
             +[](Value list, Value target) {
                 return On({list}, "ScrollToAndClick", "scrolltoandclick", {{"target", TargetIn(target)}});
             })
            .Takes({"scrollViewSearch", "targetSearch"});
        t.Method(
             "SetSlider",
             +[](Value on, double value, double time) { return On({on, time}, "SetSlider", "slider", {{"value", value}}); })
            .Takes({"search", "normalizedValue", searchTime});
        t.Method(
             "ClickSlider", +[](Value on, double value,
                                double time) { return On({on, time}, "ClickSlider", "clickslider", {{"value", value}}); })
            .Takes({"search", "normalizedValue", searchTime});
        t.Method(
             "DragSlider",
             +[](Value on, double from, double to, double time) {
                 return On({on, time}, "DragSlider", "slider", {{"from", from}, {"value", to}});
             })
            .Takes({"search", "fromValue", "toValue", searchTime});
        t.Method(
             "SetScrollbar", +[](Value on, double value,
                                 double time) { return On({on, time}, "SetScrollbar", "scrollbar", {{"value", value}}); })
            .Takes({"search", "normalizedValue", searchTime});
        t.Method(
             "ClickDropdown",
             +[](Value on, Value option, double time) {
                 return On({on, time}, "ClickDropdown", "dropdown", {{"option", JsonOf(option)}});
             })
            .Takes({"search", "option", searchTime});
        t.Method("RandomClick", +[] { return Start("RandomClick", "randomclick"); });
    }

    static void DescribeWaits(Type<ActionExecutor>& t) {
        t.Method(
             "Wait", +[](double seconds) { return Start("Wait", "wait", {{"seconds", seconds}}); })
            .Takes({{"seconds", 1.0}});
        t.Method(
             "WaitFor", +[](Value on, double timeout) { return On({on}, "WaitFor", "waitfor", {{"seconds", timeout}}); })
            .Takes({"search", {"timeout", kPatience}});
        t.Method(
             "WaitFor",
             +[](Value on, std::string text, double timeout) {
                 return On({on}, "WaitFor", "waitfor", {{"expected", text}, {"seconds", timeout}});
             })
            .Takes({"search", "expectedText", {"timeout", kPatience}});
        t.Method(
             "WaitForNot",
             +[](Value on, double timeout) { return On({on}, "WaitForNot", "waitfornot", {{"seconds", timeout}}); })
            .Takes({"search", {"timeout", kPatience}});
        t.Method(
             "WaitForStableFrameRate",
             +[](double least, int frames, double timeout) {
                 return Start("WaitForStableFrameRate", "waitfps",
                              {{"minFps", least}, {"stableFrames", frames}, {"timeout", timeout}});
             })
            .Takes({{"minFps", 20.0}, {"stableFrames", 5}, {"timeout", kPatience}});
        t.Method(
             "WaitFramerate",
             +[](int rate, double sample, double timeout) {
                 return Start("WaitFramerate", "waitframerate",
                              {{"fps", rate}, {"sampleDuration", sample}, {"timeout", timeout}});
             })
            .Takes({"averageFps", {"sampleDuration", 2.0}, {"timeout", 60.0}});
        t.Method(
             "SceneChange", +[](double seconds) { return Start("SceneChange", "scenechange", {{"seconds", seconds}}); })
            .Takes({{"seconds", 30.0}});
        t.Method(
             "FastForward",
             +[](double scale, std::optional<std::string> goal, bool untilSceneChange, double seconds) {
                 return Start(
                     "FastForward", "fastforward",
                     {{"scale", scale}, {"goal", goal}, {"untilSceneChange", untilSceneChange}, {"seconds", seconds}});
             })
            .Takes({{"scale", 4.0}, {"untilGoal", ""}, {"untilSceneChange", true}, {"seconds", 120.0}});
    }

    static void DescribeObjects(Type<ActionExecutor>& t) {
        t.Method(
             "Find", +[](Value what, bool isNeeded,
                         double seconds) { return Awaited(Find(SearchOf(what), isNeeded, seconds)).AsValue(); })
            .Takes({"search", {"throwIfMissing", true}, {"seconds", kPatience}});
        t.Method("GetValue", +[](std::string path) { return ValueAt(path); }).Takes({"path"});
        t.Method("Enable", +[](Value on) { return On({on}, "Enable", "enable"); }).Takes({"search"});
        t.Method("Disable", +[](Value on) { return On({on}, "Disable", "disable"); }).Takes({"search"});
        t.Method("Freeze", +[](Value on) { return On({on}, "Freeze", "freeze"); }).Takes({"search"});
        t.Method("NoClip", +[](Value on) { return On({on}, "NoClip", "noclip"); }).Takes({"search"});
        t.Method("Clip", +[](Value on) { return On({on}, "Clip", "clip"); }).Takes({"search"});
        t.Method(
             "Teleport",
             +[](Value on, Vec3 to) {
                 return On({on}, "Teleport", "teleport", {{"position", Json::List{to.x, to.y, to.z}}});
             })
            .Takes({"search", "worldPosition"});
        t.Method("Snapshot", +[] { return Start("Snapshot", "snapshot"); });
        t.Method("Screenshot", +[] { return Start("Screenshot", "screenshot"); });
    }
};

}  // namespace
}  // namespace game
