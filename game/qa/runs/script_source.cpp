// A run that plays a script. README.md shows what scripts can do.
#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <regex>

#include "engine/core/lifecycle.h"
#include "engine/core/threads.h"
#include "game/qa/remote/script_problems.h"
#include "game/qa/runs/awaited.h"
#include "game/qa/runs/script_text.h"
#include "game/qa/runs/search_api.h"
#include "game/qa/runs/test_run.h"
#include "game/run/scripts/environment.h"
#include "game/scripting/debugger/debugger.h"
#include "game/scripting/host/session.h"

using namespace engine;

namespace game {
namespace {

// ---- Compiling

constexpr const char *kClass = "__SnagwireTest", *kMethod = "Run";

bool DeclaresClass(const std::vector<std::string>& lines) {
    static const std::regex declaration(R"(^\s*(public\s+|static\s+|sealed\s+)*class\s)");
    return std::ranges::any_of(lines, [](const std::string& line) { return std::regex_search(line, declaration); });
}

struct Wrapping {
    std::string text;
    int line = 1;           // where the method opens
    std::size_t shift = 0;  // by how much that moved the rest of the line
};

// Puts the lines into an async method, so that they can await things. It opens on the first line, or on that of the last
// "using", so that all keep their numbers.
Wrapping Wrap(std::vector<std::string> lines) {
    const std::string opening =
        fmt::format("class {} {{ public async System.Threading.Tasks.Task<object> {}() {{ ", kClass, kMethod);
    Wrapping wrapping{.text = {}, .shift = opening.size()};
    for (std::size_t i = 0; i < lines.size(); i++) {
        const std::string& line = lines[i];
        const std::size_t first = line.find_first_not_of(" \t\r"), last = line.find_last_not_of(" \t\r");
        if (first == line.npos || line.compare(first, 2, "//") == 0) continue;
        if (line.compare(first, 6, "using ") != 0 || line[last] != ';') break;
        wrapping = {.text = {}, .line = int(i) + 1};
    }
    std::string& opened = lines[std::size_t(wrapping.line) - 1];
    if (opened.ends_with('\r')) opened.pop_back();
    opened = wrapping.shift ? opening + opened : opened + " " + opening;
    wrapping.text = fmt::format("{}\nreturn null; }} }} new {}().{}();", fmt::join(lines, "\n"), kClass, kMethod);
    return wrapping;
}

// A test may use all that the registry knows, as testers can by hand. No level's script may use what is in the namespace of
// the testers' tools: see ScriptNamespaceDenylist.
ScriptCompileOptions OptionsOfTests(bool debugHooks) {
    ScriptCompileOptions options = ScriptEnvironment::Loader().compileOptions;
    options.defaultUsings.insert(options.defaultUsings.begin(), "VYRGames.SnagwireSdk");
    options.deniedNamespacePrefixes.clear();
    options.policy.reset();
    options.limits->objectSandbox = nullptr;
    options.limits->callbacks = nullptr;
    options.limits->wallClockBudgetMs = 2000;  // between two waits. A test that never waits would stop the game
    options.limits->maxInstructions = INT64_MAX / 4;
    options.cacheKey = "-";  // its static fields begin anew in each run
    options.debugHooks = debugHooks;
    options.sourceName = "test";
    return options;
}

struct Compiled {
    CompiledScript script;
    std::vector<std::string> lines;  // as they were sent
    bool isWrapped;
    Json::List errors;
};

Task<Compiled> Compile(std::string text, bool debugHooks, bool mayAwait = true) {
    std::vector<std::string> lines{""};
    for (const char c : text)
        if (c == '\n') lines.emplace_back();
        else lines.back() += c;
    Wrapping wrapping{std::move(text)};
    const bool isWrapped = mayAwait && !DeclaresClass(lines);
    if (isWrapped) wrapping = Wrap(lines);
    CompiledScript script = co_await Workers::Run(
        [text = wrapping.text, options = OptionsOfTests(debugHooks)] { return ScriptCompiler::TryCompile(text, options); });
    std::vector<ScriptDiagnostic> problems = script.Diagnostics();
    for (ScriptDiagnostic& each : problems)
        if (each.location.line == wrapping.line) each.location.column -= int(wrapping.shift);
    Json::List errors = script.IsValid() ? Json::List() : ErrorsAmong(problems);
    co_return {std::move(script), std::move(lines), isWrapped, std::move(errors)};
}

// ---- Running

std::vector<Task<>>& Works() {
    static auto* const works = new std::vector<Task<>>;
    return *works;
}

Task<> Carry(Task<Value> work, ScriptTask awaited) {
    Value result;
    std::exception_ptr failure;
    try {
        result = co_await std::move(work);
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure) awaited.SetException(failure);
    else awaited.SetResult(result);
}

// Runs a method with 'yield return' that a test awaits: a step each frame.
Task<> Step(ScriptEnumerator routine, std::function<void()> finished) {
    std::vector<ScriptEnumerator> stack{routine};
    while (!stack.empty()) {
        if (!stack.back().MoveNext()) stack.pop_back();
        else if (const auto nested = ScriptEnumerator::From(stack.back().Current())) stack.push_back(*nested);
        else co_await NextFrame();
    }
    finished();
}

// Levels' scripts have a host that does the same for them, and stops it with the level.
void ServeTests() {
    ScriptAsyncBuilder::coroutinePump = [ofLevels = ScriptAsyncBuilder::coroutinePump](ScriptEnumerator routine,
                                                                                       std::function<void()> finished) {
        const auto session = ModSession::Active();
        if (session && session->Current()) return ofLevels(std::move(routine), std::move(finished));
        Works().push_back(Step(std::move(routine), std::move(finished)));
    };
}
const StartupHook serving{Startup::AfterFirstScene, &ServeTests};

// What a collection holds; for anything else, its text.
std::string TextWithItems(const Value& value) {
    constexpr std::size_t kMost = 50;
    const std::string text = DescribeFound(value).value_or(value.Text());
    if (!text.starts_with("System.Collections.Generic.") && !text.ends_with("[]")) return text;
    const std::optional<ScriptEnumerator> items = ScriptEnumerator::From(value);
    std::string all;
    for (std::size_t i = 0; items && i <= kMost && items->MoveNext(); i++)
        all += (i == 0 ? "" : ", ") + (i == kMost ? "…" : DescribeFound(items->Current()).value_or(items->Current().Text()));
    return "[" + all + "]";
}

// Gives what a script returns, even if it takes a while.
Task<std::string> ResultOf(CompiledScript script, bool isTest) {
    // The end of a run also ends what other lines wait for.
    const std::shared_ptr<TestRun> helped = isTest ? nullptr : TestRun::Active();
    const auto mayWait = [&] { return isTest || (helped ? helped->IsParked() : !TestRun::Active()); };
    Value result = script.Evaluate();
    if (const std::optional<ScriptTask> task = ScriptTask::From(result)) {
        for (; !task->IsCompleted(); co_await NextFrame())
            if (!mayWait()) throw Error("A test goes on, so these lines can't take any longer");
        result = task->Result();
    }
    co_return result.IsNone() ? "" : TextWithItems(result);
}

std::string Shown(const Value& value) {
    constexpr std::size_t kLongest = 200;
    const std::u16string text = ToUtf16(TextWithItems(value));
    return ToUtf8(text.substr(0, kLongest)) + (text.size() > kLongest ? "…" : "");
}

std::string TypeOf(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const Error& error) {
        return error.TypeName();
    } catch (const std::exception& error) {
        return TypeNameOf(error);
    }
}

class ScriptSource final : public RunSource, IScriptDebugHook {
public:
    explicit ScriptSource(Compiled compiled) : compiled_(std::move(compiled)) {}
    bool IsTour() const override { return false; }

