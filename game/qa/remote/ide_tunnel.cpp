#include "game/qa/remote/ide_tunnel.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <random>

#include "engine/app/application.h"
#include "engine/core/date_time.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/net/base64.h"
#include "game/driving/hud/drive_controls.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/framework/qa/test_reset.h"
#include "game/framework/qa/tester_role.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/qa/board/debug_chip.h"
#include "game/qa/client/snagwire_config.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/remote/live_page.h"
#include "game/qa/remote/remote_input.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/reports/short_text.h"
#include "game/qa/runs/test_run.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kHeartbeat = 10s;
constexpr double kPongTimeout = 35;  // seconds without an answer after which the connection counts as lost
// the service ends the connection with these: something is missing; the key is wrong
constexpr int kRejections[] = {4000, 4001};

double Seconds() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

// The pause before the next try. It is longer after each failure, and random, so that not all games come back at the same
// moment.
std::chrono::milliseconds PauseAfter(int failures) {
    constexpr int kLongest = 30'000;
    static thread_local Random random(int(std::random_device{}()));
    const int usual = std::min(1000 << std::min(failures - 1, 5), kLongest);
    return std::chrono::milliseconds(std::max(int(float(usual) * random.Range(0.75f, 1.25f)), 1000));
}

// Packs a reply for the service: JSON as it is, pictures and archives as base64.
std::string Envelope(const std::string& requestId, const RemoteReply& reply) {
    const bool isText = reply.type.starts_with("application/json") || reply.type.starts_with("text/");
    const Json body = isText ? Json(reply.body) : Json(ToBase64(AsBytes(reply.body)));
    std::string text = Json(Json::Map{{"type", "response"},
                                      {"requestId", requestId},
                                      {"status", reply.status},
                                      {"contentType", reply.type},
                                      {"isBase64", !isText},
                                      {"body", body}})
                           .Serialize();
    return text;
}

// Makes a text fit for a question on the player's screen.
std::string Plain(std::string text) {
    constexpr std::size_t kLongest = 200;  // letters
    std::erase_if(text, [](char c) { return c == '<' || c == '>' || (uint8_t(c) < ' '); });
    return FirstLetters(text, kLongest);
}

std::unique_ptr<IdeTunnel> tunnel;
std::vector<Task<>> answers;  // replies that are still being worked on

// What visitors hold, hide or change in a player's game lasts as long as their visit: until the player ends it, the
// connection is lost, or nobody has asked for anything in a while. Testers' own games stay as they were set until somebody
// is sent away.
struct {
    bool goesOn = false;
    double heard = 0;  // when the visitor last asked for something
} visit;

void PutBack() {
    visit.goesOn = false;
    LetGoRemoteInput();
    SnagwireTestResetAttribute::InvokeAll();
}

void EndVisit() {
    if (visit.goesOn) PutBack();
}

Task<> EndVisitInSilence() {
    constexpr double kSilence = 120;
    while (visit.goesOn && Time::Real() < visit.heard + kSilence) co_await RealSeconds(1);
    EndVisit();
}

void NoteVisit() {
    visit.heard = Time::Real();
    if (!RoleState::IsInternal() && !std::exchange(visit.goesOn, true)) EndVisitInSilence().Forget();
}

}  // namespace

void IdeTunnel::Line::Send(const std::string& text) {
    const std::lock_guard lock(sending);
    socket.Send(text);
}

IdeTunnel::IdeTunnel(Config config) : config_(std::move(config)), thread_([this](std::stop_token stop) { Run(stop); }) {}

IdeTunnel::~IdeTunnel() {
    thread_.request_stop();
    const std::lock_guard lock(mutex_);
    if (const auto line = line_.lock()) line->socket.Abort();
}

void IdeTunnel::Run(std::stop_token stop) {
    while (!stop.stop_requested() && !rejected_) {
        const auto line = std::make_shared<Line>();
        std::unique_lock lock(mutex_);
        line_ = line;
        lock.unlock();
        if (!stop.stop_requested()) Live(line);
        if (registered_.exchange(false)) Main::Post(&EndVisit);
        if (failures_++ == 0) lostAt_ = Seconds();
        lastCode_ = line->socket.CloseCode(), lastError_ = line->socket.Why();
        if (failures_ <= 6) Log::Info("[Snagwire.IdeTunnel] The line is over: " + lastError_);
        lock.lock();
        woken_.wait_for(lock, stop, PauseAfter(failures_), [] { return false; });
    }
}

void IdeTunnel::Live(const std::shared_ptr<Line>& line) {
    if (!line->socket.Connect(config_.url)) return;
    line->heard = Seconds();
    line->Send(Json(Json::Map{{"type", "register"},
                              {"name", config_.deviceName},
                              {"token", config_.apiKey},
                              {"projectId", ""},
                              {"deviceId", config_.deviceId},
                              {"platform", Application::Info().platform},
                              {"appVersion", Application::Info().version}})
                   .Serialize());
    const std::jthread beating([&](std::stop_token stop) { KeepAlive(stop, line); });
    while (const std::optional<std::string> text = line->socket.Receive()) OnMessage(line, *text);
    if (std::ranges::find(kRejections, line->socket.CloseCode()) == std::end(kRejections)) return;
    Log::Warning(
        fmt::format("[Snagwire.IdeTunnel] permanent rejection (code={}) — not reconnecting.", line->socket.CloseCode()));
    rejected_ = true;
}

