#include "game/online/backend/session_proof.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/assets/hash.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/net/address.h"
#include "engine/net/parse/client.h"
#include "engine/net/parse/codes.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/account.h"
#include "game/online/backend/failures.h"
#include "game/online/backend/ownership.h"
#include "game/online/backend/parse_cfg.h"
#include "game/online/backend/sessions_elsewhere.h"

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
std::string provedAt;              // the address in digits that has proved it
std::optional<double> lastAnswer;  // of a server that was surely the same, in real seconds
Subscription login, sleep;

// Of "192.168.0.12:7461" or "[fd00::12]:7461"
std::string HostOf(std::string address) {
    address.resize(address.rfind(':'));
    return address.starts_with('[') ? address.substr(1, address.size() - 2) : address;
}

bool IsSurelyTheSame() { return lastAnswer && Time::Real() - *lastAnswer < kStays; }

// Whether the fault says nothing about the session, only that the server can't answer now.
bool IsPassing(int code) {
    constexpr int kTooOften = 155;
    return std::ranges::count(std::array{Code::InternalServerError, Code::ConnectionFailed, Code::Timeout, kTooOften}, code);
}

struct Told {
    bool isKnown = false;
    std::string from;  // see WebReply
};

// `address`: what the proof has to be for. `at`: see WebRequest.
Task<Told> Ask(Session session, std::string address, std::string at) {
    const std::string question = RandomId();
    // A server behind a proxy doesn't know where it is, and takes the word of whoever has signed in there. No proof is like it,
    // since those have a blank.
    const std::string word = session.hasMoved ? "" : Sha256With(session.token, "signed-in-at:" + address);
    WebRequest request = Parse::Command{
        .path = "functions/ProveSession",
        .data = Parse::Map{
            {"player", session.player},
            {"session", Sha256(AsBytes(session.token))},
            {"question", question},
            {"address", address},
            {"word", word}}}.Build();
    request.limit = kPatience;
    request.largest = kLargestAnswer;
    request.at = std::move(at);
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
    const Parse::Answer answer = co_await Parse::ReadAnswer(reply.status, reply.body);
    const std::string right = Sha256With(session.token, question + " " + address);
    co_return Told{answer.data && (*answer.data)["result"]["proof"].Text() == right, reply.from};
}

// What the proof has to be for if the connection leads to this address. Over https, the server's certificate says already that it
// is the one.
std::string ProofFor(const Session& session, const std::string& from) {
    const std::string url = ParseCfg::GetConfigurationParams().url, here = Ownership::ServerHere();
    if (!IsOfHouse(from) || session.isHidden || url.starts_with("https:")) return session.address;
    return (from.contains(':') ? "[" + from + "]" : from) + here.substr(here.rfind(':'));
}

// Throws the fault if the server can't answer now.
Task<bool> AskServer(Session session) {
    try {
        Told told = co_await Ask(session, session.address, "");
        const bool isAlive = told.isKnown;
        if (isAlive) Parse::Client::Store(kProves, true);
        // Only now is it known where the server's name leads. An address of the house belongs to another machine in another
        // house, which may pass on what it is asked.
        if (const std::string address = ProofFor(session, told.from); address != session.address)
            told = co_await Ask(session, address, told.from);
        if (told.isKnown && IsOfHouse(told.from) && !session.isHidden) Parse::Client::Store(kKnowsPlace, true);
        // The server at home knows the session, and its own address. So this is another machine, which passes on what it is asked.
        // The player stays signed in, and isn't asked for the password here.
        if (isAlive && !told.isKnown && Parse::Client::Stored(kKnowsPlace).Bool())
            throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
        if (told.isKnown) {
            proved = session;
            provedAt = told.from;
            lastAnswer = Time::Real();
        }
        co_return told.isKnown;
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
    Parse::Client::Store(kKnowsPlace, false);  // it may stand behind a proxy by now
    const Session session{user->Id(), user->SessionToken(), PlaceOfProof(false)};
    try {
        if (!co_await AskServer(session)) co_await AskServer({session.player, session.token, "", false, true});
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
        // The game has connected to another server meanwhile
        if (!unproved || unproved->token != session.token)
            throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
        if (!isKnown) {
            Log::Info("[PARSE] This server doesn't know the session that was kept, so it doesn't get it.");
            refused = session;
            proved.reset();
            // Perhaps this machine only has the server's address, in another house, and then the session counts again at home.
            if (!session.hasMoved) SessionsElsewhere::PutAside(SessionsElsewhere::Here());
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
void Forget() { unproved.reset(), onDecided = {}, proved.reset(); }

std::string PlaceOfProof(bool hasMoved) {
    const std::string here = Ownership::ServerHere();
    return hasMoved || IsOfHouse(HostOf(here)) ? here : "";
}

std::string ProvedAt(const std::string& session) { return proved && proved->token == session ? provedAt : ""; }

void NoteAnswer(bool hasCome) {
    if (hasCome && IsSurelyTheSame()) lastAnswer = Time::Real();
    else lastAnswer.reset();
}

Task<> Settled(std::string session) {
    // A session from a new login is no reason to ask about the one before, which the server has forgotten by now.
    if (!unproved && proved && session == proved->token && !IsSurelyTheSame()) unproved = proved;
    std::string waitedFor;  // the session that had to be proved
    if (unproved) {
        waitedFor = unproved->token;
        const bool isFirst = !asking;
        if (isFirst) asking.emplace();
        const Promise<> asked = *asking;
        if (isFirst) Decide().Forget();  // may end at once, so the promise was copied first
        co_await asked;
    }
    // One that was refused earlier says nothing about a session from a login since.
    if (session.empty() || !refused || (refused->token != waitedFor && refused->token != session)) co_return;
    // Only the server that gave the session may say that it has ended, since the player is then asked for the password. They are
    // asked only once.
    if (!refused->hasMoved && !refused->hasWaited) throw BackendFault(Code::InvalidSessionToken, "Invalid session token");
    throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
}

}  // namespace game::SessionProof
