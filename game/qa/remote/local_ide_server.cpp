#include "game/qa/remote/local_ide_server.h"

#include <fcntl.h>
#include <unistd.h>

#include "engine/app/application.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/framework/qa/tester_role.h"
#include "game/framework/util/random_id.h"
#include "game/qa/remote/remote_route.h"

using namespace engine;

namespace game {
namespace {

constexpr int kPort = 47701, kPorts = 10;

Path KeyFile() { return Application::Info().persistent / "remote.curl"; }

// As curl reads it: curl -K FILE ADDRESS.
void WriteKeyFile(const std::string& token) {
    std::error_code failure;
    std::filesystem::remove(KeyFile(), failure);
    const int file = open(KeyFile().c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file < 0) throw Error("The file for testers' tools cannot be written");
    const std::string text = "header = \"Authorization: Bearer " + token + "\"\nsilent\n";
    [[maybe_unused]] const ssize_t written = write(file, text.data(), text.size());
    close(file);
}

// In a time that says nothing about how much was right.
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

Json SayHello(const RemoteRequest&) {
    const AppInfo& app = Application::Info();
    return Json::Map{{"snagwire", "local-ide"},     {"port", server ? server->Port() : 0},
                     {"app", app.identifier},       {"version", app.version},
                     {"platform", app.platform},    {"pid", int(getpid())},
                     {"paths", RemoteRoute::List()}};
}
const RemoteRoute hello{"GET /", &SayHello};

}  // namespace

LocalIdeServer::LocalIdeServer() : token_(RandomId()) {
    WriteKeyFile(token_);
    listener_ = std::make_unique<HttpListener>(ListenAt{.port = kPort, .tries = kPorts},
                                               [this](const std::shared_ptr<HttpCall>& call) { Take(call); });
}
LocalIdeServer::~LocalIdeServer() {
    std::error_code failure;
    std::filesystem::remove(KeyFile(), failure);
}

void LocalIdeServer::Take(const std::shared_ptr<HttpCall>& call) {
    if (!Same(HeaderOf(call->headers, "Authorization"), "Bearer " + token_))
        return call->Answer(401, "application/json", AsBytes(R"({"error":"The token is missing"})"));
    Main::Post([call] { Answer(call).Forget(); });
}

}  // namespace game
