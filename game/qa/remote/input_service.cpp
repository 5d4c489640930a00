// Inputs from elsewhere, as the page of live pictures sends them. 0,0 is the upper left of the screen, 1,1 the lower right:
//     POST /input/tap {"x":0.5,"y":0.2}            /input/swipe {"x1":0.8,"y1":0.5,"x2":0.2,"y2":0.5,"duration":300}
//     POST /input/pointer {"action":"down","x":0.5,"y":0.5}        then "move", and "up" or "cancel"
//     POST /input/pointer {"action":"scroll","x":0.5,"y":0.5,"notches":-1}         the wheel, towards the end of a list
//     POST /input/key {"key":"W","action":"down"}                  then "up"; without an action it is pressed for a moment.
//                                                                  A key goes up by itself after 1.5 s without a word
//     POST /input/key {"action":"hold","keys":["W","A"]}           they are still held
//     POST /input/key {"key":"A","action":"down","text":"ä"}       also writes that into a text field
//     GET  /input/touches?trail=500                fingers that are on the screen now, and where they were so many ms ago
#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <deque>
#include <memory>
#include <optional>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/core/turns.h"
#include "engine/core/utf16.h"
#include "engine/input/device.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/input/touch.h"
#include "game/qa/remote/remote_input.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/steps/input_visualizer.h"

using namespace engine;

namespace game {
namespace {

// Seconds without a message. After the first time, keys go up, and so do fingers of a page of live pictures, which sends
// messages all the time. After the second, the devices are removed.
constexpr double kLetsGo = 1.5, kGone = 30;

// Input devices of the tester's own, which exist from the first message until they fall silent.
struct Hands {
    std::shared_ptr<Touchscreen> screen = Touchscreen::Add("RemoteFinger");
    std::shared_ptr<Keyboard> keyboard = Keyboard::Add("RemoteKeyboard");
    std::shared_ptr<Mouse> wheel = {};
    List<Key> keys = {};
    bool touches = false;
    Vec2 at = {};              // where the finger was last
    std::string session = {};  // the page of live pictures that holds them; empty: a program
    double silent = 0;
    InputVisualizer::Meanwhile shown = {};

    ~Hands() {
        screen->Remove(), keyboard->Remove();
        if (wheel) wheel->Remove();
    }

