// What a test does as a player would: the class ActionExecutor. Most of it is made from the table in action_calls.h.
#include <fmt/format.h>

#include <algorithm>
#include <chrono>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/input/screen.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/qa/automation/action_calls.h"
#include "game/qa/automation/actions.h"
#include "game/qa/automation/chance.h"
#include "game/qa/remote/static_path.h"
#include "game/qa/remote/value_json.h"
#include "game/qa/runs/awaited.h"
#include "game/qa/runs/search_api.h"
#include "game/qa/runs/test_action.h"
#include "game/qa/runs/test_run.h"
#include "game/qa/steps/explore.h"

using namespace engine;

namespace game {
namespace {

enum class SwipeDirection { Left, Right, Up, Down };
void Describe(Type<SwipeDirection>& t) {
    using enum SwipeDirection;
    t.Name("VYRGames.SnagwireSdk.SwipeDirection")
        .Value("Left", Left)
        .Value("Right", Right)
        .Value("Up", Up)
        .Value("Down", Down);
}
Json Said(SwipeDirection way) { return std::array{"left", "right", "up", "down"}[std::size_t(way) & 3]; }

enum class PointerButton { Left, Right, Middle };
void Describe(Type<PointerButton>& t) {
    using enum PointerButton;
    t.Name("VYRGames.SnagwireSdk.PointerButton").Value("Left", Left).Value("Right", Right).Value("Middle", Middle);
}
Json Said(PointerButton button) { return std::array{"left", "right", "middle", "left"}[std::size_t(button) & 3]; }

Json Said(SimpleExploreStopCondition stop) {
    return std::array{"time", "actions", "deadend", "time"}[std::size_t(stop) & 3];
}

// ---- Reading the table, which the compiler does

struct Given {
    const ActionParameter* parameter = nullptr;
    std::string_view otherwise{};
    bool isOptional = false;
};
struct GivenToCall {
    std::array<Given, 8> all{};
    std::size_t count = 0;
};

consteval GivenToCall Read(std::string_view parameters) {
    GivenToCall given;
    while (!parameters.empty()) {
        const std::string_view one = parameters.substr(0, parameters.find(", "));
        parameters.remove_prefix(std::min(one.size() + 2, parameters.size()));
        const std::string_view word = one.substr(0, one.find('='));
        const ActionParameter* const known = std::ranges::find(kActionParameters, word, &ActionParameter::word);
        if (known == std::end(kActionParameters)) throw "There is no such parameter";
        given.all[given.count++] = {known, one.substr(std::min(word.size() + 1, one.size())), word.size() < one.size()};
    }
    return given;
}

template <Takes takes> auto Argument() {
    using enum Takes;
    if constexpr (takes == Target || takes == Any) return Value();
    else if constexpr (takes == Number || takes == Across || takes == Up) return 0.0;
    else if constexpr (takes == Whole) return 0;
    else if constexpr (takes == Flag) return false;
    else if constexpr (takes == Text) return std::string();
    else if constexpr (takes == Keys) return std::vector<std::string>();
    else if constexpr (takes == Share || takes == Pixels) return Vec2();
    else if constexpr (takes == World) return Vec3();
    else if constexpr (takes == Way) return SwipeDirection();
    else if constexpr (takes == Button) return PointerButton();
    else return SimpleExploreStopCondition();
}
template <Takes takes> using ArgumentOf = decltype(Argument<takes>());

template <Takes takes> ParameterDescription Described(const Given& given) {
    using enum Takes;
    const char* const name = given.parameter->name;
    if (takes == Keys) return Rest(name);
    if (!given.isOptional) return name;
    const std::string otherwise(given.otherwise);
    if constexpr (takes == Number) return {name, std::stod(otherwise)};
    else if constexpr (takes == Whole) return {name, std::stoi(otherwise)};
    else if constexpr (takes == Flag) return {name, otherwise == "true"};
    else if constexpr (takes == Text) return {name, otherwise};
    else if constexpr (takes == Target || takes == Any) return {name, otherwise == "null" ? Value() : Value(otherwise)};
    else return {name, ArgumentOf<takes>()};
}

// ---- From a call to the request for the action

Json Shares(Vec2 pixels) { return Json::List{pixels.x / float(Screen::Width()), pixels.y / float(Screen::Height())}; }

class Request {
public:
    Request(const ActionCall& call) : request_{{"action", call.action}} {
        if (!call.mode.empty()) request_.Set("mode", call.mode);
    }

    template <Takes takes> void Add(const Given& given, const ArgumentOf<takes>& argument) {
        using enum Takes;
        const std::string_view key = given.parameter->key;
        if constexpr (takes == Target) {
            if (argument.IsNone()) return;
            const Search search = SearchOf(argument);
            Say(search.ToString());
            if (!key.empty()) return Set(key, search.Target());
            target_ = search;
            for (const auto& [part, value] : search.Target()) request_.Set(part, value);
        } else if constexpr (takes == Across || takes == Up) {
            (takes == Across ? place_.x : place_.y) = float(argument);
            Set(key, Json::List{place_.x, place_.y});
        } else if constexpr (takes == Share) Set(key, Json::List{argument.x, argument.y});
        else if constexpr (takes == Pixels) Set(key, Shares(argument));
        else if constexpr (takes == World) Set(key, Json::List{argument.x, argument.y, argument.z});
        else if constexpr (takes == Keys) Set(key, Json::List(argument.begin(), argument.end()));
        else if constexpr (takes == Way || takes == Button || takes == Stop) Set(key, Said(argument));
        else if constexpr (takes == Any) {
            if (key == "goal" || !argument.IsNone()) Set(key, JsonOf(argument));
        } else if constexpr (takes == Number || takes == Whole) {
            const bool isUsual = given.isOptional && (given.otherwise == "-1" || given.otherwise == "0");
            if (!isUsual || double(argument) != std::stod(std::string(given.otherwise))) Set(key, argument);
        } else Set(key, argument);
    }

