#include "game/qa/automation/actions.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/input/key.h"
#include "engine/input/on_screen.h"
#include "engine/input/screen.h"
#include "engine/ui/survey.h"
#include "game/framework/util/small_letters.h"
#include "game/qa/automation/action_calls.h"
#include "game/qa/automation/chance.h"
#include "game/qa/automation/outcome.h"
#include "game/qa/automation/search.h"
#include "game/qa/remote/remote_input.h"
#include "game/qa/runs/search_api.h"
#include "game/qa/runs/test_run.h"
#include "game/qa/steps/targets.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kNoTarget =
    "No target specified. Use one or more of: text, name, type, near, adjacent, tag, path, class, any, at";

using Lines = std::vector<std::string>;

// Puts a text between quotes, so that it is one word of a step.
std::string Quoted(std::string_view text) {
    std::string word = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\') word += '\\';
        word += c == '\n' ? ' ' : c;  // a new line would end the step
    }
    return word + '"';
}

// What an action is done to: a place, as shares of the screen, or something that search.h finds. If both are given, the
// place counts.
struct Target {
    std::optional<Vec2> at;
    std::optional<Search> search;
    explicit Target(const Json::Map& body) : search(Search::Of(body)) {
        const Json::List* const place = body["at"].AsList();
        if (!place || place->size() != 2) return;
        at = Vec2(float((*place)[0].AsNumber().value_or(0)), float((*place)[1].AsNumber().value_or(0)));
    }
    explicit operator bool() const { return at || search; }

    void Check() const {
        if (!at) return;
        for (const auto& [axis, share] : {std::pair('x', at->x), std::pair('y', at->y)})
            if (!(share >= 0 && share <= 1))
                throw ArgumentError(fmt::format("normalizedPosition.{} must be between 0 and 1, got {}", axis, share));
    }

    // The target as one word of a step. A place is given in shares, so that a recorded line works in a window of any size.
    std::string Words() const { return at ? fmt::format("at={},{}", at->x, at->y) : Quoted(search->Words()); }
};

// An action with its parameters, as its sender wrote it.
struct Asked {
    const RemoteRequest& request;
    std::string name;
    Target target;

    double Number(const char* key, double otherwise) const { return request.Number(key, otherwise); }
    double Share(const char* key, double otherwise = 0) const {
        const double share = Number(key, otherwise);
        if (!(share >= 0 && share <= 1)) throw ArgumentError(fmt::format("{} must be between 0 and 1, got {}", key, share));
        return share;
    }
    std::string Text(const char* key, std::string_view otherwise = {}) const { return request.Text(key, otherwise); }
    bool Has(const char* key) const { return !request.Member(key).IsNull(); }
    double Seconds(double otherwise) const {
        return std::clamp(Number("duration", Number("seconds", otherwise)), 0.0, 600.0);
    }
    double Patience() const {  // seconds, for the target
        const double asked = Number("searchTime", -1);
        return asked < 0 ? 10 : std::min(asked, 600.0);
    }
    // The same for a step that looks for the target itself
    std::string Within() const { return Has("searchTime") ? fmt::format(" within={}", Patience()) : ""; }
    std::string Aim() const { return target.Words(); }
    void Require(const char* key, const char* what) const {
        if (!Has(key)) throw ArgumentError(name + " requires '" + key + "'" + what);
    }
};

std::string Wait(double seconds) { return fmt::format("wait {}", seconds); }

// The picture lies among those of the run.
Lines TakePicture(const Asked& asked) {
    std::string name = asked.Text("file");
    if (!name.empty() && !Files::IsPlainName(name)) throw ArgumentError("This is no plain name of a file: " + name);
    name = name.empty() ? "action.jpg" : name + ".png";
    Outcome() = Files::In(TestRunFolder(), name).string();
    return {"picture " + Quoted(name)};
}

// ---- Keys and texts

std::string KeyOf(std::string_view name) {
    const std::string word = KeyWord(name);
    if (KeyNamed(word) != Key::None) return Quoted(word);
    throw ArgumentError(
        "unknown key '" + std::string(name) +
        "'. Use a single character, a key code name (e.g. Return, F5, LeftShift) or an alias: enter, esc, up, "
        "down, left, right, bs/backspace, del, space, tab, shift, ctrl/control, alt");
}

Lines PressKey(const Asked& asked) {
    asked.Require("key", "");
    // In one step: between two, slow frames may pass, and menus would take the key for held
    return {"keys " + KeyOf(asked.Text("key"))};
}