    Task<std::string> Play(TestRun& run) override {
        run_ = &run;
        struct AllEnds {
            ~AllEnds() { Works().clear(); }
        } const end;
        const DebugAttachment attachment(*this);  // levels' scripts have no hooks, so it sees only the test
        co_return co_await ResultOf(compiled_.script, true);
    }

    Task<Json> Help(std::string lines) override { return TryScript(std::move(lines)); }

    std::optional<Json::Map> Variables() const override {
        Json::Map all;
        if (frame_)
            for (const auto& [name, value] : frame_->GetLocals())
                if (const std::string text = Shown(value); !text.ends_with(".LambdaValue"))  // a function of the test
                    all.Set(name, value.IsNone() ? Json() : Json(text));
        return all;
    }

private:
    // What the test's own methods do belongs to the line that calls them.
    bool IsBody(const ScriptDebugFrame& frame) const {
        return !compiled_.isWrapped || (frame.typeName == kClass && frame.methodName == kMethod);
    }

    std::optional<ScriptTask> OnStatement(const ScriptDebugFrame& frame) override {
        if (!IsBody(frame) || run_->IsParked()) return {};
        frame_ =
            compiled_.isWrapped && frame.IsAsync() ? &frame : nullptr;  // that of the wrapping lives as long as the test
        run_->Reach(frame.line);
        if (!frame.canPause || !run_->PausesNow()) return {};
        return Awaited(PauseAt(&frame));
    }

