#include "game/scripting/assistant/assistant.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "game/framework/util/trim.h"
#include "game/scripting/assistant/questions.h"
#include "game/scripting/assistant/replies.h"
#include "game/scripting/assistant/writers.h"
#include "game/scripting/ide/request_thread.h"

namespace game {
namespace {

void Work(AiRun& run) {
    const std::string& op = run.request.op;
    if (op == "adjust") AiQuestions::Adjust(run);
    else if (op == "clarify") AiQuestions::Clarify(run);
    else if (run.kit.settings.oneShot || op == "style") AiWriters::SinglePass(run);
    else AiWriters::WritingLoop(run);
}

void WorkAndNoteFailure(AiRun& run, const engine::Cancel& caller) {
    const auto fail = [&](std::string code) { run.error = std::move(code), run.message.clear(); };
    try {
        Work(run);
    } catch (const AiStop& stop) {
        run.status = stop.status, run.error = stop.code, run.message = stop.message;
    } catch (const engine::Cancelled&) {
        fail("ai_timeout");
    } catch (const std::exception&) {
        engine::Log::Exception(std::current_exception());
        fail("ai_failed");
    }
    if (caller.Requested()) fail("ai_cancelled");
}

bool HasSucceeded(const AiRun& run) {
    const std::string& op = run.request.op;
    if (run.error == "ai_cancelled") return false;
    if (op == "adjust") return run.set || run.needsCode;
    if (op == "clarify") return run.error.empty();
    if (op == "explain") return !run.explanation.empty();
    return run.finished || (!run.strict && !run.files.empty());
}

void FinishJob(AiRun& run, bool ok) {
    if (run.jobId.empty()) return;
    try {
        run.kit.models->Finish(run.jobId, ok, ok ? "ok" : run.error.empty() ? "ai_failed" : run.error);
    } catch (const std::exception&) {  // the job ends by itself after a while
    }
}

std::string UnknownKind(const AiKit& kit) {
    NameList ids;
    for (const ScriptBundleKind& each : kit.docs.Kinds()) ids.push_back(each.id);
    return fmt::format("kind must be one of {}.", fmt::join(ids, ", "));
}

Json::Map Answer(const AiKit& kit, const Json& request, bool strict, AiAssistant::Progress progress,
                 const engine::Cancel& cancel) {
    auto checked = AiChecks::Check(request);
    if (!checked) return AiReplies::Failure(400, "bad_request", checked.error());
    AiRun run{.kit = kit, .request = *std::move(checked), .strict = strict, .progress = std::move(progress)};
    AiCheckedRequest& asked = run.request;
    if (!kit.docs.Kinds().empty()) {
        run.kind = asked.kind.empty() ? kit.docs.KindForPath(asked.path) : kit.docs.KindOfId(asked.kind);
        if (!run.kind) return AiReplies::Failure(400, "bad_request", UnknownKind(kit));
        if (!run.kind->id.empty()) asked.kind = run.kind->id;
    }
    if (asked.path.empty()) asked.path = run.kind ? Trim(run.kind->defaultFile) : "";
    if (asked.path.empty()) asked.path = "Script.cs";

    engine::CancelSource limit({cancel}, kit.settings.requestTimeout);
    run.token = limit.Token();
    WorkAndNoteFailure(run, cancel);
    const bool ok = HasSucceeded(run);
    FinishJob(run, ok);
    if (ok) return AiReplies::Success(run);
    const std::string code = run.error.empty() ? "ai_failed" : run.error;
    return AiReplies::Failure(run.status, code, run.message.empty() ? AiAssistant::PlayerText(code) : run.message);
}

// Ends the work when nobody waits for its task any more.
struct Held {
    engine::CancelSource work;
    ~Held() { work.Request(); }
};

engine::Task<AiResult> RunOnThread(std::shared_ptr<const AiKit> kit, Json request, AiAssistant::Progress progress,
                                   engine::Cancel cancel) {
    const Held held{engine::CancelSource({cancel})};
    // Destroyed with this task, so that nobody hears of progress after its end
    const auto shown = std::make_shared<AiAssistant::Progress>(std::move(progress));
    const auto post = [shown = std::weak_ptr(shown)](const AiProgress& each) {
        engine::Main::Post([shown, each] {
            if (const auto still = shown.lock(); still && *still) (*still)(each);
        });
    };
    const engine::Promise<Json::Map> reply;
    const auto work = [kit, request, post, reply, stop = held.work.Token()] {
        try {
            reply.TrySet(Answer(*kit, request, true, post, stop));
        } catch (...) {
            reply.TryFail(std::current_exception());
        }
    };
    BeginRequestThread(work, [source = held.work]() mutable { source.Request(); });
    co_return AiReplies::Read(co_await reply);
}

}  // namespace

AiAssistant::AiAssistant(Setup setup) {
    if (!setup.models) throw engine::NullArgument("models");
    kit_ = std::make_shared<const AiKit>(AiKit{std::move(setup.settings), ScriptDocsIndex(setup.profile),
                                               LanguageService(setup.profile.loader), std::move(setup.models),
                                               std::move(setup.files), std::move(setup.level)});
}

engine::Task<AiResult> AiAssistant::RunAsync(AiRequest request, Progress progress, engine::Cancel cancel) const {
    const std::string sent = Json(AiReplies::ToMap(request)).Serialize();  // goes through JSON, like a request from a page
    return RunOnThread(kit_, Json::Parse(sent), std::move(progress), std::move(cancel));
}

Json::Map AiAssistant::Handle(const Json::Map& request, const IIdeAssistant::Progress& progress,
                              const engine::Cancel& cancel) {
    return Answer(*kit_, request, false, [&](const AiProgress& each) { progress(each.stage, each.text); }, cancel);
}

std::string AiAssistant::PlayerText(std::string_view code) {
    static const std::map<std::string_view, const char*> texts{
        {"not_logged_in", "Sign in to use AI help."},
        {"ai_unavailable", "AI help isn't available right now."},
        {"ai_no_model", "Your server has no language model, so there is no AI help. Whoever runs it can add one."},
        {"offline", "The AI couldn't be reached. Check your connection and try again."},
        {"ai_timeout", "The AI took too long. Try again."},
        {"ai_cancelled", "The request was cancelled."},
        {"ai_limit", "The AI couldn't make that work. Try saying it a different way, or ask for something simpler."},
        {"ai_budget", "AI help is resting for today. Try again tomorrow."},
        {"ai_busy", "The AI is busy. Try again in a moment."},
        {"ai_refused", "The AI declined this request."}};
    const auto found = texts.find(code);
    return found == texts.end() ? "The AI couldn't finish this request. Try again." : found->second;
}

}  // namespace game
