#include <fmt/format.h>

#include "game/framework/util/trim.h"
#include "game/scripting/assistant/files.h"
#include "game/scripting/assistant/kit.h"
#include "game/scripting/assistant/model.h"
#include "game/scripting/assistant/prompts.h"
#include "game/scripting/assistant/request_text.h"
#include "game/scripting/assistant/text.h"
#include "game/scripting/assistant/tools.h"
#include "game/scripting/assistant/writers.h"

namespace game::AiWriters {
namespace {

using namespace AiText;

constexpr int kMostOfTool = 12000, kSummaryChars = 300;
constexpr int64_t kWritingTokens = 16000, kExplainingTokens = 4000;

int MaxRoundsFor(const AiRun& run) {
    const auto found = run.kit.settings.maxRounds.find(run.request.op);
    return found == run.kit.settings.maxRounds.end() || found->second < 1 ? 3 : found->second;
}

// What the model is told as its steps run out; "": nothing yet.
std::string Urge(const AiRun& run, bool writing, int step, int steps) {
    if (step == steps)
        return writing ? "This is your last step: call propose_edit with every complete file now."
                       : "This is your last step: answer now.";
    if (!writing || !run.files.empty() || step != std::max(2, steps - 2)) return "";
    return fmt::format(
        "Only {} steps are left and nothing is proposed yet: call propose_edit now with your best complete "
        "version, then fix what the compiler reports.",
        steps - step + 1);
}

// Runs the tools that the model has called. True: the answer is complete.
bool RunTools(AiRun& run, const AiTurnReply& reply, bool writing, Json::List& conversation) {
    bool allAccepted = true, proposed = false;
    for (const AiToolCall& call : reply.calls) {
        const AiTools::Result result = AiTools::Run(run, call.name, call.arguments, writing);
        if (run.token.Requested()) throw engine::Cancelled();
        conversation.push_back(
            Json::Map{{"role", "tool"}, {"tool_call_id", call.id}, {"content", CutMarked(result.text, kMostOfTool)}});
        allAccepted &= result.accepted;
        proposed |= call.name == "propose_edit";
    }
    return allAccepted || (writing && proposed && AiFiles::Complete(run));
}

void Converse(AiRun& run, bool writing) {
    const int steps = MaxRoundsFor(run);
    const int64_t most = run.kit.settings.maxTokensPerRequest;
    Json::List conversation{AiModel::ChatMessage("system", AiPrompts::WritingSystemPrompt(run, writing, steps)),
                            AiModel::ChatMessage("user", AiRequestText::ForWriting(run, writing))};
    const Json::List tools = AiTools::Schemas(run, writing);
    for (;;) {
        const int64_t left = most - run.inputTokens - run.outputTokens;
        if (run.turns >= steps || left <= 0) {
            run.error = "ai_limit";
            return;
        }
        const int step = run.turns + 1;
        if (const std::string urge = Urge(run, writing, step, steps); !urge.empty())
            conversation.push_back(AiModel::ChatMessage("user", urge));
        run.Report("thinking", step == 1 ? "Thinking…" : fmt::format("Thinking (step {})…", step));
        const AiTurnReply reply =
            AiModel::Turn(run, conversation, tools, std::min(writing ? kWritingTokens : kExplainingTokens, left));
        if (reply.refused) {
            run.error = "ai_refused";
            return;
        }
        conversation.push_back(reply.message);
        if (!reply.calls.empty() && !RunTools(run, reply, writing, conversation)) continue;
        if (!Trim(reply.text).empty()) run.explanation = Trim(reply.text);
        return;
    }
}

}  // namespace

bool Prepare(AiRun& run, bool readsScript) {
    AiCheckedRequest& request = run.request;
    if (readsScript && request.code.empty()) {
        run.Report("reading", "Reading " + request.path);
        const TextMap files = AiFiles::All(run);
        const auto found = files.find(request.path);
        const bool isTooLong = found != files.end() && LengthOf(found->second) > AiChecks::MaxCodeChars;
        if (found == files.end() || isTooLong) {  // the model would give back a part of the script as if it were all of it
            run.error = "ai_failed";
            run.message = isTooLong ? fmt::format("code is longer than {} characters.", AiChecks::MaxCodeChars)
                                    : fmt::format("There is no file {}.", request.path);
            return false;
        }
        request.code = found->second;
    }
    if (request.op != "fix") return true;
    if (!request.errors) {
        run.Report("compiling", fmt::format("Compiling {}…", request.path));
        request.errors.emplace();
        for (const ScriptDiagnostic& each : AiFiles::Compile(run, request.path, request.code))
            request.errors->push_back(AiFiles::DiagnosticLine(each));
    }
    if (!request.errors->empty()) return true;
    run.files.push_back({request.path, request.code});
    run.explanation = "It already compiles.";
    run.finished = true;
    return false;
}

void WritingLoop(AiRun& run) {
    const bool writing = AiChecks::IsWriting(run.request.op);
    if (!Prepare(run, run.request.op != "create")) return;
    if (run.kit.level) run.kit.level->FetchLevelSummary(run);
    Converse(run, writing);
    if (!writing) return;
    run.explanation = CutMarked(run.explanation, kSummaryChars);
    run.finished = AiFiles::Complete(run);
    if (!run.finished && run.error.empty()) run.error = "ai_limit";
}

}  // namespace game::AiWriters
