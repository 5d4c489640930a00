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
#include "game/framework/ui/dialogs/builders.h"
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

struct Question {
    Session session;
    std::function<void(bool)> decided = {};  // empty: the server has proved it before, and is asked again
    std::optional<Promise<>> answer = {};    // while the server is being asked
};
std::shared_ptr<Question> open;    // the player may log in, or connect to another server, before it is answered
std::optional<Session> refused;    // the one that this server doesn't know
std::optional<Session> proved;     // since the start
std::string provedAt;              // the address in digits that has proved it
std::string distrustedAt;          // see kTrustedAt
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

// The answer says nothing about whoever is signed in by now.
void NeedStill(const Session& session) {
    const auto user = ParseAccountAPI::User();
    if (!user || user->SessionToken() != session.token)
        throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
}

struct Told {
    bool isKnown = false;
    std::string from = {};       // see WebReply
    std::string own = {};        // the game's own address on the line
    bool isSeenFromOwn = false;  // the server has seen the question come from there
};

// `address`: what the proof has to be for. `at`: see WebRequest.
Task<Told> Ask(Session session, std::string address, std::string at) {
    const std::string question = RandomId();
    // A server behind a proxy doesn't know where it is, and takes the word of whoever has signed in there. No proof is like it,
    // since those have a blank.
    const std::string word = session.hasMoved ? "" : Sha256With(session.token, "signed-in-at:" + address);
    const std::string own = address.empty() ? "" : OwnAddressTo(HostOf(address));
    WebRequest request = Parse::Command{
        .path = "functions/ProveSession",
        .data = Parse::Map{
            {"player", session.player},
            {"session", Sha256(AsBytes(session.token))},
            {"question", question},
            {"address", address},
            {"word", word},
            {"from", own}}}.Build();
    request.limit = kPatience;
    request.largest = kLargestAnswer;
    request.at = std::move(at);
    request.once = true;  // on a line of its own: one that is still open may have begun at another address of this machine
    HideMachine(request);
    const WebCall call = Web::Send(request);
    WebReply reply = co_await call;
    if (reply.end == WebEnd::NoAnswer && call.Sent() > 0) {
        co_await RealSeconds(kRestartPause);
        reply = co_await Web::Send(std::move(request));
    }
    const bool isWhole = reply.end == WebEnd::Ok || reply.end == WebEnd::ErrorStatus;
    if (!isWhole) throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
    const Parse::Answer answer = co_await Parse::ReadAnswer(reply.status, reply.body);
    NeedStill(session);
    const std::string proof = answer.data ? (*answer.data)["result"]["proof"].Text() : "", text = question + " " + address;
    const bool isSeen = !own.empty() && proof == Sha256With(Sha256With(session.token, own), text);
    co_return Told{isSeen || proof == Sha256With(session.token, text), reply.from, own, isSeen};
}

// What the proof has to be for if the connection leads to this address. Over https, the server's certificate says already that it
// is the one.
std::string ProofFor(const Session& session, const std::string& from) {
    const std::string url = ParseCfg::GetConfigurationParams().url, here = Ownership::ServerHere();
    if (!IsOfHouse(from) || session.isHidden || url.starts_with("https:")) return session.address;
    return (from.contains(':') ? "[" + from + "]" : from) + here.substr(here.rfind(':'));
}

