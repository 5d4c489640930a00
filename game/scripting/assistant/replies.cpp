#include "game/scripting/assistant/replies.h"

#include "game/scripting/assistant/text.h"

namespace game::AiReplies {
namespace {

void SetIfAny(Json::Map& map, const char* key, const std::string& text) {
    if (!text.empty()) map.Set(key, text);
}

Json::List ListOf(const NameList& texts) { return {texts.begin(), texts.end()}; }

void ForEachMap(const Json& list, auto use) {
    if (list.AsList())
        for (const Json& each : *list.AsList())
            if (each.AsMap()) use(*each.AsMap());
}

Json::Map ToMap(const AiAnswer& each) {
    if (each.question.empty()) return {{"message", each.answer}};
    Json::Map map{{"question", each.question}};
    SetIfAny(map, "answer", each.answer);
    return map;
}

Json::Map ToMap(const AiProperty& each) {
    Json::Map map{{"name", each.name}, {"type", each.type}};
    if (each.min) map.Set("min", *each.min);
    if (each.max) map.Set("max", *each.max);
    SetIfAny(map, "help", each.help);
    if (!each.value.IsNull()) map.Set("value", each.value);
    return map;
}

Json::Map ToMap(const AiFileEntry& file) {
    Json::List diagnostics;
    for (const ScriptDiagnostic& each : file.diagnostics)
        diagnostics.push_back(Json::Map{{"path", file.path},
                                        {"line", each.location.line},
                                        {"column", each.location.column},
                                        {"message", each.message},
                                        {"code", each.code}});
    return {{"path", file.path},
            {"code", file.code},
            {"compiles", file.diagnostics.empty()},
            {"diagnostics", std::move(diagnostics)}};
}

AiEdit ReadEdit(const Json::Map& map) {
    AiEdit edit{map.GetString("path"), map.GetString("code"), map.GetBool("compiles")};
    ForEachMap(map["diagnostics"], [&](const Json::Map& each) {
        edit.diagnostics.push_back(
            {DiagnosticSeverity::Error,
             each.GetString("code"),
             each.GetString("message"),
             {std::make_shared<const std::string>(each.GetString("path")), each.GetInt("line"), each.GetInt("column")}});
    });
    return edit;
}

AiQuestion ReadQuestion(const Json::Map& map) {
    AiQuestion question{map.GetString("id"), map.GetString("text"), {}, map.GetInt("recommended", -1)};
    if (const Json::List* choices = map["choices"].AsList())
        for (const Json& each : *choices)
            if (each.AsText()) question.choices.push_back(*each.AsText());
    return question;
}

}  // namespace

Json::Map ToMap(const AiRequest& request) {
    Json::Map map{{"op", request.op}};
    SetIfAny(map, "kind", request.kind);
    SetIfAny(map, "prompt", request.prompt);
    SetIfAny(map, "path", request.path);
    SetIfAny(map, "code", request.code);
    SetIfAny(map, "summary", request.summary);
    SetIfAny(map, "language", request.language);
    if (request.notes) map.Set("notes", *request.notes);
    if (request.errors) map.Set("errors", ListOf(*request.errors));
    if (!request.capabilities.empty()) map.Set("capabilities", ListOf(request.capabilities));
    if (request.ui) map.Set("ui", true);
    if (!request.deviceJson.empty()) map.Set("device", Json::Parse(request.deviceJson));
    if (request.round > 0) map.Set("round", request.round);
    const auto setList = [&](const char* key, const auto& items) {
        Json::List list;
        for (const auto& each : items) list.push_back(ToMap(each));
        if (!list.empty()) map.Set(key, std::move(list));
    };
    Json::List recent;
    for (const AiRecent& each : request.recent)
        recent.push_back(Json::Map{{"op", each.op}, {"prompt", each.prompt}, {"summary", each.summary}});
    if (!recent.empty()) map.Set("recent", std::move(recent));
    setList("answers", request.answers);
    setList("properties", request.properties);
    return map;
}

Json::Map Success(const AiRun& run) {
    const std::string& op = run.request.op;
    Json::Map reply{{"ok", true},
                    {"op", op},
                    {"kind", run.request.kind.empty() ? Json() : Json(run.request.kind)},
                    {"rounds", run.turns},
                    {"usage", Json::Map{{"inputTokens", run.inputTokens}, {"outputTokens", run.outputTokens}}},
                    {"model", run.model.empty() ? Json() : Json(run.model)}};
    if (op == "clarify")
        return run.questions.empty() ? reply.Set("ready", true)
                                     : reply.Set("questions", run.questions).Set("final", run.final);
    if (op == "explain") return reply.Set("explanation", run.explanation);
    if (op != "adjust") {
        Json::List edits;
        for (const AiFileEntry& each : run.files) edits.push_back(ToMap(each));
        reply.Set("edits", std::move(edits)).Set("summary", run.explanation);
    } else if (run.needsCode) reply.Set("needsCode", true);
    else reply.Set("set", *run.set);
    if (run.notes) reply.Set("notes", *run.notes);
    return reply;
}

Json::Map Failure(int status, std::string_view error, std::string_view message) {
    Json::Map reply{{"ok", false}, {"error", error}, {"message", message}};
    if (status != 0) reply.Set("status", status);
    return reply;
}

AiResult Read(const Json::Map& reply) {
    AiResult result{.ok = reply.GetBool("ok"),
                    .status = reply.GetInt("status"),
                    .error = reply.GetString("error"),
                    .message = reply.GetString("message"),
                    .requestId = reply.GetString("requestId"),
                    .op = reply.GetString("op"),
                    .kind = reply.GetString("kind"),
                    .rounds = reply.GetInt("rounds"),
                    .inputTokens = AiText::MapIn(reply["usage"]).GetLong("inputTokens"),
                    .outputTokens = AiText::MapIn(reply["usage"]).GetLong("outputTokens"),
                    .provider = reply.GetString("provider"),
                    .model = reply.GetString("model"),
                    .summary = reply.GetString("summary"),
                    .explanation = reply.GetString("explanation"),
                    .set = AiText::MapIn(reply["set"]),
                    .needsCode = reply.GetBool("needsCode"),
                    .ready = reply.GetBool("ready"),
                    .final = reply.GetBool("final"),
                    .notes = reply.GetText("notes")};
    ForEachMap(reply["edits"], [&](const Json::Map& each) { result.edits.push_back(ReadEdit(each)); });
    ForEachMap(reply["questions"], [&](const Json::Map& each) { result.questions.push_back(ReadQuestion(each)); });
    return result;
}

}  // namespace game::AiReplies