Lines HoldKeys(const Asked& asked) {
    Lines down, up;
    const auto add = [&](std::string_view name) {
        const std::string key = KeyOf(name);
        down.push_back("press " + key);
        up.push_back("release " + key);
    };
    if (asked.name == "holdkey") {
        asked.Require("key", "");
        add(asked.Text("key"));
    } else {
        const Json keys = asked.request.Member("keys");
        if (!keys.AsList()) throw ArgumentError("holdkeys requires 'keys' array");
        if (keys.AsList()->empty()) throw ArgumentError("holdkeys requires at least one key");
        for (const Json& key : *keys.AsList()) add(key.AsText() ? *key.AsText() : key.Serialize());
    }
    down.push_back(Wait(asked.Seconds(1)));
    down.insert(down.end(), up.begin(), up.end());
    return down;
}

// "w1" presses W and then 1. Characters without a key of their own are skipped.
Lines StrikeKeys(const Asked& asked) {
    std::string line = "keys";
    for (const char c : asked.Text("text", asked.Text("value"))) {
        const std::string word = c == '\t' ? "Tab" : c == '\n' ? "Return" : KeyWord(std::string_view(&c, 1));
        if (KeyNamed(word) != Key::None) line += " " + Quoted(word);
    }
    return {line};
}

// Replaces the text in the field, unless "clear" is false.
Lines TypeInto(const Asked& asked) {
    const std::string value = asked.Text("value");
    const bool appends = asked.name == "type" && !asked.request.Flag("clear", true);
    Lines lines{"tap " + asked.Aim()};
    if (appends) lines.push_back("keys End");
    else lines.insert(lines.end(), {"press LeftControl", "keys A", "release LeftControl"});
    if (!value.empty()) lines.push_back("type " + Quoted(value));
    else if (!appends) lines.push_back("keys Delete");
    if (asked.name == "type" && asked.request.Flag("enter")) lines.push_back("keys Return");
    return lines;
}

// ---- Fingers and the mouse

// Without a target, the gesture is made in the middle of the screen.
Lines Gesture(const std::string& step, const Asked& asked) {
    std::string line = asked.target ? step + " " + asked.Aim() : step;
    if (asked.Has("duration")) line += fmt::format(" for={}", asked.Number("duration", 0));
    if (asked.Has("distance")) line += fmt::format(" way={}", asked.Share("distance"));
    if (asked.Has("fingerSpacing")) line += fmt::format(" apart={}", asked.Share("fingerSpacing"));
    // a step counts this from the middle, so twice as much
    if (asked.Has("fingerDistance")) line += fmt::format(" apart={}", asked.Share("fingerDistance") * 2);
    return {line};
}

Lines Swipe(const Asked& asked) {
    const bool isOne = asked.name == "swipe";
    const std::string way = asked.Text("direction", isOne ? "left" : "up"), lower = InSmallLetters(way);
    if (lower != "left" && lower != "right" && lower != "up" && lower != "down")
        throw ArgumentError("Unknown swipe direction: '" + way + "'. Valid: left, right, up, down");
    return Gesture((isOne ? "swipe " : "swipe both ") + lower, asked);
}

Lines Hold(const Asked& asked) { return {"point " + asked.Aim(), "hold", Wait(asked.Seconds(1)), "let go"}; }

// {"text":"Levels","direction":"down","amount":0.3} scrolls there with the wheel, {"delta":-120} by one notch.
Lines Scroll(const Asked& asked) {
    constexpr double kNotch = 120, kWhole = 500;
    const Target& target = asked.target;
    if (target.search && asked.request.Member("direction").AsText()) {
        const double notches = asked.Share("amount", 0.3) * kWhole / kNotch;
        const std::string way = InSmallLetters(asked.Text("direction"));
        const double up = way == "up"     ? notches
                          : way == "down" ? -notches
                                          : 0,
                     right = way == "right"  ? notches
                             : way == "left" ? -notches
                                             : 0;
        return {"point " + Quoted(target.search->Words()), fmt::format("roll {} {}", up, right)};
    }
    const std::string place = target ? asked.Aim() : "at=0.5,0.5";
    return {"point " + place, fmt::format("roll {}", asked.Number("delta", -kNotch) / kNotch)};
}

