#include "game/framework/diagnostics/bug.h"

#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/types/record.h"
#include "game/framework/localization/composite_format.h"

using namespace engine;

namespace game::Bug {

Subscriber<BreadcrumbArgs> OnBreadcrumb;
Subscriber<TagArgs> OnSetTag;

std::string Line(std::string_view message, std::source_location caller) {
    std::string_view file = caller.file_name(), function = caller.function_name();
    file.remove_prefix(file.find_last_of("/\\") + 1);
    function = function.substr(0, function.find('('));  // the compiler gives the whole declaration
    function.remove_prefix(function.find_last_of(" :") + 1);
    std::string line(file);
    line.append(":").append(function).append(":").append(std::to_string(caller.line())).append(" ").append(message);
    Log::Info(line);
    return line;
}

static std::string ToJson(const Value& value) {
    if (value.IsNone()) return "null";
    switch (value.Type()->GetKind()) {
        case Kind::Text: return '"' + value.Text() + '"';
        case Kind::Bool: return *value.As<bool>() ? "true" : "false";
        case Kind::Float:
        case Kind::Double: return FormatNumber(value, "0.000");
        default: return value.Text();
    }
}
static std::string ToJson(const Facts& facts) {
    std::string json;
    for (const auto& [name, value] : facts) json += (json.empty() ? "{\"" : ", \"") + name + "\": " + ToJson(value);
    return json + "}";
}

void Breadcrumb(std::string_view message, BreadcrumbType type, Facts facts) {
    Log::Info("[BREADCRUMB] " + std::string(message) + " " + (facts.empty() ? "[No Dictionary]" : ToJson(facts)));
    OnBreadcrumb.Invoke({std::string(message), type, std::move(facts)});
}
void Breadcrumb(std::string_view message, Facts facts) { Breadcrumb(message, BreadcrumbType::Log, std::move(facts)); }

static void Breadcrumb(const std::exception_ptr& exception, std::string_view message) {
    try {
        std::rethrow_exception(exception);
    } catch (Error& error) {
        if (dynamic_cast<AggregateError*>(&error))
            for (const std::exception_ptr& inner : error.Inner()) Breadcrumb(inner, message);
        std::string data;
        for (const auto& [key, value] : error.Data()) data += (data.empty() ? "" : ", ") + key + ": " + value;
        Breadcrumb(message, {{"Type", error.TypeName()},
                             {"Message", error.what()},
                             {"StackTrace", error.Stack().Text()},
                             {"ExceptionData", data}});
    } catch (const std::exception& error) {
        Breadcrumb(message, {{"Type", TypeNameOf(error)}, {"Message", error.what()}});
    }
}
void Breadcrumb(std::exception_ptr exception) { Breadcrumb(exception, "Caught-Exception"); }
void Report(std::exception_ptr exception, Severity) { Breadcrumb(exception, "Manual-Report"); }

void SetTag(std::string_view key, Value value, std::string_view group) {
    OnSetTag.Invoke({std::string(key), std::move(value), std::string(group)});
}

}  // namespace game::Bug