    void Touch(TouchPhase phase, Vec2 at) {
        if (phase != TouchPhase::Began && !touches) return;
        if (phase == TouchPhase::Began && touches) phase = TouchPhase::Moved;
        touches = phase == TouchPhase::Began || phase == TouchPhase::Moved;
        this->at = at;
        screen->Queue({.id = 1, .position = at, .phase = phase, .pressure = touches ? 1.f : 0.f});
    }
    bool Holds(Key key) const { return std::ranges::find(keys, key) != keys.end(); }
    void Hold(Key key, bool down) {
        if (Holds(key) && down) return keyboard->Repeat(key);
        keys.erase(std::remove(keys.begin(), keys.end(), key), keys.end());
        if (down) keys.push_back(key);
        keyboard->Queue(keys);
    }
    void LetGo() {
        if (!keys.empty()) keyboard->Queue(keys = {});
        if (touches && !session.empty()) screen->Queue({.id = 1, .phase = TouchPhase::Cancelled}), touches = false;
    }
};

std::unique_ptr<Hands> hands;
Task<> watching;

Task<> LetGoInSilence() {
    constexpr double kFrame = 0.1;  // the most that a frame counts: in a long one, the tester's words had to wait as well
    while (hands && hands->silent < kGone) {
        if (hands->silent > kLetsGo) hands->LetGo();
        hands->silent += std::min(double(Time::UnscaledDelta()), kFrame);
        co_await NextFrame();
    }
    hands.reset();
}

Hands& Own(const RemoteRequest& request) {
    if (!hands) hands = std::make_unique<Hands>();
    hands->silent = 0;
    hands->session = request.Text("sessionId");
    if (watching.Done()) watching = LetGoInSilence();
    return *hands;
}

Vec2 PlaceOf(const RemoteRequest& request, const char* x = "x", const char* y = "y") {
    const auto share = [&](const char* key) { return float(std::clamp(request.Number(key, 0.5), 0.0, 1.0)); };
    return {share(x) * float(Screen::Width()), (1 - share(y)) * float(Screen::Height())};
}

Task<RemoteReply> Tap(RemoteRequest request) {
    const Vec2 at = PlaceOf(request);
    Own(request).Touch(TouchPhase::Began, at);
    co_await Frames(4);
    Own(request).Touch(TouchPhase::Ended, at);
    co_await Frames(2);
    co_return Json::Map{{"ok", true}, {"screen", Json::List{int(at.x), int(at.y)}}};
}

Task<RemoteReply> Swipe(RemoteRequest request) {
    const Vec2 from = PlaceOf(request, "x1", "y1"), to = PlaceOf(request, "x2", "y2");
    const double seconds = std::clamp(request.Number("duration", 300), 0.0, 60'000.0) / 1000;
    Own(request).Touch(TouchPhase::Began, from);
    co_await Frames(2);
    constexpr int kLeastSteps = 10;  // even at a low frame rate the finger moves in steps
    const double begun = Time::Real();
    for (int step = 1; step <= kLeastSteps || Time::Real() - begun < seconds; step++) {
        const float passed = seconds > 0 ? float((Time::Real() - begun) / seconds) : 1;
        Own(request).Touch(TouchPhase::Moved, Lerp(from, to, std::min({passed, float(step) / kLeastSteps, 1.f})));
        co_await NextFrame();
    }
    Own(request).Touch(TouchPhase::Moved, to);
    co_await NextFrame();
    Own(request).Touch(TouchPhase::Ended, to);
    co_await Frames(2);
    co_return Json::Map{{"ok", true}};
}

// Answers once the game has seen the event, so that even a quick click has two frames.
Task<RemoteReply> Point(RemoteRequest request) {
    static constexpr std::pair<std::string_view, TouchPhase> kActions[] = {{"down", TouchPhase::Began},
                                                                           {"move", TouchPhase::Moved},
                                                                           {"up", TouchPhase::Ended},
                                                                           {"cancel", TouchPhase::Cancelled}};
    const std::string name = request.Text("action", "up");
    const auto action = std::ranges::find(kActions, name, [](const auto& each) { return each.first; });
    if (name == "scroll") {
        Hands& own = Own(request);
        if (!own.wheel) own.wheel = Mouse::Add("RemoteWheel");
        const Vec2 notches{0, float(std::clamp(request.Number("notches", -1), -10.0, 10.0))};
        own.wheel->Queue({.position = PlaceOf(request), .scroll = notches});
        co_await Frames(2);
    } else if (action != std::end(kActions)) {
        const Vec2 at = action->second == TouchPhase::Cancelled && !request.Has("x") ? Own(request).at : PlaceOf(request);
        if (name != "move" && name != "scroll")
            Log::Info(fmt::format("/input/pointer action={} screen=({:.0f},{:.0f}) screenWH=({}x{})", name, at.x, at.y,
                                  Screen::Width(), Screen::Height()));
        Own(request).Touch(action->second, at);
        co_await Frames(name == "move" ? 1 : 2);
    }
    co_return Json::Map{{"ok", true}, {"action", name}};
}

Task<RemoteReply> Press(RemoteRequest request) {
    const std::string name = request.Text("key"), action = request.Text("action", "press");
    if (action == "hold") {
        const Json keys = request.Member("keys");
        for (const Json& each : keys.AsList() ? *keys.AsList() : Json::List())
            if (const Key key = KeyNamed(KeyWord(each.AsText() ? *each.AsText() : "")); key != Key::None)
                if (Hands& own = Own(request); !own.Holds(key)) own.Hold(key, true);
        co_return Json::Map{{"ok", true}, {"action", action}};
    }
    const Key key = KeyNamed(KeyWord(name));
    if (key == Key::None) throw ArgumentError("unknown key '" + name + "'");
    if (action != "up") {
        Own(request).Hold(key, true);
        for (const char16_t unit : ToUtf16(request.Text("text"))) Own(request).keyboard->Type(unit);
        co_await Frames(2);
    }
    if (action != "down") {
        Own(request).Hold(key, false);
        co_await Frames(2);
    }
    co_return Json::Map{{"ok", true}, {"key", std::string(NameOf(key))}, {"action", action}};
}

// Touches are recorded only after somebody has asked for them.
struct Trail {
    struct Event {
        double at;  // seconds
        Touch touch;
    };
    std::deque<Event> events;
    bool isWatched = false;
    Subscription watching;

    static constexpr double kLongest = 5;  // seconds

    void Watch() {
        if (std::exchange(isWatched, true)) return;
        watching = Loop::Add(Turns::kTesters, [this] { Note(); });
        Lifecycle::Unloading.Add([this] { watching.End(), events.clear(), isWatched = false; }).Forget();
        Note();
    }
    void Note() {
        for (const Touch& touch : Input::Touches())
            if (touch.phase != TouchPhase::Stationary || events.empty()) events.push_back({Time::Real(), touch});
        while (!events.empty() && Time::Real() - events.front().at > kLongest) events.pop_front();
    }
};

Json GetTouches(const RemoteRequest& request) { return RecentTouches(request.Number("trail", 500)); }

const RemoteRoute tap{"POST /input/tap", &Tap}, swipe{"POST /input/swipe", &Swipe}, point{"POST /input/pointer", &Point},
    press{"POST /input/key", &Press}, touches{"GET /input/touches", &GetTouches};

const StartupHook hook{Startup::Earliest, [] { Lifecycle::Unloading.Add([] { LetGoRemoteInput(); }).Forget(); }};

}  // namespace

Json::Map RecentTouches(double milliseconds) {
    static constexpr const char* kPhases[] = {"none", "began", "moved", "ended", "cancelled", "stationary"};
    static Trail& trail = *new Trail;
    trail.Watch();
    Json::List events;
    for (const auto& [at, touch] : trail.events)
        if (const double age = (Time::Real() - at) * 1000; age <= milliseconds)
            events.push_back(Json::Map{{"id", touch.id},
                                       {"x", touch.position.x},
                                       {"y", touch.position.y},
                                       {"phase", kPhases[int(touch.phase)]},
                                       {"ageMs", int(age)}});
    return {{"events", std::move(events)}, {"w", Screen::Width()}, {"h", Screen::Height()}};
}

void LetGoRemoteInput() {
    watching.Stop();
    hands.reset();
}

void LetGoRemoteInput(std::string_view sessionId) {
    if (hands && hands->session == sessionId) LetGoRemoteInput();
}

std::string KeyWord(std::string_view name) {
    static constexpr std::pair<std::string_view, std::string_view> kAliases[] = {
        {"bs", "Backspace"},  {"enter", "Return"},    {"esc", "Escape"},       {"del", "Delete"},
        {"up", "UpArrow"},    {"down", "DownArrow"},  {"right", "RightArrow"}, {"left", "LeftArrow"},
        {"alt", "LeftAlt"},   {"shift", "LeftShift"}, {"ctrl", "LeftControl"}, {"control", "LeftControl"},
        {" ", "Space"},       {"'", "Quote"},         {",", "Comma"},          {"-", "Minus"},
        {".", "Period"},      {"/", "Slash"},         {";", "Semicolon"},      {"=", "Equals"},
        {"[", "LeftBracket"}, {"\\", "Backslash"},    {"]", "RightBracket"},   {"`", "Backquote"},
    };
    if (name.size() == 1 && std::isdigit(uint8_t(name[0]))) return "Alpha" + std::string(name);
    std::string lower(name);
    std::ranges::transform(lower, lower.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
    const auto alias = std::ranges::find(kAliases, lower, [](const auto& each) { return each.first; });
    return std::string(alias == std::end(kAliases) ? name : alias->second);
}

}  // namespace game