Lines Drag(const Asked& asked) {
    std::string button = InSmallLetters(asked.Text("button"));
    if (button != "right" && button != "middle") button = "left";
    const std::string manner =
        fmt::format(" for={} hold={} with={}", asked.Number("duration", 0.15), asked.Number("holdTime", 0.05), button);
    const Json way = asked.request.Member("direction"), from = asked.request.Member("from"), to = asked.request.Member("to");
    if (way.AsList() && way.AsList()->size() == 2) {
        const auto by = [&](std::size_t i) { return (*way.AsList())[i].AsNumber().value_or(0); };
        return {fmt::format("drag {} {:.0f} {:.0f}", asked.target ? asked.target.Words() : "at=0.5,0.5",
                            by(0) * Screen::Width(), by(1) * Screen::Height()) +
                manner};
    }
    if (!from.AsMap() || !to.AsMap()) throw ArgumentError("drag requires 'from'+'to' objects, or 'direction':[x,y]");
    const Target begin(*from.AsMap()), end(*to.AsMap());
    if (!begin || !end) throw ArgumentError(kNoTarget);
    return {"haul " + begin.Words() + " " + end.Words() + manner};
}

Lines TapAnything(const Asked& asked) {
    std::vector<Sight> all = asked.target.search ? asked.target.search->FindAll() : Sight::All();
    std::erase_if(all, [](const Sight& one) { return !one.IsControl() || !one.IsOnScreen() || one.IsCovered(); });
    if (all.empty()) Log::Warning("[UIAutomation] no clickable elements found");
    if (all.empty()) return {};
    const Sight& one = all[std::size_t(Chance().Range(0, int(all.size())))];
    Outcome() = AsFound(one);
    const Vec2 place = one.Middle();
    return {fmt::format("tap at={:.4f},{:.4f}", place.x / float(Screen::Width()), place.y / float(Screen::Height()))};
}

Lines Explore(const Asked& asked) {
    const std::string mode = InSmallLetters(asked.Text("mode", "time"));
    const double value = asked.Number("value", 10);
    std::string line = "explore ";
    if (mode == "time") line += fmt::format("{}", asked.Number("seconds", value));
    else if (mode == "actions") line += fmt::format("{} times", int(asked.Number("count", value)));
    else if (mode == "deadend") line += "until stuck";
    else throw ArgumentError("Unknown autoexplore mode: '" + mode + "'. Valid: time, actions, deadend");
    line += fmt::format(" pause={}", asked.Number("delay", 0.5));
    if (asked.Has("seed")) line += fmt::format(" seed={}", asked.request.Int("seed"));
    return {mode == "deadend" && asked.request.Flag("tryBack") ? line : line + " stay"};
}

// ---- Lists, sliders, choices

// Searches all lists, or only one: {"name":"levels","target":{"text":"Big Kicker"}}
Lines ScrollTo(const Asked& asked) {
    const Json item = asked.request.Member("target");
    if (!item.AsMap()) throw ArgumentError(asked.name + " requires a 'target' object");
    const std::optional<Search> wanted = Search::Of(*item.AsMap());
    if (!wanted) throw ArgumentError(kNoTarget);
    const std::string words = Quoted(wanted->Words());
    Lines lines{"scroll to " + words + " " + asked.Aim()};
    if (asked.Has("attempts")) lines[0] += fmt::format(" pages={}", asked.request.Int("attempts"));
    lines[0] += asked.Within();
    if (asked.name == "scrolltoandclick") lines.push_back("tap " + words);
    return lines;
}

Lines Slide(const Asked& asked) {
    asked.Require("value", " (0-1 normalized)");
    std::string line =
        fmt::format("{} {} {}", asked.name == "scrollbar" ? "slide scrollbar" : "slide", asked.Aim(), asked.Share("value"));
    if (asked.name == "slider" && asked.Has("from"))
        line += fmt::format(" from={} for={} hold={}", asked.Share("from"), asked.Number("duration", 0.15),
                            asked.Number("holdTime", 0.05));
    return {line + asked.Within()};
}

Lines Choose(const Asked& asked) {
    asked.Require("option", " (int index or string label)");
    const Json option = asked.request.Member("option");
    return {"pick " + asked.Aim() + " " +
            Quoted(option.AsNumber() ? fmt::format("#{:.0f}", *option.AsNumber()) : asked.Text("option")) + asked.Within()};
}

// ---- Waits

Lines WaitFor(const Asked& asked) {
    std::string line = (asked.name == "waitfornot" ? "expect no target " : "expect target ") + asked.target.Words();
    if (asked.name == "waitfor" && asked.Has("expected")) line += " " + Quoted("says=" + asked.Text("expected"));
    return {line + fmt::format(" for={}", std::clamp(asked.Number("seconds", 10), 0.0, 600.0))};
}