static int64_t UnixMs() { return int64_t(DateTime::Now().UnixSeconds() * 1000); }

// Says who plays and where, so that testers can tell games apart.
static std::string Heartbeat() {
    return Json(Json::Map{
                    {"type", "heartbeat"}, {"player", SnagwireRuntime::PlayerName()}, {"scene", SnagwireRuntime::Scene()}})
        .Serialize();
}

void IdeTunnel::KeepAlive(std::stop_token stop, const std::shared_ptr<Line>& line) {
    constexpr int kBeatsBetweenClocks = 3;
    int beats = 0;
    std::unique_lock lock(mutex_);
    while (!woken_.wait_for(lock, stop, kHeartbeat, [&] { return stop.stop_requested(); })) {
        lock.unlock();
        if (Seconds() - line->heard > kPongTimeout) return line->socket.Abort();
        line->Send(Heartbeat());
        if (beats++ % kBeatsBetweenClocks == 0) line->Send(fmt::format(R"({{"type":"clockSync","t0":{}}})", UnixMs()));
        lock.lock();
    }
}

void IdeTunnel::OnMessage(const std::shared_ptr<Line>& line, std::string_view text) {
    line->heard = Seconds();
    Json::Map message;
    try {
        message = Json::ParseObject(text);
    } catch (const FormatError& error) {
        return Log::Error(std::string("[Snagwire.IdeTunnel] Message parse error: ") + error.what());
    }
    const std::string type = message.GetString("type");
    if (type == "registered") {
        registered_ = true;
        line->Send(Heartbeat());
        if (const int failures = std::exchange(failures_, 0))
            line->Send(Json(Json::Map{{"type", "tunnelDiagnostics"},
                                      {"consecutiveFailures", failures},
                                      {"lastErrorCode", lastCode_},
                                      {"lastError", lastError_},
                                      {"outageMs", int64_t((Seconds() - lostAt_) * 1000)}})
                           .Serialize());
        Log::Info("[Snagwire.IdeTunnel] Testers can look into this game from afar");
    }
    if (type == "clockSync") {  // times: sent here, received there, sent there, received here
        const int64_t sent = message.GetLong("t0"), came = message.GetLong("t1"), left = message.GetLong("t2"),
                      now = UnixMs();
        if (sent > 0 && came > 0 && left > 0)
            SnagwireRuntime::RecordClockSync((came - sent + left - now) / 2, now - sent - (left - came));
    }
    if (type != "request") return;

    Main::Post([line, id = message.GetString("requestId"), method = message.GetString("method"),
                path = message.GetString("path"), body = message.GetString("body"),
                visitor = Visitor{Plain(message.GetString("who")), Plain(message.GetString("why")),
                                  Plain(message.GetString("urgency"))}] {
        if (!tunnel) return;  // the player has ended the visit meanwhile
        std::erase_if(answers, &Task<>::Done);
        answers.push_back(Answer(line, id, method, path, body, visitor));
    });
}

// The player is always asked before a visitor gets in, whatever the request says. The answer holds until the player ends the
// visit, or the game ends.
static struct {
    bool given = false;
    double askAgain = 0;  // the earliest time to ask again, after the player has declined
    std::optional<Promise<ConfirmDialogResult>> question = {};
} consent;

static Task<> AskPlayer(IdeTunnel::Visitor visitor) {
    constexpr double kPeace = 60;
    const std::string who = visitor.name.empty() ? "Testers far away want" : visitor.name + " from the team wants";
    const std::string why = visitor.reason.empty() ? "" : " They say: “" + visitor.reason + "”";
    const std::string urgency = visitor.urgency.empty() ? "" : " Urgency: " + visitor.urgency + ".";
    consent.question = ConfirmDialogBuilder::Create(LanguageKey::Raw(who + " to look into this game, and may change it." +
                                                                     why + urgency + " Do you let them?"))
                           .WithKeepAcrossSceneLoads()
                           .BuildAwaitResult();
    const Promise<ConfirmDialogResult> question = *consent.question;
    consent.given = co_await question == ConfirmDialogResult::Confirmed;
    if (!consent.given) consent.askAgain = Time::Real() + kPeace;
    consent.question.reset();
    Log::Info(consent.given ? "[Snagwire.IdeTunnel] Debug consent result: accept"
                            : "[Snagwire.IdeTunnel] Debug consent result: decline");
}

