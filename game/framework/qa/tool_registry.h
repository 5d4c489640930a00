#pragma once

#include <functional>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/types/value.h"
#include "game/framework/io/json.h"

// Functions that a program can call in a running game, for tests with several games. Declare each beside the things that it
// changes or reads:
//     const SnagwireTool cash{{.name = "give_cash", .description = "Adds to the player's money"},
//                             {{"amount"}, {"reason", "for the log", "test"}},
//                             +[](int amount, std::string reason) { ... }};
// It takes texts, bools, numbers and described enumerations, each also as std::optional, and gives nothing, what Json or a
// vector can hold, or a Task of that. A task that takes too long is stopped.
namespace game {

enum class SnagwireToolKind { Action = 0, Probe = 1 };

struct SnagwireToolAttribute {
    std::string name, description = {};
    SnagwireToolKind kind = SnagwireToolKind::Action;
    double timeoutSeconds = 10;                                      // unless the caller says otherwise; at most 120
    bool prodSafe = false, destructive = false, masterOnly = false;  // only information for readers of the manifest
    std::string recovery = {};                                       // tells how to undo the tool's effect
};

struct SnagwireToolParam {
    std::string name, description = {};
    Json byDefault = {};  // null: it must be given, unless it is optional
};

class SnagwireTool {
public:
    template <class R, class... A>
    SnagwireTool(SnagwireToolAttribute info, std::vector<SnagwireToolParam> parameters, R (*function)(A...))
        : SnagwireTool(std::move(info), std::move(parameters), {Taken::Of<A>()...},
                       Running(function, std::index_sequence_for<A...>())) {}
    SnagwireTool(const SnagwireTool&) = delete;  // tools stay registered until the program ends

private:
    friend struct SnagwireToolRegistry;
    using Result = std::optional<Json>;  // nothing: the tool returns no value
    using Arguments = std::vector<engine::Value>;
    using Function = std::function<engine::Task<Result>(const Arguments&)>;

    struct Taken {
        const engine::TypeRecord* type;
        bool isOptional;

        template <class A> static Taken Of() {
            if constexpr (engine::detail::OptionalLike<A>) return {&engine::RecordOf<typename A::value_type>(), true};
            else return {&engine::RecordOf<A>(), false};
        }
    };

    SnagwireTool(SnagwireToolAttribute, std::vector<SnagwireToolParam>, std::vector<Taken>, Function);
    Json::Map InputSchema() const;
    Json::Map SchemaOf(std::size_t parameter) const;
    std::string ParamList() const;
    Arguments TryBind(const Json::Map&) const;  // throws ArgumentError

    template <class A> static A Given(const engine::Value& value) {
        if constexpr (engine::detail::OptionalLike<A>)
            return value.IsNone() ? A() : A(*value.template As<typename A::value_type>());
        else return *value.template As<A>();
    }
    template <class R, class... A, std::size_t... I>
    static Function Running(R (*function)(A...), std::index_sequence<I...>) {
        return [function]([[maybe_unused]] const Arguments& given) {
            if constexpr (std::is_void_v<R>) return function(Given<A>(given[I])...), Ended({});
            else return Ended(function(Given<A>(given[I])...));
        };
    }
    template <class T> static engine::Task<Result> Ended(engine::Task<T> task) {
        if constexpr (std::is_void_v<T>) {
            co_await std::move(task);
            co_return Result();
        } else {
            co_return JsonOf(co_await std::move(task));
        }
    }
    template <class T> static engine::Task<Result> Ended(T value) { co_return JsonOf(value); }
    static engine::Task<Result> Ended(Result);

    static Json JsonOf(engine::Vec2 v) { return Json::List{v.x, v.y}; }
    static Json JsonOf(engine::Vec3 v) { return Json::List{v.x, v.y, v.z}; }
    template <class T> static Json JsonOf(const T& value) {
        if constexpr (std::is_enum_v<T>) return engine::Value(value).Text();
        else return value;
    }

    const SnagwireToolAttribute info_;
    const std::vector<SnagwireToolParam> parameters_;
    const std::vector<Taken> taken_;
    const Function function_;
    const SnagwireTool* next_;
};

// All tools, by name. Main thread only.
struct SnagwireToolRegistry {
    struct CallResult {
        int status;
        std::string body;
    };

    static int Count();
    static Json Manifest();  // lists all tools, with a schema for the parameters of each
    static engine::Task<CallResult> CallAsync(std::string name, Json::Map arguments,
                                              std::optional<double> timeoutSeconds = {});

private:
    static const std::vector<const SnagwireTool*>& Tools();
};

}  // namespace game
