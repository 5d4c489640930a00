#include "game/scripting/ide/hosted/session.h"

#include <fmt/format.h>

#include <thread>

#include "engine/core/frame_work.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/net/running.h"
#include "engine/net/web_socket.h"
#include "game/scripting/ide/bundle/manifest.h"
#include "game/scripting/ide/log_buffer.h"

namespace game {
namespace {

using Clock = std::chrono::steady_clock;

constexpr int kMostThreads = 64;

double SecondsSince(Clock::time_point moment) { return std::chrono::duration<double>(Clock::now() - moment).count(); }

class SocketTransport final : public IHostedTransport {
public:
    bool Connect(const std::string& server) override { return socket_.Connect(server); }
    bool Send(const std::string& text) override { return socket_.Send(text); }
    std::optional<std::string> Receive() override { return socket_.Receive(); }
    void Abort() override { socket_.Abort(); }

private:
    engine::WebSocket socket_;
};

void TakePairing(HostedStatus& status, const Json::Map& message) {
    status.code = message.GetString("code"), status.url = message.GetString("url");
    status.expiresAt = message.GetLong("expiresAt");
}

}  // namespace

double HostedSessionOptions::Backoff(int attempt, double chance01) const {
    return std::min(backoffCap, backoffBase * std::exp2(std::min(attempt, 20))) * (0.5 + 0.5 * chance01);
}

// ---- From the start to the end

std::shared_ptr<HostedSession> HostedSession::Create(HostedSessionOptions options) {
    if (!ScriptBundleManifest::IsValidGameId(options.gameId))
        throw engine::ArgumentError("GameId must be the id the game is registered with on the server.", "options");
    if (!options.transport) options.transport = [] { return std::make_unique<SocketTransport>(); };
    return std::shared_ptr<HostedSession>(new HostedSession(std::move(options)));
}

HostedSession::~HostedSession() = default;

void HostedSession::Start() {
    {
        const std::scoped_lock hold(lock_);
        if (running_ || stopping_) return;
        running_ = true;
    }
    Set([](HostedStatus& status) { status = {}; });
    if (!registered_)
        registered_ = std::make_unique<engine::Running>([self = weak_from_this()] {
            if (const auto session = self.lock()) session->Stop();
        });
    Begin([this] { Run(); });
}

void HostedSession::Begin(std::function<void()> work) {
    {
        const std::scoped_lock hold(lock_);
        threads_++;
    }
    std::thread([self = shared_from_this(), work = std::move(work)] {
        try {
            work();
        } catch (...) {
            engine::Log::Exception(std::current_exception());
        }
        {
            const std::scoped_lock hold(self->lock_);
            self->threads_--;
            self->changed_.notify_all();
        }
        engine::Main::Post([] {});  // wakes the main thread, where Stop may wait for this
    }).detach();
}

void HostedSession::Stop() {
    Send({{"t", "bye"}});
    {
        std::unique_lock hold(lock_);
        changed_.wait_for(hold, std::chrono::milliseconds(300), [this] { return outgoing_.empty() && !writing_; });
        stopping_ = true;
        if (line_.transport) line_.transport->Abort();
        changed_.notify_all();
    }
    CancelAssistant();
    const auto isDone = [this] {
        const std::scoped_lock hold(lock_);
        return threads_ == 0;
    };
    if (engine::Main::Here()) engine::detail::RunPostedUntil(isDone);  // its threads may need the main thread to get on
    else {
        std::unique_lock hold(lock_);
        changed_.wait(hold, [this] { return threads_ == 0; });
    }
    const std::scoped_lock hold(lock_);
    stopping_ = false;
}

void HostedSession::DropConnection() {
    const std::scoped_lock hold(lock_);
    if (line_.transport) line_.transport->Abort();
}

HostedStatus HostedSession::Status() const {
    const std::scoped_lock hold(lock_);
    return status_;
}

void HostedSession::Set(const std::function<void(HostedStatus&)>& change) {
    HostedStatus now;
    {
        const std::scoped_lock hold(lock_);
        now = status_;
        change(now);
        if (now == std::exchange(status_, now)) return;
    }
    engine::Main::Post([self = weak_from_this(), now = std::move(now)] {
        if (const auto session = self.lock()) session->changed.Raise(now);
    });
}

bool HostedSession::Pause(double seconds) {
    std::unique_lock hold(lock_);
    return !changed_.wait_for(hold, std::chrono::duration<double>(seconds), [this] { return stopping_; });
}

// ---- The connection

void HostedSession::Run() {
    std::minstd_rand random(std::random_device{}());
    std::optional<Clock::time_point> failingSince;
    int attempt = 0;
    for (bool stopping = false; !stopping;) {
        Set([](HostedStatus& status) { status.state = HostedStatus::Connecting; });
        Outcome outcome = Outcome::Broken;
        try {
            outcome = Attempt();
        } catch (const std::exception& error) {
            engine::Log::Warning(std::string("The line to the script editor broke: ") + error.what());
        }
        bool wasConnected = false;
        {
            const std::scoped_lock hold(lock_);
            wasConnected = std::exchange(connected_, false);
            line_ = {};
            for (Outgoing& each : outgoing_)
                if (each.keep) kept_.push_back(std::move(each.text));
            outgoing_.clear();
            stopping = stopping_;
            changed_.notify_all();
        }
        if (outcome == Outcome::Over || stopping) break;
        if (wasConnected) attempt = 0, failingSince = Clock::now();
        else if (!failingSince) failingSince = Clock::now();
        else if (SecondsSince(*failingSince) >= options_.giveUpAfter) {
            Set([](HostedStatus& status) { status.state = HostedStatus::Unreachable; });
            break;
        }
        if (outcome == Outcome::Retry) continue;  // only after a token that is not known any more, which happens once
        Set([](HostedStatus& status) { status.state = HostedStatus::Waiting; });
        stopping = !Pause(options_.Backoff(attempt++, std::uniform_real_distribution()(random)));
    }
    CancelAssistant();
    Set([this](HostedStatus& status) {
        if (!status.IsOver()) status.state = HostedStatus::Stopped;
        resumeToken_.clear();
        running_ = false;
    });
}

HostedSession::Outcome HostedSession::Attempt() {
    const std::shared_ptr<IHostedTransport> transport = options_.transport();
    {
        const std::scoped_lock hold(lock_);
        if (stopping_) return Outcome::Over;
        line_ = {transport, Clock::now()};
    }
    if (!transport->Connect(options_.server)) return Outcome::Broken;
    struct Cut {
        IHostedTransport& line;
        ~Cut() { line.Abort(); }
    } const cut{*transport};

    const bool resumes = !resumeToken_.empty();
    const std::string greeting =
        Json(resumes ? Message{{"t", "resume"}, {"resumeToken", resumeToken_}, {"protocol", 1}} : Greeting()).Serialize();
    {
        const std::scoped_lock hold(lock_);
        line_.heard = Clock::now();
        outgoing_.push_front({greeting, false});
    }
    Begin([this, transport] { Write(transport); });
    const std::optional<Message> reply = Receive(*transport);
    if (!reply) return Outcome::Broken;
    const std::string kind = reply->GetString("t");
    if (kind == "rejected") {
        resumeToken_.clear();
        const std::string reason = reply->GetString("reason");
        if (reason == "unknown_session") {
            Set([](HostedStatus& status) { status.sessionId.clear(); });
            return resumes ? Outcome::Retry : Outcome::Broken;
        }
        Set([&](HostedStatus& status) {
            status.state = HostedStatus::Rejected;
            status.reason = reason, status.message = reply->GetString("message", reason);
        });
        return Outcome::Over;
    }
    if (kind != "paired" && kind != "resumed") return Outcome::Broken;
    if (kind == "paired") CancelAssistant();  // it was working for the page that was paired before
    resumeToken_ = reply->GetString("resumeToken");
    Acknowledge(reply->GetLong("lastLogSeq"));
    {
        const std::scoped_lock hold(lock_);
        connected_ = true;
    }
    Set([&](HostedStatus& status) {
        TakePairing(status, *reply);
        status.state = HostedStatus::Connected;
        status.sessionId = reply->GetString("sessionId");
        status.attached = reply->GetBool("ideAttached");
        if (kind == "resumed") status.reconnects++;
    });
    SendKept();
    PushObjects();
    while (const std::optional<Message> message = Receive(*transport))
        if (const Outcome outcome = Handle(*message); outcome == Outcome::Over) return outcome;
    return Outcome::Broken;
}

HostedSession::Message HostedSession::Greeting() const {
    Message hello{{"t", "hello"},
                  {"gameId", options_.gameId},
                  {"protocol", 1},
                  {"ideApi", 1},
                  {"bundleId", options_.bundleId},
                  {"gameVersion", options_.gameVersion},
                  {"platform", options_.platform}};
    if (desk.assistant) hello.Set("ai", true);
    if (options_.files) hello.Set("files", Message::Of(options_.files()));
    return hello;
}

std::optional<HostedSession::Message> HostedSession::Receive(IHostedTransport& transport) {
    while (const std::optional<std::string> text = transport.Receive()) {
        {
            const std::scoped_lock hold(lock_);
            line_.heard = Clock::now();
        }
        try {
            const Json message = Json::Parse(*text);
            if (message.AsMap()) return *message.AsMap();
        } catch (const engine::FormatError&) {
        }
    }
    return std::nullopt;
}

void HostedSession::Write(std::shared_ptr<IHostedTransport> transport) {
    const std::chrono::duration<double> tick(std::clamp(options_.watchdog / 4, 0.02, 1.0));
    Clock::time_point pinged = Clock::now();
    std::unique_lock hold(lock_);
    while (line_.transport == transport && !stopping_) {
        if (!outgoing_.empty()) {
            Outgoing next = std::move(outgoing_.front());
            outgoing_.pop_front();
            writing_ = true;
            hold.unlock();
            const bool sent = transport->Send(next.text);
            hold.lock();
            writing_ = false;
            if (!sent && next.keep) kept_.push_back(std::move(next.text));
            changed_.notify_all();
            continue;
        }
        if (SecondsSince(line_.heard) > (connected_ ? options_.watchdog : options_.handshake)) transport->Abort();
        if (connected_ && SecondsSince(pinged) >= options_.pingInterval) {
            pinged = Clock::now();
            outgoing_.push_back({R"({"t":"ping"})", false});
            continue;
        }
        changed_.wait_for(hold, tick);
    }
}

void HostedSession::SendKept() {
    Json::List lines;
    std::string runState;
    {
        const std::scoped_lock hold(lock_);
        for (const LogLine& each : log_) lines.push_back(ToMessage(each));
        for (std::string& result : std::exchange(kept_, {})) outgoing_.push_back({std::move(result), true});
        runState = runState_;
    }
    if (!lines.empty()) Send({{"t", "logs"}, {"entries", std::move(lines)}});
    if (!runState.empty()) Send({{"t", "runState"}, {"state", Json::Parse(runState)}});
}

HostedSession::Outcome HostedSession::Handle(const Message& message) {
    const std::string kind = message.GetString("t"), path = message.GetString("path");
    const auto isBusy = [this] {
        const std::scoped_lock hold(lock_);
        return threads_ >= kMostThreads;
    };
    if (kind == "req" && isBusy())
        Send({{"t", "res"}, {"id", message["id"]}, {"status", 503}, {"body", Json::Map{{"error", "The game is busy."}}}});
    else if (kind == "req") Begin([this, message] { Answer(message); });
    else if (kind == "ping") Send({{"t", "pong"}});
    else if (kind == "code") Set([&](HostedStatus& status) { TakePairing(status, message); });
    else if (kind == "ideStatus") Set([&](HostedStatus& status) { status.attached = message.GetBool("attached"); });
    else if (kind == "logAck") Acknowledge(message.GetLong("seq"));
    else if (kind == "fileChanged" && fileChanged) fileChanged(path, message.GetString("content"));
    else if (kind == "fileDeleted" && fileDeleted) fileDeleted(path);
    else if (kind == "objectsRequest" && !isBusy()) PushObjects();
    else if (kind == "ended") {
        CancelAssistant();
        Set([&](HostedStatus& status) {
            status.state = HostedStatus::Ended;
            status.sessionId.clear();
            status.reason = message.GetString("reason"), status.message = message.GetString("message", status.reason);
        });
        return Outcome::Over;
    }
    return Outcome::Broken;
}

// ---- What is sent

void HostedSession::Send(const Message& message, bool keep) {
    std::string text = Json(message).Serialize();
    const std::scoped_lock hold(lock_);
    if (connected_) outgoing_.push_back({std::move(text), keep});
    else if (keep) kept_.push_back(std::move(text));
    changed_.notify_all();
}

void HostedSession::PushFile(const std::string& path, const std::string& content) {
    Send({{"t", "fileChanged"}, {"path", path}, {"content", content}});
}
void HostedSession::DeleteFile(const std::string& path) { Send({{"t", "fileDeleted"}, {"path", path}}); }
void HostedSession::Sync(const TextMap& files, bool replace) {
    Send({{"t", "sync"}, {"replace", replace}, {"files", Message::Of(files)}});
}
void HostedSession::RequestNewCode() { Send({{"t", "newCode"}}); }

void HostedSession::PushObjects() {
    if (!options_.objectsJson) return;
    Begin([this] {  // the game may take its time to list them
        const Json objects = Json::Parse(options_.objectsJson());
        Send({{"t", "objects"}, {"objects", objects.IsNull() ? Json(Json::List()) : objects}});
    });
}

void HostedSession::PushDevice(std::string_view json) {
    if (const Json device = Json::Parse(json); device.AsMap()) Send({{"t", "device"}, {"device", device}});
}

void HostedSession::PushRunState(std::string json) {
    const Json state = Json::Parse(json);
    {
        const std::scoped_lock hold(lock_);
        runState_ = std::move(json);
    }
    Send({{"t", "runState"}, {"state", state}});
}

HostedSession::Message HostedSession::ToMessage(const LogLine& line) const {
    return {{"t", "log"},
            {"seq", line.sequence},
            {"level", line.level},
            {"message", line.message},
            {"time", line.dropped ? Json() : Json(line.time)}};
}

void HostedSession::Log(std::string_view level, std::string_view message) {
    Message added;
    {
        const std::scoped_lock hold(lock_);
        log_.push_back({++lastLine_, std::string(level), std::string(message), TimeOfDay()});
        added = ToMessage(log_.back());
        const bool hasSummary = log_.front().dropped > 0;
        if (log_.size() - hasSummary > options_.logLines) {  // the oldest goes, and one line says how many have gone
            LogLine summary = hasSummary ? log_.front() : LogLine{0, "warning", "", "", 0};
            if (hasSummary) log_.pop_front();
            summary.sequence = log_.front().sequence;
            summary.message =
                fmt::format("[{} earlier log line(s) dropped while the editor was unreachable]", ++summary.dropped);
            log_.front() = std::move(summary);
        }
    }
    Send(added);
}

void HostedSession::Acknowledge(int64_t sequence) {
    const std::scoped_lock hold(lock_);
    std::erase_if(log_, [&](const LogLine& line) { return line.sequence <= sequence; });
}

// ---- Requests

void HostedSession::Answer(const Message& request) {
    const std::string method = request.GetString("method"), path = request.GetString("path");
    IdeReply reply;
    bool accepted = false;
    try {
        if (AssistantDesk::IsMeant(path)) reply = desk.Answer(method, path, request["body"], accepted);
        else if (!requestHandler) reply = IdeReply::Error(404, "Not supported by this game.");
        else reply = requestHandler(method, path, request["body"].IsNull() ? "" : request["body"].Serialize());
        if (!reply.type.starts_with("application/json")) reply = IdeReply::Error(404, "Only JSON routes are forwarded.");
    } catch (const std::exception& error) {
        reply = IdeReply::Error(500, error.what());
    }
    Send({{"t", "res"}, {"id", request["id"]}, {"status", reply.status}, {"body", Json::Parse(reply.body)}});
    if (accepted) RunAssistant(*request["body"].AsMap());
}

void HostedSession::RunAssistant(const Message& request) {
    const std::string id = request.GetString("requestId");
    std::optional<Message> result = desk.Run(request, [&](std::string_view stage, std::string_view text) {
        Send({{"t", "aiProgress"}, {"requestId", id}, {"stage", stage}, {"text", text}});
    });
    if (result) Send(result->Set("t", "aiResult").Set("requestId", id), true);
}

void HostedSession::CancelAssistant() {
    {
        const std::scoped_lock hold(lock_);
        kept_.clear();
    }
    desk.CancelAll();
}

}  // namespace game
