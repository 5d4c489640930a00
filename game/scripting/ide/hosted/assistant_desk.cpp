#include "game/scripting/ide/hosted/assistant_desk.h"

#include "engine/core/log.h"
#include "game/scripting/ide/request_thread.h"

namespace game {
namespace {

constexpr std::size_t kKeptRequests = 20, kKeptSteps = 50;

IdeReply Refusal(int status, std::string_view error, std::string_view message) {
    return IdeReply::Of(Json::Map{{"ok", false}, {"error", error}, {"message", message}}, status);
}

std::string IdIn(std::string path) {
    // In this query a plus isn't a blank
    for (std::size_t at = 0; (at = path.find('+', at)) != path.npos;) path.replace(at, 1, "%2B");
    return IdeRequest::Make("", path).QueryValue("requestid");
}

}  // namespace

IdeReply AssistantDesk::Answer(const std::string& method, const std::string& path, const Json& body, bool& accepted) {
    if (method == "DELETE") {
        std::optional<engine::CancelSource> source;  // used without the lock, since what a cancel calls may ask for it
        {
            const std::scoped_lock hold(lock_);
            if (const auto found = asked_.find(IdIn(path)); found != asked_.end()) source = found->second;
        }
        if (!source) return Refusal(404, "not_found", "That AI request isn't running.");
        source->Request();
        return IdeReply::Of(Json::Map{{"ok", true}});
    }
    if (method != "POST" || path != "/api/ai") return IdeReply::Error(404, "Not supported by this game.");
    if (!assistant) return Refusal(503, "ai_unavailable", "AI help isn't available in this game.");
    const std::string id = body.AsMap() ? body.AsMap()->GetString("requestId") : "";
    if (id.empty()) return Refusal(400, "bad_request", "requestId is required.");
    const std::scoped_lock hold(lock_);
    accepted = asked_.try_emplace(id).second;
    if (!accepted) return Refusal(409, "bad_request", "That request is already running.");
    return IdeReply::Of(Json::Map{{"ok", true}, {"requestId", id}}, 202);
}

std::optional<Json::Map> AssistantDesk::Run(const Json::Map& request, const IIdeAssistant::Progress& progress) {
    const std::string id = request.GetString("requestId");
    engine::Cancel cancel;
    {
        const std::scoped_lock hold(lock_);
        cancel = asked_.at(id).Token();
    }
    std::optional<Json::Map> result;
    try {
        result = assistant->Handle(request, progress, cancel);
    } catch (const std::exception& error) {
        engine::Log::Warning(std::string("The assistant gave no answer: ") + error.what());
    }
    const std::scoped_lock hold(lock_);
    asked_.erase(id);
    return result;
}

void AssistantDesk::CancelAll() {
    std::vector<engine::CancelSource> sources;
    {
        const std::scoped_lock hold(lock_);
        for (const auto& [id, source] : asked_) sources.push_back(source);
    }
    for (engine::CancelSource& source : sources) source.Request();
}

IdeReply LocalAssistant::Answer(const std::string& method, const std::string& path, const std::string& body) {
    if (method == "GET") {
        const std::scoped_lock hold(lock_);
        const auto found = std::ranges::find(news_, IdIn(path), &News::id);
        if (found == news_.end()) return IdeReply::Error(404, "The game knows nothing of this request any more.");
        return IdeReply::Of(Json::Map{{"steps", found->steps}, {"result", found->result}});
    }
    bool accepted = false;
    const Json request = Json::Parse(body);
    IdeReply reply = desk_.Answer(method, path, request, accepted);
    if (!accepted) return reply;
    Tell(request.AsMap()->GetString("requestId"), [](News&) {});
    const auto self = shared_from_this();
    BeginRequestThread([self, request] { self->Run(*request.AsMap()); }, [self] { self->Stop(); });
    return reply;
}

void LocalAssistant::Run(const Json::Map& request) {
    const std::string id = request.GetString("requestId");
    const std::optional<Json::Map> result = desk_.Run(request, [&](std::string_view stage, std::string_view text) {
        Tell(id, [&](News& news) {
            news.steps.push_back(Json::Map{{"stage", stage}, {"text", text}});
            if (news.steps.size() > kKeptSteps) news.steps.erase(news.steps.begin());
        });
    });
    const Json::Map none{
        {"ok", false}, {"error", "ai_failed"}, {"message", "The AI couldn't finish this request. Try again."}};
    Tell(id, [&](News& news) { news.result = result.value_or(none); });
}

void LocalAssistant::Tell(const std::string& id, const std::function<void(News&)>& change) {
    const std::scoped_lock hold(lock_);
    auto found = std::ranges::find(news_, id, &News::id);
    if (found == news_.end()) found = news_.insert(news_.end(), News{id});
    change(*found);
    if (news_.size() > kKeptRequests) news_.pop_front();
}

}  // namespace game
