#include "game/online/backend/session_proof.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>

#include "engine/assets/hash.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/net/parse/client.h"
#include "engine/net/parse/codes.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/account.h"
#include "game/online/backend/failures.h"
#include "game/online/backend/ownership.h"

using namespace engine;
namespace Code = engine::Parse::Code;

namespace game::SessionProof {
namespace {

constexpr double kPatience = 10;       // seconds
constexpr double kRestartPause = 1.5;  // seconds in which another process of the server takes over
constexpr double kStays = 10;  // seconds after an answer, in which no other machine gets the server's address unnoticed
constexpr int64_t kLargestAnswer = 10'000;  // bytes

std::optional<Session> unproved;
std::function<void(bool)> onDecided;  // empty: the server has proved it before, and is asked again
std::optional<Promise<>> asking;
std::optional<Session> refused;    // the one that this server doesn't know
std::optional<Session> proved;     // since the start
std::optional<double> lastAnswer;  // of a server that was surely the same, in real seconds
Subscription login, sleep;

// Whether another machine has this address in another house, and may pass on to the real server what it is asked.
bool IsPrivate(const std::string& address) {
    int a = 0, b = 0;
    if (std::sscanf(address.c_str(), "%d.%d.", &a, &b) != 2) return false;
    return a == 10 || a == 127 || (a == 172 && b >= 16 && b < 32) || (a == 192 && b == 168) || (a == 169 && b == 254);
}

bool IsSurelyTheSame() { return lastAnswer && Time::Real() - *lastAnswer < kStays; }

// Whether the fault says nothing about the session, only that the server can't answer now.
bool IsPassing(int code) {
    constexpr int kTooOften = 155;
    return std::ranges::count(std::array{Code::InternalServerError, Code::ConnectionFailed, Code::Timeout, kTooOften}, code);
}

// Throws the fault if the server can't answer now.
Task<bool> AskServer(Session session) {
    const std::string question = RandomId();
    WebRequest request = Parse::Command{.path = "functions/ProveSession",
                                        .data = Parse::Map{{"player", session.player},
                                                           {"session", Sha256(AsBytes(session.token))},
                                                           {"question", question},
                                                           {"address", session.address}}}
                             .Build();
    request.limit = kPatience;
    request.largest = kLargestAnswer;
    // With the machine's id, another server could keep its player out: see the limit for wrong passwords.
    constexpr auto kName = &std::pair<std::string, std::string>::first;
    request.headers.erase(std::ranges::find(request.headers, "X-Parse-Installation-Id", kName));
    const WebCall call = Web::Send(request);
    WebReply reply = co_await call;
    if (reply.end == WebEnd::NoAnswer && call.Sent() > 0) {
        co_await RealSeconds(kRestartPause);
        reply = co_await Web::Send(std::move(request));
    }
    const bool isWhole = reply.end == WebEnd::Ok || reply.end == WebEnd::ErrorStatus;
    if (!isWhole) throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
    try {
        const Parse::Answer answer = co_await Parse::ReadAnswer(reply.status, reply.body);
        const std::string right = Sha256With(session.token, question + " " + session.address);
        const bool isKnown = answer.data && (*answer.data)["result"]["proof"].Text() == right;
        if (isKnown) {
            Parse::Client::Store(kProves, true);
            proved = session;
            lastAnswer = Time::Real();
        }
        co_return isKnown;
    } catch (const BackendFault& fault) {
        if (IsPassing(fault.Code())) throw;
        const bool isNew = session.hasMoved || Parse::Client::Stored(kProves).Bool();
        co_return fault.Code() == Code::ScriptFailed && !isNew;
    }
}

// Whoever has signed in at this address finds out whether the server can give a proof. From then on, none may say there that it
// can't. Behind a proxy, a server doesn't know where it is, but still proves that it knows the session.
Task<> Learn() {
    const auto user = ParseAccountAPI::User();
    proved.reset();
    if (!user) co_return;
    const Session session{user->Id(), user->SessionToken(), PlaceOfProof(false)};
    try {
        if (!co_await AskServer(session) && !session.address.empty())
            co_await AskServer({session.player, session.token, ""});
    } catch (const BackendFault&) {  // the next start asks again
    }
}

const StartupHook begin{Startup::Earliest, [] {
                            unproved.reset(), asking.reset(), refused.reset(), proved.reset(), lastAnswer.reset();
                            login = ParseAccountAPI::OnLogin.Add([] { Learn().Forget(); });
                            sleep = Lifecycle::Paused.Add([](bool slept) {
                                if (slept) lastAnswer.reset();
                            });
                        }};

Task<> Decide() {
    std::exception_ptr failure;
    try {
        const Session session = *unproved;
        const bool isKnown = co_await AskServer(session);
        if (!isKnown) {
            Log::Info("[PARSE] This server doesn't know the session that was kept, so it doesn't get it.");
            refused = session;
            proved.reset();
        }
        unproved.reset();
        if (const auto decided = std::exchange(onDecided, {})) decided(isKnown);
    } catch (const BackendFault&) {
        failure = std::current_exception();  // the next request asks again
    }
    const Promise<> asked = *std::exchange(asking, std::nullopt);
    if (failure) asked.TryFail(failure);
    else asked.TrySet();
}

}  // namespace

void Need(Session session, std::function<void(bool)> decided) {
    unproved = std::move(session);
    onDecided = std::move(decided);
}
bool IsNeeded() { return unproved && onDecided; }

std::string PlaceOfProof(bool hasMoved) {
    const std::string here = Ownership::ServerHere();
    return hasMoved || IsPrivate(here) ? here : "";
}

void NoteAnswer(bool hasCome) {
    if (hasCome && IsSurelyTheSame()) lastAnswer = Time::Real();
    else lastAnswer.reset();
}

Task<> Settled(std::string session) {
    // A session from a new login is no reason to ask about the one before, which the server has forgotten by now.
    if (!unproved && proved && session == proved->token && !IsSurelyTheSame()) unproved = proved;
    const bool hasWaited = unproved.has_value();
    if (unproved) {
        const bool isFirst = !asking;
        if (isFirst) asking.emplace();
        const Promise<> asked = *asking;
        if (isFirst) Decide().Forget();  // may end at once, so the promise was copied first
        co_await asked;
    }
    if (session.empty() || !refused || !(hasWaited || session == refused->token)) co_return;
    // Only the server that gave the session may say that it has ended, since the player is then asked for the password.
    if (!refused->hasMoved) throw BackendFault(Code::InvalidSessionToken, "Invalid session token");
    throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
}

}  // namespace game::SessionProof