    std::optional<ScriptTask> OnFault(const ScriptDebugFrame& frame, const std::exception_ptr& failure) override {
        using enum ScriptFaultAction;
        if (!IsBody(frame) || !frame.canPause) return Decided(Defer);
        if (run_->IsParked() || run_->IsGivenUp()) return Decided(Throw);
        run_->Reach(frame.line);
        return Awaited(AskAbout(failure, &frame));
    }

    static ScriptTask Decided(ScriptFaultAction action) {
        const ScriptTask decided;
        decided.SetResult(int(action));
        return decided;
    }

    // The method waits meanwhile, so its frame stays.
    Task<std::optional<TestRun::Directive>> ParkAt(const ScriptDebugFrame* frame, TestRun::Trouble trouble) {
        const auto* const before = std::exchange(frame_, frame);
        const std::optional<TestRun::Directive> next = co_await run_->Park(std::move(trouble));
        frame_ = before;
        co_return next;
    }

    Task<Value> PauseAt(const ScriptDebugFrame* frame) {
        const std::string place = fmt::format("line {}", frame->line);
        if (!co_await ParkAt(frame, {"pause", place, "paused before " + place}))
            throw Error("Test run stopped at a breakpoint");
        co_return Value();
    }

    Task<Value> AskAbout(std::exception_ptr failure, const ScriptDebugFrame* frame) {
        Json::Map error = ProblemOf(failure);
        if (!error.Has("line")) error = {{"line", frame->line}, {"message", error["message"]}};
        const std::string type = TypeOf(failure), message = error.GetString("message");
        if (type != TestFailure::kName)  // else the action that failed has told it already
            co_await run_->End(run_->Note(LineOf(frame->line)), message, {});
        const std::optional<TestRun::Directive> next = co_await ParkAt(
            frame, {"exception", type, message, {{"exception", Json::Map{{"type", type}, {"error", error}}}}});
        using enum ScriptFaultAction;
        if (!next) run_->IsGivenUp();  // the exception ends the run without a further question
        co_return int(!next ? Throw : next == TestRun::Directive::Retry ? Retry : Skip);
    }

    std::string LineOf(int number) const {
        const auto index = std::size_t(number) - 1;
        const std::string_view line = index < compiled_.lines.size() ? std::string_view(compiled_.lines[index]) : "";
        return std::string(line.substr(std::min(line.find_first_not_of(" \t"), line.size())));
    }

    const Compiled compiled_;
    TestRun* run_ = nullptr;
    const ScriptDebugFrame* frame_ = nullptr;  // where the test stands; null if that isn't known
};

}  // namespace

ScriptTask Awaited(Task<Value> work) {
    const ScriptTask awaited;
    std::erase_if(Works(), std::mem_fn(&Task<>::Done));
    Works().push_back(Carry(std::move(work), awaited));
    return awaited;
}

Task<Json> TryScript(std::string lines) {
    // Without a method around them, the last expression is their result.
    const bool mayAwait = lines.contains("await ");
    if (mayAwait && !lines.contains(';')) lines = "return " + lines + ";";
    const Compiled compiled = co_await Compile(WithItsEnd(std::move(lines)), false, mayAwait);
    if (!compiled.script.IsValid()) co_return Json::Map{{"ok", false}, {"errors", compiled.errors}};
    Json::Map problem;
    try {
        const std::string output = co_await ResultOf(compiled.script, false);
        co_return Json::Map{{"ok", true}, {"output", output}};
    } catch (...) {
        problem = ProblemOf(std::current_exception());
    }
    co_return Json::Map{{"ok", false}, {"errors", Json::List{problem}}};
}

Task<ReadSource> ReadScript(std::string text, int fromLine) {
    Json::List unawaited;
    for (const int line : LinesWithoutAwait(text))
        unawaited.push_back(Json::Map{{"line", line}, {"message", "The test doesn't wait for this: write await before it"}});
    if (!unawaited.empty()) co_return std::unexpected(std::move(unawaited));
    Compiled compiled = co_await Compile(ScriptFromLine(text, fromLine), true);
    if (!compiled.script.IsValid()) co_return std::unexpected(std::move(compiled.errors));
    co_return std::make_shared<ScriptSource>(std::move(compiled));
}

}  // namespace game
