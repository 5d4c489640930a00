#include "game/framework/qa/tool_registry.h"

#include <fmt/format.h>
#include <strings.h>

#include <algorithm>
#include <cmath>
#include <ranges>

#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/types/convert.h"
#include "engine/types/member.h"

using namespace engine;

namespace game {
namespace {

const SnagwireTool* first = nullptr;  // tools are made before main, in any order

const char* TypeIn(const TypeRecord& type) {
    switch (type.GetKind()) {
        case Kind::Text:
        case Kind::Enum: return "string";
        case Kind::Bool: return "boolean";
        case Kind::Float:
        case Kind::Double: return "number";
        default: return "integer";
    }
}

// The JSON value must already be of the right kind: no text becomes a number. No result: it is of another kind.
std::optional<Value> TryConvert(const Json& json, const TypeRecord& type) {
    const std::string wanted = TypeIn(type);
    if (type.GetKind() == Kind::Enum) {
        for (const Member& member : type.Members())
            if (json.AsText() && json.AsText()->size() == member.Name().size() &&
                strncasecmp(json.AsText()->c_str(), member.Name().data(), member.Name().size()) == 0)
                return Convert(std::string(member.Name()), type);
        return {};
    }
    if (wanted == "string" && json.AsText()) return *json.AsText();
    if (wanted == "boolean" && json.AsBool()) return *json.AsBool();
    const std::optional<double> number = json.AsNumber();
    if (!number || wanted == "string" || wanted == "boolean") return {};
    if (wanted == "integer" && std::abs(*number - std::nearbyint(*number)) >= 1e-9) return {};
    return Convert(wanted == "integer" ? std::nearbyint(*number) : *number, type);
}

SnagwireToolRegistry::CallResult Failed(int status, const char* code, const std::string& message) {
    return {status, Json(Json::Map{{"error", code}, {"message", message}}).Serialize()};
}
SnagwireToolRegistry::CallResult Thrown(const std::exception& error) {
    const auto* const own = dynamic_cast<const Error*>(&error);
    return {500,
            Json(Json::Map{{"error", error.what()}, {"type", TypeNameOf(error)}, {"stack", own ? own->Stack().Text() : ""}})
                .Serialize()};
}

}  // namespace

SnagwireTool::SnagwireTool(SnagwireToolAttribute info, std::vector<SnagwireToolParam> parameters, std::vector<Taken> taken,
                           Function function)
    : info_(std::move(info)),
      parameters_(std::move(parameters)),
      taken_(std::move(taken)),
      function_(std::move(function)),
      next_(first) {
    if (parameters_.size() != taken_.size()) throw ArgumentError("A tool names each of its parameters: " + info_.name);
    first = this;
}

Task<SnagwireTool::Result> SnagwireTool::Ended(Result result) { co_return result; }

// ---- Parameters of tools

Json::Map SnagwireTool::SchemaOf(std::size_t parameter) const {
    const TypeRecord& type = *taken_[parameter].type;
    const SnagwireToolParam& param = parameters_[parameter];
    Json::Map schema{{"type", TypeIn(type)}};
    if (type.GetKind() == Kind::Enum) {
        Json::List names;
        for (const Member& member : type.Members()) names.push_back(member.Name());
        schema.Set("enum", std::move(names));
    }
    if (!param.description.empty()) schema.Set("description", param.description);
    if (!param.byDefault.IsNull()) schema.Set("default", param.byDefault);
    return schema;
}

Json::Map SnagwireTool::InputSchema() const {
    Json::Map properties;
    Json::List required;
    for (std::size_t i = 0; i < taken_.size(); i++) {
        properties.Set(parameters_[i].name, SchemaOf(i));
        if (parameters_[i].byDefault.IsNull() && !taken_[i].isOptional) required.push_back(parameters_[i].name);
    }
    return {{"type", "object"}, {"properties", properties}, {"required", required}, {"additionalProperties", false}};
}

std::string SnagwireTool::ParamList() const {
    std::string list;
    for (std::size_t i = 0; i < taken_.size(); i++)
        list +=
            (i ? ", " : "{") + parameters_[i].name + (parameters_[i].byDefault.IsNull() && !taken_[i].isOptional ? "" : "?");
    return list.empty() ? "no args" : list + "}";
}

SnagwireTool::Arguments SnagwireTool::TryBind(const Json::Map& given) const {
    const auto takes = [&] { return fmt::format("; {} takes {}", info_.name, ParamList()); };
    for (const auto& [name, value] : given)
        if (std::ranges::find(parameters_, name, &SnagwireToolParam::name) == parameters_.end())
            throw ArgumentError("unknown arg \"" + name + "\"" + takes());
    Arguments all;
    for (std::size_t i = 0; i < taken_.size(); i++) {
        const SnagwireToolParam& param = parameters_[i];
        const Json* value = given.Find(param.name);
        if ((!value || (value->IsNull() && !taken_[i].isOptional)) && !param.byDefault.IsNull()) value = &param.byDefault;
        if (!value && !taken_[i].isOptional) throw ArgumentError("missing required arg \"" + param.name + "\"" + takes());
        if (!value || (value->IsNull() && taken_[i].isOptional)) {
            all.emplace_back();
            continue;
        }
        std::optional<Value> converted = TryConvert(*value, *taken_[i].type);
        if (!converted) {
            const Json::Map schema = SchemaOf(i);
            std::string oneOf;
            if (const Json::List* const names = schema["enum"].AsList())
                for (const Json& name : *names) oneOf += (oneOf.empty() ? " (one of " : ", ") + *name.AsText();
            throw ArgumentError(fmt::format("arg \"{}\" must be {}{}, got {}", param.name, schema.GetString("type"),
                                            oneOf.empty() ? "" : oneOf + ")", value->Serialize()));
        }
        all.push_back(*std::move(converted));
    }
    return all;
}

// ---- The registry of all tools

const std::vector<const SnagwireTool*>& SnagwireToolRegistry::Tools() {
    static const std::vector<const SnagwireTool*> tools = [] {
        std::vector<const SnagwireTool*> all;
        for (const SnagwireTool* tool = first; tool; tool = tool->next_) all.push_back(tool);
        std::ranges::sort(all, {}, [](const SnagwireTool* tool) { return tool->info_.name; });
        const auto [twice, end] = std::ranges::unique(all, {}, [](const SnagwireTool* tool) { return tool->info_.name; });
        if (twice != end) Log::Warning("[Snagwire.ControlledSession] Two tools have one name");
        all.erase(twice, end);
        return all;
    }();
    return tools;
}

int SnagwireToolRegistry::Count() { return int(Tools().size()); }

Json SnagwireToolRegistry::Manifest() {
    Json::List tools;
    for (const SnagwireTool* const tool : Tools()) {
        const SnagwireToolAttribute& info = tool->info_;
        tools.push_back(Json::Map{{"name", info.name},
                                  {"kind", info.kind == SnagwireToolKind::Probe ? "probe" : "action"},
                                  {"description", info.description},
                                  {"input_schema", tool->InputSchema()},
                                  {"prod_safe", info.prodSafe},
                                  {"destructive", info.destructive},
                                  {"recovery", info.recovery.empty() ? Json() : Json(info.recovery)},
                                  {"master_only", info.masterOnly},
                                  {"timeout_s", info.timeoutSeconds}});
    }
    return Json::Map{{"tools", std::move(tools)}};
}

Task<SnagwireToolRegistry::CallResult> SnagwireToolRegistry::CallAsync(std::string name, Json::Map given,
                                                                       std::optional<double> timeoutSeconds) {
    constexpr double kShortest = 0.05, kLongest = 120;
    const auto found = std::ranges::find(Tools(), name, [](const SnagwireTool* tool) { return tool->info_.name; });
    if (found == Tools().end()) co_return Failed(404, "unknown_tool", "no game tool named \"" + name + "\"");
    const SnagwireTool& tool = **found;
    const double limit = std::clamp(timeoutSeconds.value_or(tool.info_.timeoutSeconds), kShortest, kLongest);
    SnagwireTool::Arguments arguments;
    std::string mismatch;
    try {
        arguments = tool.TryBind(given);
    } catch (const ArgumentError& error) {
        mismatch = error.what();
    }
    if (!mismatch.empty()) co_return Failed(400, "bad_args", mismatch);
    try {
        const Task<SnagwireTool::Result> work = tool.function_(arguments);
        co_await AnyOf(work, RealSeconds(limit));
        if (!work.Done())  // the tool is cancelled when `work` is destroyed
            co_return Failed(504, "timeout",
                             fmt::format("{} did not finish within {}s", name, std::round(limit * 100) / 100));
        const SnagwireTool::Result result = co_await work;
        co_return {200, (result ? *result : Json(Json::Map{{"ok", true}})).Serialize()};
    } catch (const std::exception& error) {
        co_return Thrown(error);
    }
}

}  // namespace game