// A server that has seen a question come from the game's own address now sees one come from elsewhere. Perhaps a friend's machine
// has passed it on, and would get the session. But a second router, or one with a VPN, looks the same, and only the player knows
// which it is.
Task<bool> MayPassOn(Session session, std::string own) {
    if (own == Parse::Client::Stored(kTrustedAt).Text()) co_return true;
    if (own == distrustedAt) co_return false;
    const LanguageKey question{"server_by_another",
                               "Your server can only be reached by way of another machine here, such as a second router or "
                               "a VPN. Whoever runs that machine could use your account. Do you trust them?"};
    const auto answer = ConfirmDialogBuilder::Create(question)
                            .WithConfirmKey({"server_by_another_trusted", "I trust them"})
                            .WithDenyKey({"server_by_another_not", "Not now"})
                            .WithFocusOnBack()
                            .BuildAwaitResult();
    const bool isTrusted = co_await answer == ConfirmDialogResult::Confirmed;
    NeedStill(session);
    if (isTrusted) Parse::Client::Store(kTrustedAt, own);
    else distrustedAt = own;
    co_return isTrusted;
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
        const bool isInHouse = IsOfHouse(told.from) && !session.isHidden;
        if (told.isKnown && isInHouse) Parse::Client::Store(kKnowsPlace, true);
        // The server at home knows the session, and its own address. So this is another machine, which passes on what it is asked.
        // The player stays signed in, and isn't asked for the password here.
        if (isAlive && !told.isKnown && Parse::Client::Stored(kKnowsPlace).Bool())
            throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
        if (told.isSeenFromOwn) Parse::Client::Store(kSeesGame, true);
        const bool isPassedOn = isInHouse && !told.isSeenFromOwn && Parse::Client::Stored(kSeesGame).Bool();
        if (told.isKnown && isPassedOn && !co_await MayPassOn(session, told.own))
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
    Parse::Client::Store(kSeesGame, {});
    const Session session{user->Id(), user->SessionToken(), PlaceOfProof(false)};
    try {
        if (!co_await AskServer(session)) co_await AskServer({session.player, session.token, "", false, true});
    } catch (const BackendFault&) {  // the next start asks again
    }
}

// Perhaps this machine only has the server's address, in another house, and then the session counts again at home.
void Refuse(const Session& session) {
    refused = session;
    proved.reset();
    if (!session.hasMoved) SessionsElsewhere::PutAside(SessionsElsewhere::Here());
}

// Whoever logs in doesn't wait until the server knows their older session, nor need it know that.
void LeaveBehind() {
    if (!IsNeeded()) return;
    const auto question = std::exchange(open, nullptr);
    Refuse(question->session);
    question->decided(false);
}

const StartupHook begin{Startup::Earliest, [] {
                            open.reset(), refused.reset(), proved.reset(), lastAnswer.reset(), distrustedAt.clear();
                            Parse::Client::beforeSignIn = &LeaveBehind;
                            login = ParseAccountAPI::OnLogin.Add([] { Learn().Forget(); });
                            sleep = Lifecycle::Paused.Add([](bool slept) {
                                if (slept) lastAnswer.reset();
                            });
                        }};

Task<> Decide(std::shared_ptr<Question> question) {
    std::exception_ptr failure;
    try {
        const bool isKnown = co_await AskServer(question->session);
        if (open != question) throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
        open.reset();
        if (!isKnown) {
            Log::Info("[PARSE] This server doesn't know the session that was kept, so it doesn't get it.");
            Refuse(question->session);
        }
        if (question->decided) question->decided(isKnown);
    } catch (const BackendFault&) {
        failure = std::current_exception();  // the next request asks again
    }
    const Promise<> answer = *std::exchange(question->answer, std::nullopt);
    if (failure) answer.TryFail(failure);
    else answer.TrySet();
}

}  // namespace

void Need(Session session, std::function<void(bool)> decided) {
    open = std::make_shared<Question>(std::move(session), std::move(decided));
}
void HideMachine(WebRequest& request) {
    constexpr auto kName = &std::pair<std::string, std::string>::first;
    request.headers.erase(std::ranges::find(request.headers, "X-Parse-Installation-Id", kName));
}
bool IsNeeded() { return open && open->decided; }
void Forget() { open.reset(), proved.reset(); }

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
    const auto isAbout = [&](const auto& one) { return one && one->token == session; };
    const bool isAsked = open && open->session.token == session;
    if (!isAsked && isAbout(proved) && !IsSurelyTheSame()) open = std::make_shared<Question>(*proved);
    if (const auto question = open; question && question->session.token == session) {
        const bool isFirst = !question->answer;
        if (isFirst) question->answer.emplace();
        const Promise<> answer = *question->answer;
        if (isFirst) Decide(question).Forget();  // may end at once, so the promise was copied first
        co_await answer;
    }
    if (!isAbout(refused)) co_return;
    // Only the server that gave the session may say that it has ended, since the player is then asked for the password. They are
    // asked only once.
    if (!refused->hasMoved && !refused->hasWaited) throw BackendFault(Code::InvalidSessionToken, "Invalid session token");
    throw BackendFault(Code::ConnectionFailed, "Failed to connect to server");
}

}  // namespace game::SessionProof
