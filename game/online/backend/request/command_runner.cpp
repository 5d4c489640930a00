#include "game/online/backend/request/command_runner.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/net/parse/codes.h"
#include "game/online/backend/connection.h"
#include "game/online/backend/home_server.h"

using namespace engine;

namespace game {
namespace {

constexpr int kBadGateway = 502;
constexpr double kGatewayPause = 5, kLimitAfterGateway = 10;  // seconds
constexpr double kRestartPause = 1.5;                         // in which another process of the server takes over
constexpr double kLongSilence = 60;                           // after which the last sending is given up
constexpr float kTooManyPerSecond = 10;

std::shared_ptr<ParseCommandRunner> installed;

void Report(const std::function<void(float)>& sink, float share) {
    if (sink) sink(share);
}

// Whether the command makes a record or a file: repeated, it would make a second one.
bool Creates(const Parse::Command& command) {
    return command.method == "POST" && !command.path.starts_with("functions/") && command.path != "logout";
}

struct Sending {
    WebReply reply;
    bool hasArrived;  // the server took at least a part of it
};

// One sending. Its time counts from the last progress: a large upload on a slow line is not silent.
// Nothing: it was silent for too long, and is aborted.
Task<std::optional<Sending>> SendOnce(WebRequest request, Parse::RunOptions options, bool creates, Cancel cancel) {
    const WebCall call = Web::Send(std::move(request), cancel);
    float sent = 0, received = 0;
    double lastProgress = Time::Real();
    while (!call.Done()) {
        const float nowSent = call.Sent(), nowReceived = call.Received();
        if (nowSent > sent || nowReceived > received) lastProgress = Time::Real();
        if (nowSent > sent) Report(options.sent, sent = nowSent);
        if (nowReceived > received) Report(options.received, received = nowReceived);

        const bool mayRepeat = options.resends > 0 && !(creates && sent >= 1);
        const double patience = mayRepeat ? options.limit : std::max(options.limit, kLongSilence);
        if (options.limit > 0 && Time::Real() - lastProgress > patience) {
            if (mayRepeat) co_return std::nullopt;
            throw Parse::Fault(Parse::Code::Timeout, "The server did not answer in time");
        }
        co_await NextFrame(cancel);
    }
    if (call.Reply().end == WebEnd::Cancelled) throw Cancelled();
    co_return Sending{call.Reply(), call.Sent() > 0};
}

}  // namespace

void ParseCommandRunner::Install() { Parse::SetRunner(installed = std::make_shared<ParseCommandRunner>()); }
ParseCommandRunner& ParseCommandRunner::Current() { return *installed; }

Task<Parse::Answer> ParseCommandRunner::Run(Parse::Command command, Parse::RunOptions options, Cancel cancel) {
    if (!ParseUtil::IsInitialized()) throw Parse::Fault(Parse::Code::ConnectionFailed, "Failed to connect to server");
    WebRequest request = command.Build();
    request.once = Creates(command) || options.resends == 0;
    const std::string url = request.url;
    if (!options.secret) Log::Info("[PARSE-EDITOR] → " + url);

    WebReply reply;
    const bool caches = options.cacheSeconds > 0;
    std::optional<Bytes> cached = caches ? cachedRequests.TryGet(request, DateTime::Now()) : std::nullopt;
    const bool isFresh = !cached;
    if (cached) reply.body = std::move(*cached);
    else reply = co_await ExecuteAsync(request, options, Creates(command), cancel);
    Report(options.sent, 1);
    Report(options.received, 1);

    const bool keeps = caches && isFresh && reply.status == 200;
    Parse::Answer answer = co_await Parse::ReadAnswer(reply.status, keeps ? reply.body : std::move(reply.body));
    if (keeps)  // only now, since an answer that can't be read must not be served from the cache for minutes
        cachedRequests.Add(std::move(request), command, std::move(reply.body),
                           CachedHttpRequests::ExpiryOf(DateTime::Now(), options.cacheSeconds));
    if (cancel.Requested()) throw Cancelled();
    if (!options.secret) Log::Info(fmt::format("[PARSE-EDITOR] ← {} {}", answer.status, url));
    co_return answer;
}

// When a process of the server ends, its requests are lost. It starts again within seconds, so they are sent once more. If
// the server was never reached, the caller hears that at once.
Task<WebReply> ParseCommandRunner::ExecuteAsync(WebRequest request, Parse::RunOptions options, bool creates, Cancel cancel) {
    for (bool wasThere = false;; options.resends--) {
        CountRequest();
        std::optional<Sending> sending = co_await SendOnce(request, options, creates, cancel);
        if (!sending) continue;
        WebReply& reply = sending->reply;
        HomeServer::NoteAnswer(request, reply);
        const bool mayRepeat = options.resends > 0 && !creates;
        if (reply.end != WebEnd::Ok && reply.end != WebEnd::ErrorStatus) {
            wasThere |= reply.end == WebEnd::NoAnswer && sending->hasArrived;
            if (!wasThere || !mayRepeat) throw Parse::Fault(Parse::Code::ConnectionFailed, "Failed to connect to server");
            co_await RealSeconds(sending->hasArrived ? kRestartPause : kGatewayPause, cancel);
            continue;
        }
        if (reply.status != kBadGateway || !mayRepeat) co_return std::move(reply);
        co_await RealSeconds(kGatewayPause, cancel);
        options.limit = kLimitAfterGateway;
    }
}

// Warns of too many requests: some screen is asking in a loop.
void ParseCommandRunner::CountRequest() {
    requests_++;
    const double seconds = Time::Real() - lastCalculation_;
    if (seconds <= 1) return;
    requestsPerSecond = float(std::exchange(requests_, 0) / seconds);
    lastCalculation_ = Time::Real();
    if (requestsPerSecond > kTooManyPerSecond)
        Log::Warning(fmt::format("Requests per second are too high: {}", requestsPerSecond));
}

void ParseUtil::ClearLocalCache(const std::function<bool(const CachedParseCommand&)>& predicate) {
    CachedHttpRequests& cache = ParseCommandRunner::Current().cachedRequests;
    if (predicate) return cache.Remove(predicate);
    Log::Info("[PARSE] Clearing local parse cache");
    cache = {};
}

}  // namespace game
