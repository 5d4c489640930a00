#include <fmt/format.h>

#include "game/framework/util/trim.h"
#include "game/scripting/assistant/files.h"
#include "game/scripting/assistant/history.h"
#include "game/scripting/assistant/kit.h"
#include "game/scripting/assistant/model.h"
#include "game/scripting/assistant/prompts.h"
#include "game/scripting/assistant/questions.h"
#include "game/scripting/assistant/request_text.h"
#include "game/scripting/assistant/text.h"
#include "game/scripting/assistant/writers.h"

namespace game::AiWriters {
namespace {

using namespace AiText;
using AiRequestText::Files;

struct Answer {
    std::vector<AiFileEntry> files{};
    std::string summary{};
    std::optional<std::string> notes{};
    NameList problems{};  // told to the model, so that it can mend them
};

Files FilesIn(const AiRun& run, const Json::List& list) {
    Files files;
    for (const Json& each : list) {
        if (!each.AsMap()) continue;
        std::string path(Trim(each.AsMap()->GetString("path")));
        if (path.empty() && run.request.op != "style") path = run.request.path;
        if (std::ranges::none_of(files, [&](const auto& known) { return known.first == path; }))
            files.emplace_back(std::move(path), each.AsMap()->GetString("code"));
    }
    return files;
}

// Checks one answer file by file. What can't be taken is left out, and becomes a problem.
class Checker {
public:
    Checker(const AiRun& run, const Files& given, const Files& sent)
        : run_(run), given_(given), op_(run.request.op), script_(run.request.path) {
        const auto isScript = [&](const auto& file) {
            return AiFiles::IsScript(file.first) && AiChecks::IsWorkspacePath(file.first) &&
                   AiFiles::IsRunKindPath(run, file.first);
        };
        if (const auto found = std::ranges::find_if(sent, isScript); op_ == "create" && found != sent.end())
            script_ = found->first;
        folder_ = AiFiles::UiFolderOf(op_ == "style" ? run.request.path : script_);
    }

    void Take(const std::string& path, const std::string& code, Answer& to) const {
        if (op_ == "style" && !ScriptBundleAi::IsUiFile(path)) return;
        if (std::string problem = ProblemOf(path, code, to.files.size()); !problem.empty()) {
            to.problems.push_back(std::move(problem));
            return;
        }
        run_.Report("compiling", fmt::format("Compiling {}…", ShortText(path)));
        const std::vector<ScriptDiagnostic> errors = AiFiles::Compile(run_, path, code);
        if (!errors.empty())
            to.problems.push_back(fmt::format("{} does not compile:\n{}", path, AiFiles::DiagnosticsText(code, errors)));
        to.files.push_back({path, code, errors});
    }

    void FindGaps(Answer& to) const {
        const bool ui = run_.request.ui;
        if (op_ == "style" || (op_ == "tweak" && ui)) {
            if (to.files.empty()) to.problems.push_back("Send the files you change.");
        } else if (std::ranges::none_of(to.files, AiFiles::IsScript, &AiFileEntry::path))
            to.problems.push_back(fmt::format("Send the complete script {}.", script_));
        const auto isDocument = [](std::string_view path) { return EndsWith(path, ".uxml"); };
        if (ui && std::ranges::none_of(to.files, isDocument, &AiFileEntry::path) &&
            std::ranges::none_of(
                given_, [&](const auto& file) { return isDocument(file.first) && file.first.starts_with(folder_); }))
            to.problems.push_back(fmt::format("This request puts something on screen: send its .uxml file in {}.", folder_));
    }

private:
    std::string ProblemOf(const std::string& path, std::string_view code, std::size_t taken) const {
        const auto leftOut = [&](std::string_view why) { return fmt::format("{} was left out: {}", path, why); };
        const bool isUi = ScriptBundleAi::IsUiFile(path);
        if (!AiChecks::IsWorkspacePath(path)) return fmt::format("\"{}\" is not a workspace path.", ShortText(path));
        if (!isUi && !AiFiles::IsScript(path)) return leftOut("only .cs, .uxml and .uss files.");
        if (isUi && op_ != "style" && !run_.request.ui)
            return fmt::format("This request has no UI: {} was left out. Send only the script.", path);
        if (isUi && !path.starts_with(folder_)) return leftOut(fmt::format("UI files go in {}.", folder_));
        if (!isUi && path != script_)
            return leftOut(op_ == "create" ? fmt::format("write one script, {}.", script_)
                                           : fmt::format("this request changes {}.", run_.request.path));
        if (Trim(code).empty() || LengthOf(code) > AiChecks::MaxCodeChars)
            return fmt::format("{}: code must be the complete file (1 to {} characters).", path, AiChecks::MaxCodeChars);
        if (taken >= AiFiles::MostFiles)
            return fmt::format("At most {} files can change in one request.", AiFiles::MostFiles);
        return "";
    }

