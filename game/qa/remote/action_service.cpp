// To drive the game as a player does. An action is a step of a tour in another dress, so both have one engine.
//     POST /action {"action":"click","text":"PLAY"}        {"action":"holdkey","key":"W","seconds":2}
//     POST /action {"action":"step","line":"expect mode GameModeGarage"}
//     GET  /run-test/recorded?clear=1          what was done so far, as the text of a tour
#include <fmt/format.h>

#include <algorithm>

#include "engine/app/tour_player.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/input/screen.h"
#include "engine/scene/scenes.h"
#include "engine/ui/survey.h"
#include "game/framework/qa/test_reset.h"
#include "game/qa/remote/remote_input.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/test_run.h"
#include "game/qa/steps/input_visualizer.h"
#include "game/qa/steps/targets.h"

using namespace engine;

namespace game {

namespace {

using Lines = std::vector<std::string>;

// One word of a step.
std::string Quoted(std::string_view text) {
    std::string word = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\') word += '\\';
        word += c == '\n' ? ' ' : c;  // it would end the step
    }
    return word + '"';
}

std::string TextOf(const RemoteRequest& request) {
    for (const char* key : {"text", "name", "any"})
        if (const std::string text = request.Text(key); !text.empty()) return text;
    return "";
}

Vec2 PressableAt(const RemoteRequest& request) {
    if (const auto place = Find({TextOf(request), request.Text("path"), request.Int("index")})) return *place;
    throw ArgumentError("Nothing to press fits. There is " + WhatIsThere());
}

// A place in shares of the screen.
std::optional<Vec2> PlaceOf(const RemoteRequest& request) {
    const Json at = request.Member("at");
    if (!at.AsList() || at.AsList()->size() != 2) return {};
    const auto share = [&](std::size_t i) { return float((*at.AsList())[i].AsNumber().value_or(0)); };
    if (share(0) < 0 || share(0) > 1 || share(1) < 0 || share(1) > 1) throw ArgumentError("'at' lies off the screen");
    return Vec2(share(0), share(1));
}

constexpr const char* kNoTarget = "No target specified. Use one or more of: text, name, path, any, at";

// What it is done to: a place as shares of the screen, or a name or text on it.
std::string TargetOf(const RemoteRequest& request) {
    const auto pixels = [](Vec2 place) { return fmt::format("{:.0f} {:.0f}", place.x, place.y); };
    if (request.Has("index") || request.Has("path")) return pixels(PressableAt(request));
    if (const auto at = PlaceOf(request)) return pixels({at->x * float(Screen::Width()), at->y * float(Screen::Height())});
    if (const std::string text = TextOf(request); !text.empty()) return Quoted(AsWritten(text));
    throw ArgumentError(kNoTarget);
}

std::string Seconds(const RemoteRequest& request, double otherwise) {
    return fmt::format("wait {}", std::clamp(request.Number("duration", request.Number("seconds", otherwise)), 0.0, 600.0));
}

std::string KeyOf(const RemoteRequest& request) {
    if (!request.Has("key")) throw ArgumentError(request.Text("action") + " requires 'key'");
    return Quoted(KeyWord(request.Text("key")));
}

// An object of the scene, and what is done to it.
Lines Object(const char* trick, const RemoteRequest& request) {
    const std::string name = request.Text("name", request.Text("path"));
    if (name.empty()) throw ArgumentError(request.Text("action") + " requires 'name' or 'path'");
    return {fmt::format("object {} {}", trick, Quoted(name))};
}

Lines Teleport(const RemoteRequest& request) {
    const Json position = request.Member("position");
    if (!position.AsList()) throw ArgumentError("teleport requires 'position' array [x, y, z]");
    if (position.AsList()->size() < 3) throw ArgumentError("teleport 'position' requires 3 values [x, y, z]");
    std::string line = Object("teleport", request)[0];
    for (int i = 0; i < 3; i++) line += fmt::format(" {}", (*position.AsList())[std::size_t(i)].AsNumber().value_or(0));
    return {line};
}

Lines Explore(const RemoteRequest& request) {
    const std::string mode = request.Text("mode", "time");
    if (mode == "deadend") return {"explore until stuck"};
    if (mode != "time") throw ArgumentError("Unknown autoexplore mode: '" + mode + "'. Valid: time, deadend");
    return {fmt::format("explore {} {}", request.Number("seconds", request.Number("value", 10)), request.Int("seed", 1))};
}

Lines Slide(const RemoteRequest& request) {
    if (!request.Has("value")) throw ArgumentError(request.Text("action") + " requires 'value' (0-1 normalized)");
    return {fmt::format("slide {} {}", TargetOf(request), request.Number("value"))};
}

bool IsAimed(const RemoteRequest& request) {
    return request.Has("at") || request.Has("text") || request.Has("name") || request.Has("any");
}

// Without a target it is done in the middle of the screen.
Lines Gesture(const std::string& step, const RemoteRequest& request) {
    std::string line = IsAimed(request) ? step + " " + TargetOf(request) : step;
    static constexpr std::pair<const char*, const char*> kManner[] = {
        {"duration", "for"}, {"distance", "way"}, {"fingerSpacing", "apart"}, {"fingerDistance", "apart"}};
    for (const auto& [key, word] : kManner)
        if (request.Has(key)) line += fmt::format(" {}={}", word, request.Number(key));
    return {line};
}

Lines Scroll(const RemoteRequest& request) {
    const std::string roll = fmt::format("roll {}", request.Number("delta", -120) / 120);
    return IsAimed(request) ? Lines{"point " + TargetOf(request), roll} : Lines{roll};
}

// What it waits for need not be there yet.
Lines WaitFor(std::string step, const RemoteRequest& request) {
    const std::string text = TextOf(request), path = request.Text("path");
    const auto at = PlaceOf(request);
    if (at) step += fmt::format(" at={},{}", at->x, at->y);
    else if (text.empty() && path.empty() && !request.Has("index")) throw ArgumentError(kNoTarget);
    if (!text.empty()) step += " " + Quoted("text=" + text);
    if (!path.empty()) step += " " + Quoted("path=" + path);
    if (request.Has("index")) step += fmt::format(" index={}", request.Int("index"));
    return {step + fmt::format(" for={}", std::clamp(request.Number("seconds", 10), 0.0, 600.0))};
}

// In place of what the field holds, unless "clear" is false.
Lines TypeInto(const RemoteRequest& request) {
    const std::string value = request.Text("value");
    Lines lines{"tap " + TargetOf(request)};
    if (request.Flag("clear", true)) {
        lines.insert(lines.end(), {"press LeftControl", "keys A", "release LeftControl"});
        if (value.empty()) lines.push_back("keys Delete");
    }
    if (!value.empty()) lines.push_back("type " + Quoted(value));
    if (request.Flag("enter")) lines.push_back("keys Return");
    return lines;
}

Lines Choose(const RemoteRequest& request) {
    if (!request.Has("option") || !request.Member("option").AsText())
        throw ArgumentError("dropdown requires 'option' (string label)");
    return {"tap " + TargetOf(request), "tap " + Quoted(request.Text("option"))};
}

// An object in the body that names another element.
std::optional<RemoteRequest> Inner(const RemoteRequest& request, const char* key) {
    const Json inner = request.Member(key);
    return inner.AsMap() ? std::optional(RemoteRequest("POST", request.path, inner.Serialize())) : std::nullopt;
}

// {"name":"levels","target":{"text":"Big Kicker"}} searches one list; {"text":"Big Kicker"} searches all.
Lines ScrollTo(const RemoteRequest& request, bool click) {
    const auto target = Inner(request, "target");
    const std::string item = TextOf(target ? *target : request), list = target ? TextOf(request) : "";
    if (item.empty()) throw ArgumentError(request.Text("action") + " requires a 'target' object");
    Lines lines{"scroll to " + Quoted(item) + (list.empty() ? "" : " " + Quoted(list))};
    if (click) lines.push_back("tap " + Quoted(item));
    return lines;
}

Lines HoldKeys(const RemoteRequest& request) {
    const Json keys = request.Member("keys");
    if (!keys.AsList()) throw ArgumentError("holdkeys requires 'keys' array");
    if (keys.AsList()->empty()) throw ArgumentError("holdkeys requires at least one key");
    Lines lines{Seconds(request, 1)};
    for (const Json& key : *keys.AsList()) {
        const std::string name = Quoted(key.AsText() ? KeyWord(*key.AsText()) : "");
        lines.insert(lines.begin(), "press " + name);
        lines.push_back("release " + name);
    }
    return lines;
}

// "w1" presses W and then 1.
Lines StrikeKeys(const RemoteRequest& request) {
    std::string line = "keys";
    for (const char c : request.Text("text", request.Text("value"))) {
        const bool isDigit = std::isdigit(uint8_t(c));
        if (!isDigit && !std::isalpha(uint8_t(c)) && c != ' ') throw ArgumentError("keys takes letters, digits and spaces");
        line += c == ' ' ? " Space" : std::string(isDigit ? " Alpha" : " ") + char(std::toupper(uint8_t(c)));
    }
    return {line};
}

Lines TapAnything(const RemoteRequest& request) {
    const std::vector<ui::Pressable> all = ui::FindPressables();
    if (all.empty()) throw InvalidOperation("There is nothing to press");
    static Random dice(1);
    const ui::Pressable& one = all[std::size_t(dice.Range(0, int(all.size())))];
    return {fmt::format("tap {:.0f} {:.0f}", one.place.x, one.place.y)};
}

// One word for a place or an element, for steps that have two.
std::string EndOf(const RemoteRequest& request) {
    const auto at = PlaceOf(request);
    if (at && !request.Has("index") && !request.Has("path")) return fmt::format("at={},{}", at->x, at->y);
    const std::string text = TextOf(request);
    if (text.empty() && !request.Has("index") && !request.Has("path")) throw ArgumentError(kNoTarget);
    if (!request.Has("index") && !request.Has("path")) return Quoted(AsWritten(text));
    const Vec2 place = PressableAt(request);
    return fmt::format("at={:.5f},{:.5f}", place.x / float(Screen::Width()), place.y / float(Screen::Height()));
}

Lines Drag(const RemoteRequest& request) {
    const std::string manner = fmt::format(" for={} hold={} with={}", request.Number("duration", 0.15),
                                           request.Number("holdTime", 0.05), request.Text("button", "left"));
    const Json way = request.Member("direction");
    if (way.AsList() && way.AsList()->size() == 2) {
        const auto by = [&](std::size_t i) { return (*way.AsList())[i].AsNumber().value_or(0); };
        const std::string from =
            IsAimed(request) || request.Has("path") || request.Has("index") ? EndOf(request) : "at=0.5,0.5";
        return {fmt::format("drag {} {:.0f} {:.0f}", from, by(0) * Screen::Width(), by(1) * Screen::Height()) + manner};
    }
    const auto from = Inner(request, "from"), to = Inner(request, "to");
    if (!from || !to) throw ArgumentError("drag requires 'from'+'to' objects, or 'direction':[x,y]");
    return {"haul " + EndOf(*from) + " " + EndOf(*to) + manner};
}

const struct {
    std::string_view name;
    Lines (*steps)(const RemoteRequest&);
} kActions[] = {
    {"click", [](const RemoteRequest& r) -> Lines { return {"tap " + TargetOf(r)}; }},
    {"doubleclick", [](const RemoteRequest& r) -> Lines { return {"tap " + TargetOf(r), "tap " + TargetOf(r)}; }},
    {"tripleclick", [](const RemoteRequest& r) { return Lines(3, "tap " + TargetOf(r)); }},
    {"hold", [](const RemoteRequest& r) -> Lines { return {"point " + TargetOf(r), "hold", Seconds(r, 1), "let go"}; }},
    {"type", &TypeInto},
    {"textinput", &TypeInto},
    {"typetext", [](const RemoteRequest& r) -> Lines { return {"type " + Quoted(r.Text("text", r.Text("value")))}; }},
    {"key", [](const RemoteRequest& r) -> Lines { return {"press " + KeyOf(r), "release " + KeyOf(r)}; }},
    {"holdkey", [](const RemoteRequest& r) -> Lines { return {"press " + KeyOf(r), Seconds(r, 1), "release " + KeyOf(r)}; }},
    {"keys", &StrikeKeys},
    {"holdkeys", &HoldKeys},
    {"drag", &Drag},
    {"swipe", [](const RemoteRequest& r) { return Gesture("swipe " + r.Text("direction", "left"), r); }},
    {"twofingerswipe", [](const RemoteRequest& r) { return Gesture("swipe both " + r.Text("direction", "up"), r); }},
    {"pinch", [](const RemoteRequest& r) { return Gesture(fmt::format("pinch {}", r.Number("scale", 2)), r); }},
    {"rotate", [](const RemoteRequest& r) { return Gesture(fmt::format("twist {}", r.Number("degrees", 90)), r); }},
    {"scroll", &Scroll},
    {"scrollto", [](const RemoteRequest& r) { return ScrollTo(r, false); }},
    {"scrolltoandclick", [](const RemoteRequest& r) { return ScrollTo(r, true); }},
    {"slider", &Slide},
    {"clickslider", &Slide},
    {"scrollbar", &Slide},
    {"randomclick", &TapAnything},
    {"dropdown", &Choose},
    {"wait", [](const RemoteRequest& r) -> Lines { return {Seconds(r, 1)}; }},
    {"waitfor", [](const RemoteRequest& r) { return WaitFor("expect target", r); }},
    {"waitfornot", [](const RemoteRequest& r) { return WaitFor("expect no target", r); }},
    {"exists", [](const RemoteRequest& r) { return r.Flag("required") ? WaitFor("expect target", r) : Lines(); }},
    {"waitframerate",
     [](const RemoteRequest& r) -> Lines {
         return {fmt::format("expect frame rate {} {} {}", r.Number("fps", 30), r.Number("timeout", 60),
                             r.Number("sampleDuration", 2))};
     }},
    {"waitfps",
     [](const RemoteRequest& r) -> Lines {
         return {fmt::format("settle {} {} {}", r.Number("minFps", 20), r.Int("stableFrames", 5), r.Number("timeout", 10))};
     }},
    {"scenechange",
     [](const RemoteRequest& r) -> Lines { return {fmt::format("expect scene change {}", r.Number("seconds", 30))}; }},
    {"fastforward",
     [](const RemoteRequest& r) -> Lines {
         return {fmt::format("fast forward {} {} {}", r.Number("scale", 4), Quoted(r.Text("goal")),
                             std::clamp(r.Number("seconds", 120), 0.0, 600.0))};
     }},
    {"autoexplore", &Explore},
    {"enable", [](const RemoteRequest& r) { return Object("enable", r); }},
    {"disable", [](const RemoteRequest& r) { return Object("disable", r); }},
    {"freeze", [](const RemoteRequest& r) { return Object("freeze", r); }},
    {"noclip", [](const RemoteRequest& r) { return Object("unclip", r); }},
    {"clip", [](const RemoteRequest& r) { return Object("clip", r); }},
    {"teleport", &Teleport},
    {"getvalue",
     [](const RemoteRequest& r) -> Lines {
         if (!r.Has("path")) throw ArgumentError("getvalue requires 'path' (static reflection path)");
         return {"get value " + Quoted(r.Text("path"))};
     }},
    {"step", [](const RemoteRequest& r) -> Lines { return {r.Text("line")}; }},
    {"snapshot", [](const RemoteRequest&) -> Lines { return {"snapshot"}; }},
    {"screenshot", [](const RemoteRequest&) -> Lines { return {"picture action.jpg"}; }},
};

Lines StepsFor(const RemoteRequest& request) {
    if (!request.Has("action")) throw ArgumentError("Missing 'action' field");
    std::string name = request.Text("action"), all;
    std::ranges::transform(name, name.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
    for (const auto& action : kActions) {
        if (action.name == name) return action.steps(request);
        all += (all.empty() ? "" : ", ") + std::string(action.name);
    }
    throw ArgumentError("Unknown action: '" + name + "'. Valid: " + all);
}

std::string& Recorded() {
    static std::string& lines = *new std::string;
    return lines;
}
const SnagwireTestResetAttribute reset{"Recorded steps", [] { Recorded().clear(); }};

Task<RemoteReply> GetRecorded(RemoteRequest request) {
    RemoteReply reply("text/plain", Recorded());
    if (request.Flag("clear")) Recorded().clear();
    co_return reply;
}

Task<RemoteReply> Execute(RemoteRequest request) {
    const double begun = Time::Real();
    const Path picture = TestRunFolder() / "failed.png";
    std::error_code missing;
    std::filesystem::remove(picture, missing);  // of an action before
    std::string failure;
    const InputVisualizer::Meanwhile shown;
    try {
        for (const std::string& line : StepsFor(request)) {
            failure = co_await PlayStep(line, TestRunFolder());
            if (failure.empty()) {
                Recorded() += line + "\n";
                continue;
            }
            failure = line + ": " + failure + ". There is " + WhatIsThere();
            break;
        }
    } catch (const std::exception& error) {
        failure = error.what();
    }
    Json::Map reply{{"ok", failure.empty()}};
    if (!failure.empty()) reply.Set("error", failure);
    if (!failure.empty() && std::filesystem::exists(picture, missing)) reply.Set("picture", picture.string());
    else if (request.Text("action") == "screenshot") reply.Set("picture", (TestRunFolder() / "action.jpg").string());
    co_return {reply.Set("elapsedMs", int64_t((Time::Real() - begun) * 1000)), failure.empty() ? 200 : 422};
}

const RemoteRoute action{"POST /action", &Execute}, recorded{"GET /run-test/recorded", &GetRecorded};

}  // namespace
}  // namespace game
