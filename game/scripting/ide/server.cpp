#include "game/scripting/ide/server.h"

#include <fmt/format.h>

#include <chrono>

namespace game {

static constexpr std::string_view kInvited = "/?open=";

static double SteadySeconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

ScriptIdeServer::ScriptIdeServer(Workspace& workspace, IdeOptions options)
    : options_(std::move(options)), router_(options_, workspace, log_) {
    if (options_.listen)
        listener_ = std::make_unique<engine::HttpListener>(
            engine::ListenAt{.address = options_.bindAddress, .port = options_.port, .tries = options_.tries},
            [this](const std::shared_ptr<engine::HttpCall>& call) { Answer(*call); });
}

IdeReply ScriptIdeServer::Dispatch(std::string_view method, std::string_view pathAndQuery, std::string_view body) {
    return router_.Handle(IdeRequest::Make(method, pathAndQuery, body));
}

bool ScriptIdeServer::TakeInvitation(std::string_view target) {
    const std::lock_guard lock(inviting_);
    if (!target.starts_with(kInvited) || target.substr(kInvited.size()) != invitation_) return false;
    invitation_ = RandomId();
    return true;
}

void ScriptIdeServer::Answer(engine::HttpCall& call) {
    if (TakeInvitation(call.target))
        return call.Answer(303, "text/plain", {},
                           {{"Location", "/"}, {"Set-Cookie", cookie_ + "; Path=/; HttpOnly; SameSite=Strict"}});
    if (!engine::HeaderOf(call.headers, "Cookie").contains(cookie_))
        return call.Answer(403, "text/plain; charset=utf-8",
                           engine::AsBytes("Open this page from the game: script editor, OPEN IN BROWSER."));
    if (call.target.starts_with("/api/")) lastAsked_ = SteadySeconds();
    const bool isForAssistant = options_.assistantHandler && call.target.starts_with("/api/ai");
    const std::string body(engine::AsText(call.body));
    const IdeReply reply = isForAssistant ? options_.assistantHandler(call.method, call.target, body)
                                          : Dispatch(call.method, call.target, body);
    call.Answer(reply.status, reply.type, engine::AsBytes(reply.body));
}

bool ScriptIdeServer::WasAskedLately() const {
    constexpr double kSilence = 5;  // the page asks for news each second
    return SteadySeconds() - lastAsked_ < kSilence;
}

std::string ScriptIdeServer::Url() const {
    const std::lock_guard lock(inviting_);
    return listener_ ? fmt::format("http://127.0.0.1:{}{}{}", listener_->Port(), kInvited, invitation_) : "";
}

void ScriptIdeServer::Stop() {
    if (listener_) listener_->Stop();
}

}  // namespace game
