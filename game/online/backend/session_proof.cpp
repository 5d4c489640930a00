#include "game/online/backend/session_proof.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/assets/hash.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/net/parse/client.h"
#include "engine/net/parse/codes.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/account.h"
#include "game/online/backend/failures.h"

using namespace engine;
namespace Code = engine::Parse::Code;

namespace game::SessionProof {
namespace {

constexpr double kPatience = 10;  // seconds

std::optional<Session> unproved;
std::function<void(bool)> onDecided;
std::optional<Promise<>> asking;
std::optional<Session> refused;  // the one that this server doesn't know
Subscription login;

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
    // With the machine's id, another server could keep its player out: see the limit for wrong passwords.
    constexpr auto kName = &std::pair<std::string, std::string>::first;
    request.headers.erase(std::ranges::find(request.headers, "X-Parse-Installation-Id", kName));
    const WebReply reply = co_await Web::Send(std::move(request));
    const bool isWhole = reply.end == WebEnd::Ok || reply.end == WebEnd::ErrorStatus;
    if (!isWhole) throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
    try {
        const Parse::Answer answer = co_await Parse::ReadAnswer(reply.status, reply.body);
        const std::string right = Sha256With(session.token, question + " " + session.address);
        const bool isKnown = answer.data && (*answer.data)["result"]["proof"].Text() == right;
        if (isKnown) Parse::Client::Store(kProves, true);
        co_return isKnown;
    } catch (const BackendFault& fault) {
        if (IsPassing(fault.Code())) throw;
        const bool isNew = session.hasMoved || Parse::Client::Stored(kProves).Bool();
        co_return fault.Code() == Code::ScriptFailed && !isNew;
    }
}

// Whoever has signed in at this address finds out whether the server can give a proof. From then on, none may say there that it can't.
Task<> Learn() {
    const auto user = ParseAccountAPI::User();
    if (!user || Parse::Client::Stored(kProves).Bool()) co_return;
    try {
        co_await AskServer({user->Id(), user->SessionToken(), ""});
    } catch (const BackendFault&) {  // the next start asks again
    }
}

const StartupHook begin{Startup::Earliest, [] {
                            unproved.reset(), asking.reset(), refused.reset();
                            login = ParseAccountAPI::OnLogin.Add([] { Learn().Forget(); });
                        }};

Task<> Decide() {
    std::exception_ptr failure;
    try {
        const Session session = *unproved;
        const bool isKnown = co_await AskServer(session);
        if (!isKnown) {
            Log::Info("[PARSE] This server doesn't know the session that was kept, so it doesn't get it.");
            refused = session;
        }
        unproved.reset();
        onDecided(isKnown);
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
bool IsNeeded() { return unproved.has_value(); }

Task<> Settled(std::string session) {
    if (unproved) {
        const bool isFirst = !asking;
        if (isFirst) asking.emplace();
        const Promise<> asked = *asking;
        if (isFirst) Decide().Forget();  // may end at once, so the promise was copied first
        co_await asked;
    }
    if (!refused || session != refused->token) co_return;
    // Only the server that gave the session may say that it has ended, since the player is then asked for the password.
    if (!refused->hasMoved) throw BackendFault(Code::InvalidSessionToken, "Invalid session token");
    throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
}

}  // namespace game::SessionProof
