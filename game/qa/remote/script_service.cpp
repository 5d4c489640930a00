// Lines in the language of players' scripts, tried in the running game. They may do what the scripts of a level may, as
// long, and nothing else:
//     POST /run           the lines as the body. "output" is the value of the last one
//     POST /diagnose      only what is wrong with them
#include "engine/core/threads.h"
#include "game/qa/remote/remote_route.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/mod_system.h"

using namespace engine;

namespace game {
namespace {

Json::Map Problem(const std::optional<SourceLocation>& at, std::string_view message) {
    Json::Map problem;
    if (at && at->line > 0) problem.Set("line", at->line).Set("column", at->column);
    if (at && at->length > 0) problem.Set("length", at->length);
    return problem.Set("message", message);
}

RemoteReply Refused(Json::List errors) { return Json(Json::Map{{"ok", false}, {"errors", std::move(errors)}}); }

// On a worker: it may take longer than a frame. A single expression needs no semicolon.
Task<CompiledScript> Compiled(std::string text) {
    if (const std::size_t last = text.find_last_not_of(" \t\r\n");
        last != text.npos && text[last] != ';' && text[last] != '}')
        text.insert(last + 1, ";");
    co_return co_await Workers::Run(
        [text = std::move(text)] { return ScriptCompiler::TryCompile(text, ScriptEnvironment::Loader().compileOptions); });
}

Task<RemoteReply> Execute(RemoteRequest request) {
    const CompiledScript script = co_await Compiled(request.body);
    Json::List errors;
    if (!script.IsValid()) {
        for (const ScriptDiagnostic& each : script.Diagnostics())
            if (each.severity == DiagnosticSeverity::Error) errors.push_back(Problem(each.location, each.message));
        if (errors.empty()) errors.push_back(Problem({}, "compilation failed"));
        co_return Refused(std::move(errors));
    }
    ModSystem::Instance();  // it says which objects are the level's
    try {
        co_return Json(Json::Map{{"ok", true}, {"output", script.Evaluate().Text()}});
    } catch (const ScriptRuntimeException& failure) {
        errors.push_back(Problem(failure.location, failure.what()));
    } catch (const std::exception& failure) {
        errors.push_back(Problem({}, failure.what()));
    }
    co_return Refused(std::move(errors));
}

Task<RemoteReply> Diagnose(RemoteRequest request) {
    static constexpr const char* kSeverities[] = {"info", "info", "warning", "error"};
    const CompiledScript script = co_await Compiled(request.body);
    Json::List all;
    for (const ScriptDiagnostic& each : script.Diagnostics()) {
        Json::Map problem = Problem(each.location, each.message).Set("severity", kSeverities[int(each.severity)]);
        if (!each.code.empty()) problem.Set("code", each.code);
        all.push_back(std::move(problem));
    }
    co_return Json(Json::Map{{"ok", true}, {"diagnostics", std::move(all)}});
}

const RemoteRoute run{"POST /run", &Execute}, diagnose{"POST /diagnose", &Diagnose};

}  // namespace
}  // namespace game