// What the visitor is told instead of an answer; nothing if they may look in. While the player is deciding, the visitor gets
// a reply at once, and asks again. A player who is driving is asked later, since the question would take the controls from
// them.
static std::optional<RemoteReply> Refusal(const IdeTunnel::Visitor& visitor) {
    if (consent.given) return {};
    // the drive buttons are visible in matches with other players, too
    const bool inRun = UIPause::IsPausable() || UIButtonDrive::Visible();
    if (inRun && !GameModeMachine::IsPaused() && !consent.question)
        return RemoteReply(Json::Map{{"ok", false}, {"error", "The player is driving, and is asked at the next pause"}},
                           202);
    const bool mayAsk = Time::Real() >= consent.askAgain;
    if (mayAsk && !consent.question) AskPlayer(visitor).Forget();
    if (mayAsk) return RemoteReply(Json::Map{{"ok", false}, {"error", "The player is being asked"}}, 202);
    return RemoteReply(Json::Map{{"ok", false}, {"error", "The player does not let you in"}}, 403);
}

// Also ends what has a connection or a time limit of its own.
void IdeTunnel::Close() {
    SnagwireDebugChip::Hide();
    tunnel.reset();
    consent.given = false;
    EndLivePictures();
    CancelRunFromAfar();
    PutBack();
    if (std::ranges::all_of(answers, &Task<>::Done)) return;
    answers.clear();
    // lets go of all keys and buttons, since an action may have stopped in the middle
    TourStep::Find("hands off")->run({}).Forget();
}

// Players who let a visitor in show their game and let the visitor play, and no more. Files and settings must be asked for
// by name: see data_requests.h. Only the paths in this list are open, since those below them may change or delete things.
bool IdeTunnel::IsOpenToVisitors(std::string_view path) {
    constexpr std::string_view kOfPlayers[] = {
        "/scenes", "/hierarchy", "/fields", "/capture", "/device-info", "/memory/stats", "/perf", "/perf/history",
        // Values that are followed
        "/watch/search", "/watch/add", "/watch/remove", "/watch/clear", "/watch/list", "/watch/poll",
        // The live page
        "/live-page", "/webrtc-offer", "/webrtc-ice", "/webrtc-quality", "/webrtc-stop",
        // Inputs like a player's
        "/input/key", "/input/pointer", "/input/swipe", "/input/tap", "/input/touches",
        // A camera of the visitor's own
        "/scene-camera/start", "/scene-camera/stop", "/scene-camera/state", "/scene-camera/transform", "/scene-camera/look",
        "/scene-camera/fly", "/scene-camera/orbit", "/scene-camera/zoom", "/scene-camera/zoom-drag", "/scene-camera/pan",
        "/scene-camera/focus", "/scene-camera/snap", "/scene-camera/grid", "/scene-camera/draw-distance",
        "/scene-camera/projection", "/scene-camera/aspect", "/scene-camera/ui", "/scene-camera/render-mode",
        "/scene-camera/raycast", "/scene-camera/bounds", "/scene-camera/colliders", "/scene-camera/collider-transforms"};
    return std::ranges::count(kOfPlayers, path) > 0;
}

Task<> IdeTunnel::Answer(std::shared_ptr<Line> line, std::string id, std::string method, std::string path, std::string body,
                         Visitor visitor) {
    if (const std::optional<RemoteReply> no = Refusal(visitor))
        co_return co_await Workers::Run([line, text = Envelope(id, *no)] { line->Send(text); });
    if (tunnel) SnagwireDebugChip::Show(&IdeTunnel::Close), NoteVisit();
    RemoteReply reply(Json::Map{{"ok", false}, {"error", "The body is no JSON"}}, 400);
    std::optional<RemoteRequest> request;
    try {
        request.emplace(method, path, body);
    } catch (const FormatError&) {
    }
    if (request && !RoleState::IsInternal() && !IsOpenToVisitors(request->path)) {
        reply = RemoteReply(Json::Map{{"ok", false}, {"error", "This is a player's game: ask the player for this"}}, 403);
    } else if (request) {
        request->fromAfar = true;
        reply = co_await RemoteRoute::Ask(*std::move(request));
    }
    co_await Workers::Run([line, text = Envelope(id, reply)] { line->Send(text); });
}

void IdeTunnel::Open() {
    const SnagwireConfig* const config = SnagwireConfig::Load();
    if (tunnel || !config || !config->Works()) return;
    tunnel =
        std::make_unique<IdeTunnel>(IdeTunnel::Config{"ws" + config->HttpBaseUrl().substr(4) + "/api/devices/report-tunnel",
                                                      config->apiKey, SnagwireHttp::DeviceName(), SnagwireHttp::DeviceId()});
    static Subscription& ending = *new Subscription;
    ending = Lifecycle::Unloading.Add([] {
        tunnel.reset();
        answers.clear();
        consent.given = visit.goesOn = false;
    });
}

void IdeTunnel::LetIn() {
    consent.given = true;
    Open();
    SnagwireDebugChip::Show(&IdeTunnel::Close);
}

bool IdeTunnel::IsConnected() { return tunnel && tunnel->registered_; }
bool IdeTunnel::GrantConsent(bool given) { return std::exchange(consent.given, given); }

static const StartupHook hook{Startup::AfterFirstScene, [] {
                                  if (RoleState::IsInternal()) IdeTunnel::Open();
                              }};

}  // namespace game