Lines FastForward(const Asked& asked) {
    std::string line = fmt::format("fast forward {}", asked.Number("scale", 4));
    // "goal" may be null, which means that there is none
    if (!asked.request.Has("goal") || asked.Has("goal")) line += " " + Quoted(asked.Text("goal"));
    line += fmt::format(" for={}", std::clamp(asked.Number("seconds", 120), 0.0, 600.0));
    return {asked.request.Flag("untilSceneChange", true) ? line : line + " on"};
}

// ---- Objects

Lines Trick(const char* trick, const Asked& asked) {
    const std::string line = fmt::format("object {} {} for={}", trick, asked.Aim(), asked.Patience());
    return {asked.request.Flag("includeChildren", true) ? line : line + " alone"};
}

Lines Teleport(const Asked& asked) {
    const Json position = asked.request.Member("position");
    if (!position.AsList()) throw ArgumentError("teleport requires 'position' array [x, y, z]");
    if (position.AsList()->size() < 3) throw ArgumentError("teleport 'position' requires 3 values [x, y, z]");
    std::string line = "object teleport " + asked.Aim();
    for (std::size_t i = 0; i < 3; i++) line += fmt::format(" {}", (*position.AsList())[i].AsNumber().value_or(0));
    return {line + fmt::format(" for={}", asked.Patience())};
}

Lines GetValue(const Asked& asked) {
    asked.Require("path", " (static reflection path)");
    return {"get value " + Quoted(asked.Text("path"))};
}

// What kind of target an action needs.
struct Aim {
    bool isNeeded = false;   // if false, the action may be done to the whole screen
    bool takesPlace = true;  // whether a place on the screen will do instead of a described target
    bool isAwaited = true;   // waits until the target is on the screen; else the step itself looks for it
};
constexpr Aim kNone{.isAwaited = false}, kPerhaps, kPressed{.isNeeded = true}, kField{.isNeeded = true, .takesPlace = false},
    kLookedFor{.isNeeded = true, .isAwaited = false}, kThing{.isNeeded = true, .takesPlace = false, .isAwaited = false};

constexpr struct Action {
    std::string_view name;
    Aim aim;
    Lines (*steps)(const Asked&);
} kActions[] = {
    {"click", kPressed, [](const Asked& a) -> Lines { return {"tap " + a.Aim()}; }},
    {"doubleclick", kPressed, [](const Asked& a) { return Lines(2, "tap " + a.Aim()); }},
    {"tripleclick", kPressed, [](const Asked& a) { return Lines(3, "tap " + a.Aim()); }},
    {"type", kField, &TypeInto},
    {"textinput", kField, &TypeInto},
    {"typetext", kNone, [](const Asked& a) -> Lines { return {"type " + Quoted(a.Text("text", a.Text("value")))}; }},
    {"swipe", kPerhaps, &Swipe},
    {"twofingerswipe", kPerhaps, &Swipe},
    {"scroll", kPerhaps, &Scroll},
    {"scrollto", kThing, &ScrollTo},
    {"scrolltoandclick", kThing, &ScrollTo},
    {"wait", kNone, [](const Asked& a) -> Lines { return {Wait(std::clamp(a.Number("seconds", 1), 0.0, 600.0))}; }},
    {"hold", kPressed, &Hold},
    {"drag", kPerhaps, &Drag},
    {"dropdown", kThing, &Choose},
    {"pinch", kPerhaps, [](const Asked& a) { return Gesture(fmt::format("pinch {}", a.Number("scale", 2)), a); }},
    {"rotate", kPerhaps, [](const Asked& a) { return Gesture(fmt::format("twist {}", a.Number("degrees", 90)), a); }},
    {"key", kNone, &PressKey},
    {"keys", kNone, &StrikeKeys},
    {"holdkey", kNone, &HoldKeys},
    {"holdkeys", kNone, &HoldKeys},
    {"slider", kThing, &Slide},
    {"clickslider", kThing, &Slide},
    {"scrollbar", kThing, &Slide},
    {"waitfor", kLookedFor, &WaitFor},
    {"waitfornot", kLookedFor, &WaitFor},
    {"waitfps", kNone,
     [](const Asked& a) -> Lines {
         return {fmt::format("settle {} {} {}", a.Number("minFps", 20), int(a.Number("stableFrames", 5)),
                             a.Number("timeout", 10))};
     }},
    {"waitframerate", kNone,
     [](const Asked& a) -> Lines {
         return {fmt::format("expect frame rate {} {} {}", a.Number("fps", 30), a.Number("timeout", 60),
                             a.Number("sampleDuration", 2))};
     }},
    {"scenechange", kNone,
     [](const Asked& a) -> Lines { return {fmt::format("expect scene change {}", a.Number("seconds", 30))}; }},
    {"fastforward", kNone, &FastForward},
    {"snapshot", kNone,
     [](const Asked& a) -> Lines {
         const int levels = a.request.Int("maxDepth", -1);
         return {levels < 0 ? "snapshot" : fmt::format("snapshot {}", levels)};
     }},
    {"screenshot", kNone, &TakePicture},
    {"randomclick", kPerhaps, &TapAnything},
    {"autoexplore", kNone, &Explore},
    {"enable", kThing, [](const Asked& a) { return Trick("enable", a); }},
    {"disable", kThing, [](const Asked& a) { return Trick("disable", a); }},
    {"freeze", kThing, [](const Asked& a) { return Trick("freeze", a); }},
    {"restore", kNone,
     [](const Asked& a) -> Lines { return {a.target.search ? "object restore " + a.Aim() : "object restore"}; }},
    {"teleport", kThing, &Teleport},
    {"noclip", kThing, [](const Asked& a) { return Trick("unclip", a); }},
    {"clip", kThing, [](const Asked& a) { return Trick("clip", a); }},
    {"getvalue", kNone, &GetValue},
    {"exists", kThing, [](const Asked&) { return Lines(); }},
    {"step", kNone, [](const Asked& a) -> Lines { return {a.Text("line")}; }},
};

