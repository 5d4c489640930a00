// What the player sees, as a film in a browser; while the scene camera runs, what that one sees:
//     GET  /live-page                     the page itself, for a program that passes it on: see server/qa/watch
//     POST /live                          gives the address of a page to watch at, which opens once
//     POST /webrtc-offer {"sessionId":"a","sdp":"v=0..."}         the reply holds the whole answer
//     POST /webrtc-ice {"sessionId":"a","candidate":"candidate:...","sdpMLineIndex":0}        /webrtc-stop {"sessionId":"a"}
//     GET  /webrtc-quality                POST /webrtc-quality {"width":960,"height":540,"fps":30}
// 501: this machine lacks the library, see engine/live. GET /capture gives single pictures then.
#include <dlfcn.h>
#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <map>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/path.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/live/live.h"
#include "engine/net/web.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/scene/transform.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/profiler/memory_governor.h"
#include "game/qa/profiler/memory_map.h"
#include "game/qa/remote/live_page.h"
#include "game/qa/remote/local_ide_server.h"
#include "game/qa/remote/pictures.h"
#include "game/qa/remote/remote_input.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/scene_camera.h"

using namespace engine;

namespace game {
namespace {

using Clock = std::chrono::steady_clock;  // runs at the viewer's pace, even if the game's time is faster

constexpr int kLeastEdge = 160, kMostEdge = 720;

const LiveLibrary* Library() {
    static const LiveLibrary* const library = []() -> const LiveLibrary* {
        std::error_code failure;
        const Path file = std::filesystem::read_symlink("/proc/self/exe", failure).parent_path() / "libgravelmaw_live.so";
        void* const opened = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
        void* const found = opened ? dlsym(opened, "OpenLiveLibrary") : nullptr;
        if (!found) Log::Info(std::string("[WebRTCStreamer] No live pictures: ") + dlerror());
        return found ? reinterpret_cast<decltype(&OpenLiveLibrary)>(found)() : nullptr;
    }();
    return library;
}

// Closes the viewer when nothing uses it any more, and on a worker, since closing takes a moment.
std::shared_ptr<LiveViewer> Keep(LiveViewer* viewer) {
    return {viewer, [](LiveViewer* gone) { Workers::Run([gone] { Library()->close(gone); }).Forget(); }};
}

struct Session {
    int number = 0;                      // the number of its newest offer
    std::shared_ptr<LiveViewer> viewer;  // none while the offer is being answered
    // Addresses of the viewer that came meanwhile: the line of the offer that each belongs to, and its text
    std::vector<std::pair<int, std::string>> early = {};
};

struct {
    std::map<std::string, Session> sessions = {};
    int offers = 0;
    int edge = kMostEdge, rate = 30;
    Json iceServers = {};  // in the form in which browsers take them
    Task<> showing = {};
} live;

std::vector<std::shared_ptr<LiveViewer>> Viewers() {
    std::vector<std::shared_ptr<LiveViewer>> all;
    for (const auto& [id, session] : live.sessions)
        if (session.viewer) all.push_back(session.viewer);
    return all;
}

// The most frames a second. Like the size, it is lower while the machine is short of memory.
int Rate() {
    constexpr int kMost[] = {60, 24, 10};
    return std::min(live.rate, kMost[SnagwireMemoryGovernor::Level()]);
}
int Edge() {
    constexpr int kPercent[] = {100, 75, 50};
    return std::max(live.edge * kPercent[SnagwireMemoryGovernor::Level()] / 100, kLeastEdge);
}

int Height() {
    const int width = std::max(Graphics::Picture().Width(), 1), height = std::max(Graphics::Picture().Height(), 1);
    return std::max(width >= height ? Edge() * height / width : Edge(), 16) & ~1;
}

std::string AboutTheCamera() {
    const Camera* const camera = SceneCamera::Active() ? SceneCamera::Active() : Camera::Main();
    const Counters& drawn = Graphics::LastFrame();
    std::string text = fmt::format(R"({{"fps":{:.2f},"dc":{},"sp":{},"tri":{},"vrt":{},"mem":{},"tfps":{})",
                                   1 / std::max(Time::UnscaledDelta(), 1e-3f), drawn.draws, drawn.materialChanges,
                                   drawn.triangles, drawn.corners, int64_t(ResidentMegabytes()) << 20, Rate());
    constexpr double kTrail = 500;  // ms
    const Json::Map touches = RecentTouches(kTrail);
    text += fmt::format(R"(,"touches":{},"tw":{},"th":{})", touches["events"].Serialize(), touches.GetInt("w"),
                        touches.GetInt("h"));
    if (SceneCamera::Active()) text += R"(,"flown":1)";  // viewers can't press anything in the scene camera's picture
    if (camera) {
        const Vec3 at = camera->GetTransform().Position(), turned = camera->GetTransform().EulerAngles();
        text += fmt::format(R"(,"px":{:.2f},"py":{:.2f},"pz":{:.2f},"rx":{:.2f},"ry":{:.2f},"rz":{:.2f})", at.x, at.y, at.z,
                            turned.x, turned.y, turned.z);
    }
    return text + "}";
}

// Draws one picture for all viewers, and removes those who have gone.
Task<> Show() {
    while (!live.sessions.empty()) {
        const auto next = Clock::now() + std::chrono::microseconds(1'000'000 / Rate());
        const auto viewers = Viewers();
        Image image;
        try {
            if (Camera* const own = SceneCamera::Active()) image = co_await PictureOf(*own, Height());
            else if (!viewers.empty()) image = co_await Graphics::Capture(Height());
        } catch (const Error& failure) {
            Log::Warning(std::string("[WebRTCStreamer] ") + failure.what());
        }
        std::vector<std::shared_ptr<LiveViewer>> gone;
        if (!viewers.empty() && !image.bytes.empty())
            gone = co_await Workers::Run([viewers, image = std::move(image), about = AboutTheCamera()] {
                auto left = viewers;
                std::erase_if(left, [&](const auto& viewer) {
                    Library()->tell(viewer.get(), about.c_str());
                    return Library()->show(viewer.get(), image.bytes.data(), image.width, image.height);
                });
                return left;
            });
        std::erase_if(live.sessions, [&](const auto& session) {
            const bool isGone = session.second.viewer && std::ranges::find(gone, session.second.viewer) != gone.end();
            if (isGone) LetGoRemoteInput(session.first);
            return isGone;
        });
        do co_await NextFrame();
        while (Clock::now() < next);
    }
}

// ---- Connections across networks

std::string Escaped(std::string_view text) { return Web::Escape(std::string(text)); }

// Turns "turn:relay.org:3478?transport=udp" into the form of the library:
// "turn://name:password@relay.org:3478?transport=udp"
std::vector<std::string> IceServers() {
    std::vector<std::string> all;
    const auto add = [&](const Json& url, const Json::Map& server) {
        const std::string* const text = url.AsText();
        const std::size_t colon = text ? text->find(':') : std::string::npos;
        if (colon == std::string::npos) return;
        const std::string kind = text->substr(0, colon), place = text->substr(colon + 1);
        const std::string who = kind.starts_with("turn") ? Escaped(server.GetString("username")) + ":" +
                                                               Escaped(server.GetString("credential")) + "@"
                                                         : "";
        all.push_back(kind + "://" + who + place);
    };
    for (const Json& each : live.iceServers.AsList() ? *live.iceServers.AsList() : Json::List()) {
        if (!each.AsMap()) continue;
        const Json& urls = (*each.AsMap())["urls"];
        if (!urls.AsList()) add(urls, *each.AsMap());
        else
            for (const Json& url : *urls.AsList()) add(url, *each.AsMap());
    }
    return all;
}

// Asked for by each page, since the passwords may be valid for a few hours only.
Task<> FetchIceServers() {
    constexpr double kLimit = 10;
    const SnagwireHttp::Result answer = co_await SnagwireHttp::Get("/api/devices/ice-servers", kLimit);
    if (!answer.ok) co_return Log::Warning("[WebRTCStreamer] There are no servers between networks: " + answer.body);
    live.iceServers = Json::ParseObject(answer.body)["iceServers"];
}

// ---- By HTTP

RemoteReply Refuse(const std::string& why, int status) { return {Json::Map{{"ok", false}, {"error", why}}, status}; }
RemoteReply Missing() { return {Json::Map{{"error", "Streaming unavailable — WebRTC not initialized"}}, 501}; }

Task<RemoteReply> TakeOffer(RemoteRequest request) {
    if (!Library()) co_return Missing();
    const std::string id = request.Text("sessionId");
    if (id.empty()) co_return Refuse("missing sessionId", 400);
    if (request.Text("sdp").empty()) co_return Refuse("Empty SDP in offer", 400);

    const int number = ++live.offers;
    live.sessions[id] = {number, nullptr};  // this closes an earlier viewer of the session
    struct Opened {
        LiveViewer* viewer;
        std::string why;
    };
    const Opened opened = co_await Workers::Run([sdp = request.Text("sdp"), servers = IceServers()] {
        char why[256] = "";
        std::vector<const char*> texts;
        for (const std::string& server : servers) texts.push_back(server.c_str());
        const LiveOffer offer{sdp.c_str(), texts.data(), int(texts.size())};
        LiveViewer* const viewer = Library()->open(&offer, why, sizeof why);
        return Opened{viewer, why};
    });
    const std::shared_ptr<LiveViewer> viewer = opened.viewer ? Keep(opened.viewer) : nullptr;

    // The session may have ended meanwhile, or another offer may have come.
    const auto session = live.sessions.find(id);
    if (session == live.sessions.end() || session->second.number != number)
        co_return Refuse("Peer closed during negotiation", 409);
    if (!viewer) {
        live.sessions.erase(session);
        co_return Refuse(opened.why, 400);
    }
    session->second.viewer = viewer;
    for (const auto& [line, candidate] : std::exchange(session->second.early, {}))
        Library()->addCandidate(viewer.get(), line, candidate.c_str());
    if (live.showing.Done()) live.showing = Show();
    co_return Json::Map{{"type", "answer"}, {"sdp", std::string(Library()->answer(viewer.get()))}};
}

Json TakeCandidate(const RemoteRequest& request) {
    const auto session = live.sessions.find(request.Text("sessionId"));
    if (session == live.sessions.end()) throw ArgumentError("no such peer");
    constexpr std::size_t kMostEarly = 100;
    auto& [number, viewer, early] = session->second;
    const int line = request.Int("sdpMLineIndex");
    if (viewer) Library()->addCandidate(viewer.get(), line, request.Text("candidate").c_str());
    else if (early.size() < kMostEarly) early.emplace_back(line, request.Text("candidate"));
    return Json::Map{{"ok", true}};
}

Json Stop(const RemoteRequest& request) {
    live.sessions.erase(request.Text("sessionId"));
    LetGoRemoteInput(request.Text("sessionId"));
    return Json::Map{{"ok", true}};
}

Task<RemoteReply> Quality(RemoteRequest) {
    if (!Library()) co_return Missing();
    co_return Json::Map{{"edge", Edge()},
                        {"height", Height()},
                        {"fps", Rate()},
                        {"streaming", !Viewers().empty()},
                        {"peers", int(Viewers().size())}};
}

Task<RemoteReply> SetQuality(RemoteRequest request) {
    live.edge = std::clamp(std::max(request.Int("width", 960), request.Int("height", 540)), kLeastEdge, kMostEdge);
    live.rate = std::clamp(request.Int("fps", 30), 1, 60);
    return Quality(std::move(request));
}

Json Invite(const RemoteRequest& request) {
    if (!Library()) throw Error("Streaming unavailable — WebRTC not initialized");
    return Json::Map{{"url", LocalIdeServer::Invite(request.host)}};
}

Task<RemoteReply> GetPage(RemoteRequest) {
    if (!Library()) co_return Missing();
    co_await FetchIceServers();
    co_return RemoteReply("text/html", LivePage("./", "", live.iceServers));
}

const RemoteRoute page{"GET /live-page", &GetPage}, invite{"POST /live", &Invite}, offer{"POST /webrtc-offer", &TakeOffer},
    candidate{"POST /webrtc-ice", &TakeCandidate}, stop{"POST /webrtc-stop", &Stop},
    quality{"GET /webrtc-quality", &Quality}, setQuality{"POST /webrtc-quality", &SetQuality};

const StartupHook hook{Startup::Earliest, [] {
                           Lifecycle::Unloading
                               .Add([] {
                                   live.showing.Stop();
                                   live.sessions.clear();
                               })
                               .Forget();
                       }};

}  // namespace

// Tells viewers that the film ends, since it would otherwise look as if it had stopped.
static Task<> SayGoodbye(std::vector<std::shared_ptr<LiveViewer>> viewers) {
    constexpr double kOnItsWay = 0.5;  // seconds
    for (const auto& viewer : viewers) Library()->tell(viewer.get(), R"({"ended":true})");
    co_await RealSeconds(kOnItsWay);
}

void EndLivePictures() {
    SayGoodbye(Viewers()).Forget();
    live.sessions.clear();
}

}  // namespace game
