#include "game/scripting/assistant/request_text.h"

#include <fmt/format.h>

#include "game/framework/util/trim.h"
#include "game/scripting/assistant/history.h"
#include "game/scripting/assistant/kit.h"
#include "game/scripting/assistant/prompts.h"
#include "game/scripting/assistant/sample_ranker.h"
#include "game/scripting/assistant/screen.h"
#include "game/scripting/assistant/text.h"

namespace game::AiRequestText {
namespace {

using namespace AiText;
using Samples = std::vector<const ScriptBundleTemplate*>;

Samples PickSamples(const AiRun& run, bool ui, int budget, int count) {
    return ScriptSampleRanker::PickSamples(run.kit.docs.Templates(), run.kit.docs.Synonyms(),
                                           {.request = run.request.prompt,
                                            .kind = run.kind ? run.kind->id : "",
                                            .ui = ui,
                                            .budget = budget,
                                            .count = count,
                                            .capabilities = run.request.capabilities});
}

std::string WithPath(std::string_view tag, std::string_view path, std::string_view text) {
    return fmt::format("<{0} path=\"{1}\">\n{2}\n</{0}>\n", tag, path, EscapeTag(text, tag));
}

std::string FixBlock(const AiRun& run, std::string_view code) {
    return Tagged("fix", ScriptApiDigest::FixErrorsSection(code, run.request.errors.value_or(NameList()), 20));
}

std::string SamplesForWriting(const AiRun& run) {
    const bool creates = run.request.op == "create";
    if (!creates && run.request.op != "tweak") return "";
    const Samples picked = PickSamples(run, run.request.ui, creates ? 10000 : 5000, creates ? 2 : 1);
    if (picked.empty()) return "";
    std::string text = "<samples>\n";
    for (const ScriptBundleTemplate* each : picked) {
        text += fmt::format("<sample name=\"{}\">\n", each->label);
        if (const std::string_view about = Trim(each->description); !about.empty()) text += fmt::format("// {}\n", about);
        text += EscapeTag(each->source, "sample");
        for (const auto& [path, content] : each->files)
            text += fmt::format("\n// {}\n{}", path, EscapeTag(content, "sample"));
        text += "\n</sample>\n";
    }
    NameList others;
    for (const ScriptBundleTemplate& each : run.kit.docs.Templates())
        if ((!run.kind || each.kind == run.kind->id) && !std::ranges::count(picked, &each) &&
            ScriptSampleRanker::RequirementsMet(each, run.request.capabilities))
            others.push_back(each.label);
    if (!others.empty()) text += fmt::format("More with read_template: {}\n", fmt::join(others, ", "));
    return text + "</samples>\n";
}

std::string SamplesForSinglePass(const Samples& picked, bool withScripts) {
    std::string text = "<samples>\nWorking examples from the game. Follow their API use and patterns.\n";
    const auto add = [&](std::string_view path, std::string_view content) {
        text += fmt::format("<file path=\"{}\">\n{}\n</file>\n", path, EscapeTag(content, "sample"));
    };
    for (const ScriptBundleTemplate* each : picked) {
        text += fmt::format("<sample name=\"{}\">\n", each->label);
        if (const std::string_view about = Trim(each->description); !about.empty()) text += fmt::format("{}\n", about);
        if (withScripts) add(each->label + ".cs", each->source);
        for (const auto& [path, content] : each->files) add(path, content);
        text += "</sample>\n";
    }
    return text + "</samples>\n";
}

std::string Task(const AiCheckedRequest& request) {
    if (request.op == "create")
        return "Write a new script for the request below and save it in " + AiPrompts::PlaceAndName(request.path);
    if (request.op == "tweak")
        return "Change the current script as the request below asks. Keep everything else as it is.\n";
    if (request.op == "fix") return "Make the current script compile. Change only what the errors need.\n";
    return std::string("Explain what the current script does") +
           (request.prompt.empty() ? ".\n" : ", answering the question below.\n");
}

}  // namespace

Budget BudgetOf(const AiCheckedRequest& request) {
    const std::string& op = request.op;
    if (op == "create") return {request.ui ? 48000 : 40000, request.ui ? 5000 : 3000, 16000};
    if (op == "tweak") return {32000, request.ui ? 5000 : 3000, 8000};
    if (op == "fix") return {24000, 2500};
    if (op == "style") return {16000, 2500, 4000};
    if (op == "explain") return {20000, 600};
    return {6000, op == "clarify" ? 500 : 300};
}

std::string Head(const AiRun& run) {
    const AiCheckedRequest& request = run.request;
    const std::string kind = request.kind.empty() ? "" : fmt::format(" kind=\"{}\"", request.kind);
    return fmt::format("<request op=\"{}\"{}{} path=\"{}\">\n", request.op, kind, request.ui ? " ui=\"true\"" : "",
                       request.path);
}

std::string Tail(const AiRun& run) {
    const std::string words = run.request.prompt.empty() ? "" : Tagged("player_request", run.request.prompt);
    return AiHistory::Blocks(run) + words + "</request>";
}

std::string ForWriting(const AiRun& run, bool writing) {
    const AiCheckedRequest& request = run.request;
    std::string text = Head(run) + Task(request);
    if (!request.code.empty())
        text += request.op == "fix" ? FixBlock(run, request.code) : WithPath("current_script", request.path, request.code);
    if (request.device) text += AiScreen::Blocks(*request.device);
    if (writing) text += SamplesForWriting(run);
    return text + run.LevelBlock(1600) + Tail(run);
}

std::string ForSinglePass(const AiRun& run, const Files& given, int maxLength) {
    const AiCheckedRequest& request = run.request;
    const ScriptDocsIndex& docs = run.kit.docs;
    const bool isStyle = request.op == "style";
    std::string files;
    for (const auto& [path, text] : given)
        files += request.op == "fix" && path == request.path ? FixBlock(run, text) : WithPath("current_file", path, text);
    if (request.device) files += AiScreen::Blocks(*request.device);
    const std::string head = Head(run), tail = Tail(run);
    std::string extras;
    int fixed = LengthOf(head) + LengthOf(files) + LengthOf(tail) + 20;
    const auto room = [&] { return maxLength - fixed - LengthOf(extras); };
    const std::string level = run.LevelBlock(room() - 2000);
    fixed += LengthOf(level);

    if (!isStyle && room() > 200)
        extras += "<callbacks>\n" + CutMarked(docs.ListEvents(), std::min(3000, room())) + "\n</callbacks>\n";
    Samples picked;
    if (const int most = BudgetOf(request).sampleChars; most > 0)
        picked = PickSamples(run, request.ui || isStyle, std::min(most, std::max(0, room() - 400)), 3);
    if (!picked.empty()) extras += SamplesForSinglePass(picked, !isStyle);
    if (!isStyle) {
        std::vector<std::string_view> texts;
        for (const auto& [path, text] : given) texts.push_back(text);
        for (const ScriptBundleTemplate* each : picked) texts.push_back(each->source);
        const std::string notes = docs.ApiNotesFor(texts, std::clamp(room(), 0, 6000));
        if (!notes.empty()) extras += "<api>\n" + notes + "\n</api>\n";
        const std::string guide = docs.GuideFor(request.prompt, 2, std::clamp(room(), 0, 6000));
        if (!guide.empty()) extras += Tagged("guide", guide);
    }
    return head + extras + level + files + tail;
}

}  // namespace game::AiRequestText