// These are no methods of ActionExecutor: scripts restore by what a trick gives back, and have Find, GetValue and Play.
constexpr std::string_view kNotCalled[] = {"restore", "exists", "getvalue", "step"};
constexpr bool IsCalled(std::string_view action) { return std::ranges::count(kActionCalls, action, &ActionCall::action); }
static_assert(std::ranges::all_of(
                  kActions,
                  [](std::string_view action) { return IsCalled(action) != bool(std::ranges::count(kNotCalled, action)); },
                  &Action::name),
              "Say in action_calls.h how scripts call the action");
static_assert(std::ranges::all_of(
                  kActionCalls,
                  [](std::string_view action) { return std::ranges::count(kActions, action, &Action::name) == 1; },
                  &ActionCall::action),
              "A script calls an action that doesn't exist");

const Action& ActionNamed(std::string_view name) {
    const auto action = std::ranges::find(kActions, name, &Action::name);
    if (action != std::end(kActions)) return *action;
    std::string all;
    for (const Action& each : kActions) all += (all.empty() ? "" : ", ") + std::string(each.name);
    throw ArgumentError("Unknown action: '" + std::string(name) + "'. Valid: " + all);
}

}  // namespace

Task<std::vector<std::string>> StepsOfAction(RemoteRequest request) {
    if (request.body.find_first_not_of(" \t\r\n") == std::string::npos) throw ArgumentError("Empty action");
    try {
        Json::ParseObject(request.body);
    } catch (const FormatError& failure) {
        throw ArgumentError(std::string("Invalid JSON: ") + failure.what());
    }
    if (request.Member("action").IsNull()) throw ArgumentError("Missing 'action' field");
    Asked asked{request, InSmallLetters(request.Text("action")), Target(Json::ParseObject(request.body))};
    const auto& [name, aim, steps] = ActionNamed(asked.name);
    Target& target = asked.target;
    if (!aim.takesPlace) target.at.reset();
    if (aim.isNeeded && !target) throw ArgumentError(kNoTarget);
    if (name == "exists") {
        // A missing element is an error only with "required".
        if (!co_await Find(*target.search, request.Number("seconds", 1)) && request.Flag("required"))
            throw Error("exists: element not found — " + target.search->ToString());
        co_return Lines();
    }
    if (aim.takesPlace) target.Check();
    const Lines lines = steps(asked);  // called before waiting for the target, since it reports mistakes in the parameters
    const double patience = asked.Patience();
    if (aim.isAwaited && target.search && !target.at && name != "randomclick") {
        const std::optional<Sight> found = co_await Find(*target.search, patience);
        if (found && name == "click" && found->Activate()) co_return Lines();
        if (!found) throw Error(fmt::format("Element not found within {}s. There is {}", patience, WhatIsThere()));
    }
    co_return lines;
}

}  // namespace game