    const AiRun& run_;
    const Files& given_;
    const std::string& op_;
    std::string script_, folder_;
};

Answer CheckAnswer(const AiRun& run, std::string_view reply, const Files& given) {
    const std::optional<Json::Map> object = ReplyObject(reply);
    const Json::List* const list = object ? (*object)["files"].AsList() : nullptr;
    if (!list)
        return {
            .problems = {"Your reply was not the JSON object asked for: {\"files\":[{\"path\",\"code\"}],\"summary\"}."}};
    Answer answer{.summary = CutMarked(Trim(object->GetString("summary")), 300),
                  .notes = AiHistory::NotesFromReply(run, *object)};
    const Files sent = FilesIn(run, *list);
    const Checker checker(run, given, sent);
    for (const auto& [path, code] : sent) checker.Take(path, code, answer);
    checker.FindGaps(answer);
    return answer;
}

void Apply(AiRun& run, Answer answer) {
    run.files = std::move(answer.files);
    run.explanation = std::move(answer.summary);
    run.notes = std::move(answer.notes);
}

Files GivenFiles(AiRun& run) {
    const AiCheckedRequest& request = run.request;
    Files given;
    if (request.op != "create" && request.op != "style") given.emplace_back(request.path, request.code);
    if (request.op == "style" || (request.op == "tweak" && request.ui))
        for (auto& file : AiFiles::UiFiles(run)) given.push_back(std::move(file));
    return given;
}

}  // namespace

void SinglePass(AiRun& run) {
    const std::string& op = run.request.op;
    if (!Prepare(run, op != "create" && op != "style")) return;
    const Files given = GivenFiles(run);
    if (op == "style" && given.empty()) throw AiStop(400, "bad_request", "This script shows nothing on the screen yet.");
    if (run.kit.level) {
        run.kit.level->FetchLevelSummary(run);
        run.kit.level->PrepareLevelFacts(run);
    }
    if (op == "explain") return AiQuestions::Explain(run, given);

    const AiRequestText::Budget budget = AiRequestText::BudgetOf(run.request);
    const std::string rules = op == "style" ? AiPrompts::StyleSystemPrompt(run) : AiPrompts::SinglePassSystemPrompt(run);
    Json::List conversation{
        AiModel::ChatMessage("system", rules),
        AiModel::ChatMessage("user", AiRequestText::ForSinglePass(run, given, budget.chars - LengthOf(rules)))};
    const auto ask = [&](std::string_view progress) {
        run.Report("thinking", progress);
        return AiModel::Turn(run, conversation, {}, budget.outputTokens + AiHistory::NotesAllowance(run), true);
    };
    AiTurnReply reply = ask("Thinking…");
    if (reply.refused) {
        run.error = "ai_refused";
        return;
    }
    Answer answer = CheckAnswer(run, reply.text, given);
    if (!answer.problems.empty()) {
        conversation.push_back(AiModel::ChatMessage("assistant", reply.text));
        conversation.push_back(AiModel::ChatMessage("user", AiPrompts::RepairPrompt(run, answer.problems)));
        reply = ask("Fixing…");
        if (reply.refused) {
            Apply(run, std::move(answer));
            run.error = "ai_refused";
            return;
        }
        Answer repaired = CheckAnswer(run, reply.text, given);
        if (answer.files.empty() || repaired.problems.size() <= answer.problems.size()) answer = std::move(repaired);
    }
    run.finished = answer.problems.empty() && !answer.files.empty();
    Apply(run, std::move(answer));
    if (!run.finished) {
        run.error = "ai_limit";
        return;
    }
    NameList paths;
    for (const AiFileEntry& file : run.files) paths.push_back(ShortText(file.path));
    run.Report("proposed", fmt::format("Proposed {}", fmt::join(paths, ", ")));
}

}  // namespace game::AiWriters
