// Lines in the language of players' scripts, tried in the running game. They may do what the scripts of a level may, for as
// long, and nothing else:
//     POST /run           the lines as the body. "output" is the value of the last one
//     POST /diagnose      only what is wrong with them
#include "engine/core/threads.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/qa/test_reset.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/script_problems.h"
#include "game/qa/runs/script_text.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/match.h"
#include "game/run/scripts/mod_system.h"
#include "game/scripting/embedding/failure_line.h"
#include "game/scripting/host/script_entry.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {
namespace {

RemoteReply Refused(Json::List errors) { return Json(Json::Map{{"ok", false}, {"errors", std::move(errors)}}); }

// On a worker: it may take longer than a frame.
Task<CompiledScript> Compiled(std::string text) {
    co_return co_await Workers::Run([text = WithItsEnd(std::move(text))] {
        return ScriptCompiler::TryCompile(text, ScriptEnvironment::Loader().compileOptions);
    });
}

const std::string kMod = "tester";

const SnagwireTestResetAttribute reset{"Lines of script", [] {
                                           const auto session = ModSession::Active();
                                           if (session && session->Find(kMod)) ModSystem::EndModeSession();
                                       }};

RemoteReply Evaluate(const CompiledScript& script) {
    try {
        return Json(Json::Map{{"ok", true}, {"output", script.Evaluate().Text()}});
    } catch (...) {
        return Refused({ProblemOf(std::current_exception())});
    }
}

Task<RemoteReply> Execute(RemoteRequest request) {
    const CompiledScript script = co_await Compiled(request.body);
    if (!script.IsValid()) co_return Refused(ErrorsAmong(script.Diagnostics()));
    ModSystem::Instance();  // asked for its effect: it tells the sandbox which objects belong to the level
    co_await JoinTheRace();
    RemoteReply reply(Json(), 500);
    const auto evaluate = [&] { reply = Evaluate(script); };
    const auto session = ModSession::Active();
    const ModScriptPtr mod = session ? session->Find(kMod) : nullptr;
    if (mod) session->Run(mod, evaluate);
    else evaluate();
    co_return reply;
}

Task<RemoteReply> Diagnose(RemoteRequest request) {
    static constexpr const char* kSeverities[] = {"info", "info", "warning", "error"};
    const CompiledScript script = co_await Compiled(request.body);
    Json::List all;
    for (const ScriptDiagnostic& each : script.Diagnostics()) {
        Json::Map problem = ProblemAt(each.location, each.message).Set("severity", kSeverities[int(each.severity)]);
        if (!each.code.empty()) problem.Set("code", each.code);
        all.push_back(std::move(problem));
    }
    co_return Json(Json::Map{{"ok", true}, {"diagnostics", std::move(all)}});
}

const RemoteRoute run{"POST /run", &Execute}, diagnose{"POST /diagnose", &Diagnose};

}  // namespace

Task<> JoinTheRace() {
    static const auto* const mod = [] {
        auto* const entry = new ScriptEntry;
        entry->id = kMod, entry->name = "Tester", entry->path = "tester.script";
        return entry;
    }();
    const Ref<TruckRoot> truck = Generator::Trucks::playerTruck;
    if (Match::host || !truck) co_return;
    ModSystem::StartBuiltInMods(*truck, {mod});
    co_await Frames(2);  // time for the mod to find the trucks
}

Json::Map ProblemAt(const SourceLocation& at, std::string_view message) {
    Json::Map problem;
    if (at.line > 0) problem.Set("line", at.line).Set("column", at.column);
    if (at.length > 0) problem.Set("length", at.length);
    return problem.Set("message", message);
}

Json::Map ProblemOf(const std::exception_ptr& failure) {
    Json::Map problem;
    if (const int line = LineOfFailure(failure); line > 0) problem.Set("line", line);
    try {
        std::rethrow_exception(failure);
    } catch (const std::exception& error) {
        return problem.Set("message", error.what());
    }
}

Json::List ErrorsAmong(std::span<const ScriptDiagnostic> diagnostics) {
    Json::List errors;
    for (const ScriptDiagnostic& each : diagnostics)
        if (each.severity == DiagnosticSeverity::Error) errors.push_back(ProblemAt(each.location, each.message));
    if (errors.empty()) errors.push_back(Json::Map{{"message", "compilation failed"}});
    return errors;
}

}  // namespace game
