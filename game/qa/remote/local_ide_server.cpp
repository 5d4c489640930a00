#include "game/qa/remote/local_ide_server.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "engine/app/application.h"
#include "engine/app/machine.h"
#include "engine/core/date_time.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/framework/qa/tester_role.h"
#include "game/framework/util/random_id.h"
#include "game/qa/client/controlled_session.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/remote/live_page.h"
#include "game/qa/remote/remote_route.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kPage = "/live/";  // a secret word follows, which opens the page once
constexpr int kPort = 47701, kPorts = 10, kBeaconPort = 47700;

// The setting that lets other machines of the local network in: a token that they know. Empty: this machine only.
std::string NetworkToken() {
    constexpr std::size_t kShortest = 16;
    const char* const token = std::getenv("GRAVELMAW_LOOK_IN");
    if (token && *token && std::strlen(token) < kShortest)
        Log::Warning("[Snagwire.LocalIdeServer] GRAVELMAW_LOOK_IN is shorter than 16 letters: other machines stay out");
    return token && std::strlen(token) >= kShortest ? token : "";
}

Path KeyFile() { return Application::Info().persistent / "remote.curl"; }

// Writes the key in the form that curl reads: curl -K FILE ADDRESS. Its first line tells programs the address.
void WriteKeyFile(const std::string& token, int port) {
    std::error_code failure;
    std::filesystem::remove(KeyFile(), failure);
    const int file = open(KeyFile().c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file < 0) throw Error("The file for testers' tools cannot be written");
    const std::string text =
        "# http://127.0.0.1:" + std::to_string(port) + "\nheader = \"Authorization: Bearer " + token + "\"\nsilent\n";
    [[maybe_unused]] const ssize_t written = write(file, text.data(), text.size());
    close(file);
}

// Compares in constant time, so that the time tells nothing about how much of the text was right.
bool Same(std::string_view given, std::string_view right) {
    unsigned different = given.size() != right.size();
    for (std::size_t i = 0; i < given.size(); i++) different |= unsigned(given[i] ^ right[i % right.size()]);
    return different == 0;
}

Task<> Answer(std::shared_ptr<HttpCall> call) {
    std::optional<RemoteRequest> request;
    RemoteReply reply(Json::Map{{"ok", false}, {"error", "The body is no JSON"}}, 400);
    try {
        request.emplace(call->method, call->target, std::string(AsText(call->body)));
    } catch (const FormatError&) {
    }
    if (request) request->host = HeaderOf(call->headers, "Host");
    if (request) reply = co_await RemoteRoute::Ask(*std::move(request));
    call->Answer(reply.status, reply.type, AsBytes(reply.body));
}

std::unique_ptr<LocalIdeServer> server;

void StartForTesters() {
    if (!RoleState::IsInternal()) return;
    try {
        server = std::make_unique<LocalIdeServer>();
    } catch (const Error& failure) {
        return Log::Warning(std::string("[Snagwire.LocalIdeServer] ") + failure.what());
    }
    Log::Info("[Snagwire.LocalIdeServer] Look in: curl -K " + KeyFile().string() +
              " http://127.0.0.1:" + std::to_string(server->Port()));
    Lifecycle::Unloading.Add([] { server.reset(); }).Forget();
}
const StartupHook hook{Startup::AfterFirstScene, &StartForTesters};

// What the game tells about itself, also to the local network. It contains no id of this machine, since that would open the
// player's talks with support.
Json::Map Hello(int port) {
    const AppInfo& app = Application::Info();
    static const auto startedAt = int64_t(DateTime::Now().UnixSeconds() * 1000);
    return {{"snagwire", "local-ide"},         {"port", port},
            {"model", Machine::Facts().model}, {"name", SnagwireHttp::DeviceName()},
            {"app", app.identifier},           {"version", app.version},
            {"platform", app.platform},        {"pid", int(getpid())},
            {"startedAt", startedAt},          {"sdkVersion", SnagwireHttp::kVersion}};
}
Json SayHello(const RemoteRequest&) {
    const Json::Map seat = Snagwire::ControlledSession::StatusJson();
    return Hello(server ? server->Port() : 0)
        .Set("runnerSeat", seat.GetString("seat"))
        .Set("seatActive", Snagwire::ControlledSession::Active())
        .Set("paths", RemoteRoute::List());
}
const RemoteRoute hello{"GET /", &SayHello};

}  // namespace

LocalIdeServer::LocalIdeServer() : LocalIdeServer(NetworkToken()) {}

LocalIdeServer::LocalIdeServer(const std::string& network) : token_(network.empty() ? RandomId() : network) {
    ListenAt where{.port = kPort, .tries = kPorts};
    if (!network.empty()) where.address = "0.0.0.0", where.token = network, where.openPath = kPage;
    listener_ = std::make_unique<HttpListener>(where, [this](const std::shared_ptr<HttpCall>& call) { Take(call); });
    WriteKeyFile(token_, Port());
    if (!network.empty())
        beacon_ = std::make_unique<Beacon>(kBeaconPort, 2, [hello = Json(Hello(Port())).Serialize()] { return hello; });
}
LocalIdeServer::~LocalIdeServer() {
    std::error_code failure;
    std::filesystem::remove(KeyFile(), failure);
}

std::string LocalIdeServer::Invite(const std::string& host) {
    if (!server) throw InvalidOperation("The game listens to nobody");
    const std::lock_guard lock(server->mutex_);
    server->ticket_ = RandomId();
    const std::string here = host.empty() ? "127.0.0.1:" + std::to_string(server->Port()) : host;
    return "http://" + here + kPage + server->ticket_;
}

bool LocalIdeServer::Admit(std::string_view target) {
    const std::lock_guard lock(mutex_);
    if (ticket_.empty() || !target.starts_with(kPage) || !Same(target.substr(std::strlen(kPage)), ticket_)) return false;
    ticket_.clear();  // only after a right ticket, since any web page can try a wrong one
    return true;
}

void LocalIdeServer::Take(const std::shared_ptr<HttpCall>& call) {
    if (call->method == "GET" && Admit(call->target))
        return call->Answer(200, "text/html; charset=utf-8", AsBytes(LivePage("/", "Bearer " + token_)));
    if (!Same(HeaderOf(call->headers, "Authorization"), "Bearer " + token_))
        return call->Answer(401, "application/json", AsBytes(R"({"error":"The token is missing"})"));
    Main::Post([call] { Answer(call).Forget(); });
}

}  // namespace game
