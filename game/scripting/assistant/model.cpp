#include "game/scripting/assistant/model.h"

#include "game/scripting/assistant/kit.h"
#include "game/scripting/assistant/text.h"

namespace game {
namespace {

void OpenJob(AiRun& run) {
    AiJobStart start;
    try {
        start = run.kit.models->Start({run.request.op, run.request.kind, run.request.ui}, run.token);
    } catch (const std::exception&) {
        if (run.token.Requested()) throw engine::Cancelled();
        throw AiStop(0, "offline");
    }
    if (start.Ok()) run.jobId = start.jobId;
    else if (start.error == "not_logged_in") throw AiStop(401, start.error, start.message);
    else throw AiStop(503, start.error == "no_model" ? "ai_no_model" : "ai_unavailable", start.message);
}

std::string ModelFor(const AiSettings& settings, const std::string& op) {
    const auto own = settings.models.find(op);
    return own == settings.models.end() || own->second.empty() ? settings.model : own->second;
}

const char* CodeOf(std::string_view turnError) {
    if (turnError == "job_expired") return "ai_timeout";
    if (turnError == "turns_exhausted") return "ai_limit";
    if (turnError == "budget") return "ai_budget";
    if (turnError == "busy") return "ai_busy";
    return "ai_failed";
}

Json::Map Answer(AiRun& run, const Json::Map& body) {
    AiTurnResult result;
    try {
        result = run.kit.models->Turn(run.jobId, Json(body).Serialize(), run.token);
    } catch (const std::exception&) {
        if (run.token.Requested()) throw engine::Cancelled();
        throw AiStop(0, "ai_failed");
    }
    if (!result.error.empty() || result.responseJson.empty()) throw AiStop(0, CodeOf(result.error));
    try {
        return Json::ParseObject(result.responseJson);
    } catch (const engine::FormatError&) {
        throw AiStop(0, "ai_failed");
    }
}

const Json& FirstOf(const Json& value) {
    static const Json none;
    const Json::List* const list = value.AsList();
    return list && !list->empty() ? list->front() : none;
}

std::vector<AiToolCall> CallsOf(const Json::Map& message) {
    std::vector<AiToolCall> calls;
    if (const Json::List* list = message["tool_calls"].AsList())
        for (const Json& each : *list)
            if (const Json::Map* call = each.AsMap()) {
                const Json::Map& function = AiText::MapIn((*call)["function"]);
                calls.push_back({call->GetString("id"), function.GetString("name"), function.GetString("arguments", "{}")});
            }
    return calls;
}

}  // namespace

AiTurnReply AiModel::Turn(AiRun& run, const Json::List& messages, const Json::List& tools, int64_t maxTokens,
                          bool wantsJson) {
    if (run.jobId.empty()) OpenJob(run);
    const std::string model = ModelFor(run.kit.settings, run.request.op);
    Json::Map body{{"model", model}, {"messages", messages}, {"max_completion_tokens", std::max<int64_t>(maxTokens, 256)}};
    if (!tools.empty()) body.Set("tools", tools);
    if (wantsJson) body.Set("response_format", Json::Map{{"type", "json_object"}});

    const Json::Map response = Answer(run, body);
    const Json::Map& choice = AiText::MapIn(FirstOf(response["choices"]));
    const Json::Map& message = AiText::MapIn(choice["message"]);
    const Json::Map& usage = AiText::MapIn(response["usage"]);
    const int64_t asked = usage.GetLong("prompt_tokens");
    run.turns++;
    run.inputTokens += asked;
    run.outputTokens += std::max(usage.GetLong("completion_tokens"), usage.GetLong("total_tokens") - asked);
    run.model = response.GetString("model", model);
    return {.text = message.GetString("content"),
            .calls = CallsOf(message),
            .refused = !message.GetString("refusal").empty() || choice.GetString("finish_reason") == "content_filter",
            .message = message.IsEmpty() ? ChatMessage("assistant", "") : message};
}

Json::Map AiModel::ChatMessage(std::string_view role, std::string_view content) {
    return {{"role", role}, {"content", content}};
}

Json::Map AiModel::BuildToolSchema(std::string_view name, std::string_view description,
                                   const std::vector<Parameter>& parameters) {
    Json::Map properties;
    Json::List required;
    for (const auto& [parameter, about] : parameters) {
        properties.Set(std::string(parameter), Json::Map{{"type", "string"}, {"description", about}});
        if (!about.starts_with("Optional")) required.push_back(parameter);
    }
    return {{"type", "function"},
            {"function",
             Json::Map{{"name", name},
                       {"description", description},
                       {"parameters", Json::Map{{"type", "object"}, {"properties", properties}, {"required", required}}}}}};
}

}  // namespace game