    Value Start(std::string_view method) {
        if (const std::optional<int> index = request_["index"].AsNumber(); index && target_) target_->index = *index;
        return Awaited(Do({fmt::format("{}({})", method, said_), std::move(request_), std::move(target_)})).AsValue();
    }

private:
    void Say(std::string_view text) { said_ += (said_.empty() ? "" : ", ") + std::string(text); }
    void Set(std::string_view key, const Json& value) {
        if (!value.AsMap()) Say(value.AsText() ? *value.AsText() : value.Serialize());
        const std::size_t dot = key.find('.');
        if (dot == key.npos) request_.Set(std::string(key), value);
        else request_.Set(std::string(key.substr(0, dot)), Json::Map{{std::string(key.substr(dot + 1)), value}});
    }

    Json::Map request_;
    std::optional<Search> target_;
    std::string said_;  // for the log
    Vec2 place_;
};

template <std::size_t row> struct Call {
    static constexpr const ActionCall& kCall = kActionCalls[row];
    static constexpr GivenToCall kGiven = Read(kCall.parameters);
    template <std::size_t i> static constexpr Takes kTakes = kGiven.all[i].parameter->takes;

    template <std::size_t... i> static Value Run(ArgumentOf<kTakes<i>>... arguments) {
        Request request(kCall);
        (request.template Add<kTakes<i>>(kGiven.all[i], arguments), ...);
        return request.Start(kCall.method.text);
    }
    template <class T, std::size_t... i> static void Describe(Type<T>& t, std::index_sequence<i...>) {
        t.Method(kCall.method, &Run<i...>).Takes({Described<kTakes<i>>(kGiven.all[i])...});
    }
    template <class T> static void Describe(Type<T>& t) { Describe(t, std::make_index_sequence<kGiven.count>()); }
};

// ---- What a test asks beside its actions

Task<Value> FindNeeded(Search search, bool isNeeded, double seconds) {
    if (isNeeded)
        co_await Do({"Find(" + search.ToString() + ")",
                     search.Target().Set("action", "exists").Set("required", true).Set("seconds", seconds), search});
    Value found = co_await FindFor(search, seconds);
    co_return found;
}

struct ActionResult : std::enable_shared_from_this<ActionResult> {
    static void Describe(Type<ActionResult>& t) {
        t.Name("VYRGames.SnagwireSdk.ActionResult");
        t.Property("Success", [](ActionResult& self) { return self.error.empty(); });
        t.Field("Action", &ActionResult::action);
        t.Field("ScreenshotPath", &ActionResult::picture);
        t.Field("Error", &ActionResult::error);
        t.Field("ElapsedMs", &ActionResult::milliseconds);
    }
    std::string action, picture, error;
    float milliseconds = 0;
};

// An action as programs write it. It never fails: the result says how it went.
Task<Value> RunAction(std::string json) {
    const auto result = std::make_shared<ActionResult>();
    const double begun = Time::Real();
    try {
        co_await DoAction({"POST", "/action", json});
    } catch (const std::exception& error) {
        result->error = error.what();
    }
    if (json.find_first_not_of(" \t\r\n") != json.npos) {
        result->action = json;
        try {
            result->picture = (co_await DoAction({"POST", "/action", R"({"action":"screenshot"})"})).outcome.Text();
        } catch (const std::exception&) {  // then there is no picture
        }
        result->milliseconds = float((Time::Real() - begun) * 1000);
    }
    co_return engine::ValueOf(result);
}

struct ActionExecutor {
    static void Describe(Type<ActionExecutor>& t) {
        t.Name("VYRGames.SnagwireSdk.ActionExecutor");
        [&]<std::size_t... row>(std::index_sequence<row...>) {
            (Call<row>::Describe(t), ...);
        }(std::make_index_sequence<std::size(kActionCalls)>());

        t.Method(
             "Find", +[](Value what, bool isNeeded,
                         double seconds) { return Awaited(FindNeeded(SearchOf(what), isNeeded, seconds)).AsValue(); })
            .Takes({"search", {"throwIfMissing", true}, {"seconds", kPatience}});
        t.Method("GetValue", +[](std::string path) { return ValueAt(path); }).Takes({"path"});
        t.Method("Execute", +[](std::string json) { return Awaited(RunAction(std::move(json))).AsValue(); }).Takes({"json"});
        t.Method("SetRandomSeed", &SetRandomSeed).Takes({"seed"});
        t.Method(
             "IsScreenPositionClickable",
             +[](Vec2 at) {
                 return at.x >= 0 && at.y >= 0 && at.x <= float(Screen::Width()) && at.y <= float(Screen::Height());
             })
            .Takes({"screenPosition"});
        t.Method("Log", +[](std::string text) { Log::Info("[UIAutomation] " + text); }).Takes({"message"});
        t.Method("ThrowTestFailure", +[](std::string text) { throw TestFailure(text); }).Takes({"message"});
    }
};

}  // namespace
}  // namespace game
