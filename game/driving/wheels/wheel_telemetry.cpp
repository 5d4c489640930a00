#include "game/driving/wheels/wheel_telemetry.h"

#include <fmt/format.h>
#include <cmath>
#include <fstream>
#include <vector>

#include "engine/app/application.h"
#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/ground_rays.h"
#include "game/driving/wheels/wheel.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game::WheelTelemetry {
namespace {

// Wheels measure none of these; the columns are there for those who read the files.
constexpr std::string_view kDiagnostics[] = {"travel",  "overrun", "closing", "strokePeak", "spring", "damper",
                                             "preload", "bounce",  "rim",     "hysteresis", "slapMul"};

struct Header {
    std::string_view suffix, line;
};
constexpr Header kHeaders[] = {
    {".csv",
     "t,wheel,event,hits,rayLayers,rayColliders,contact,axleGap,axleOverlap,travel,overrun,closing,strokePeak,spring,"
     "damper,preload,bounce,rim,hysteresis,slapMul,force,loadFactor,pos"},
    {"-collisions.csv", "t,phase,mine,other,impulse,relSpeed,point"},
    {"-trace.csv",
     "t,chassisX,chassisY,chassisZ,frontX,frontY,frontZ,backX,backY,backZ,"
     "FLhubX,FLhubY,FLhubZ,FLringX,FLringY,FLringZ,FLspeed,FLload,FLdefl,"
     "FRhubX,FRhubY,FRhubZ,FRringX,FRringY,FRringZ,FRspeed,FRload,FRdefl,"
     "RLhubX,RLhubY,RLhubZ,RLringX,RLringY,RLringZ,RLspeed,RLload,RLdefl,"
     "RRhubX,RRhubY,RRhubZ,RRringX,RRringY,RRringZ,RRspeed,RRload,RRdefl"},
    {"-forces.csv",
     "t,speed,throttle,steer,FLdown,FLfz,FLfx,FLfy,FLslipRatio,FLslipAngle,FLomega,FLdefl,"
     "FRdown,FRfz,FRfx,FRfy,FRslipRatio,FRslipAngle,FRomega,FRdefl,"
     "RLdown,RLfz,RLfx,RLfy,RLslipRatio,RLslipAngle,RLomega,RLdefl,"
     "RRdown,RRfz,RRfx,RRfy,RRslipRatio,RRslipAngle,RRomega,RRdefl,totalFz,totalFx,totalFy"},
    {"-details.csv",
     "session,t,wheel,grounded,rayHits,rayLayers,rayColliders,contact,hitDistance,contactX,contactY,contactZ,"
     "normalX,normalY,normalZ,centerX,centerY,centerZ,wheelVx,wheelVy,wheelVz,normalVelocity,normalForce,"
     "roadFx,roadFy,roadFz,deflection,travel,overrun,strokePeak,spring,damper,preload,bounce,rim,hysteresis,slap,"
     "axleGap,axleOverlap,slipRatio,slipAngle,omega,throttle,reverse,brake,steer,"
     "chassisVx,chassisVy,chassisVz,chassisWx,chassisWy,chassisWz"},
};

struct Session {
    bool active = false;
    std::string label = "manual";
    int number = 0, events = 0, shotCount = 0;
    double t0 = 0, lastShot = -100;
    std::vector<Ref<TruckCollisionProbe>> probes = {};
} session;

// ---- Files

Path FileOf(std::string_view suffix) { return Folder() / fmt::format("session-{}{}", session.number, suffix); }

void Append(std::string_view suffix, std::string_view line) { std::ofstream(FileOf(suffix), std::ios::app) << line << '\n'; }

bool NumberIsTaken() {
    std::error_code ignored;
    return exists(FileOf(".jsonl"), ignored) ||
           std::ranges::any_of(kHeaders, [&](const Header& file) { return exists(FileOf(file.suffix), ignored); });
}

// At most three decimals.
std::string F(float number) {
    if (!std::isfinite(number)) return std::isnan(number) ? "NaN" : number > 0 ? "Infinity" : "-Infinity";
    std::string text = fmt::format("{:.3f}", number);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text == "-0" ? "0" : text;
}

std::string Quoted(std::string_view text) {
    std::string quoted = "\"";
    for (const char letter : text) quoted.append(letter == '"' ? 2 : 1, letter);
    return quoted + '"';
}
std::string Quoted(Vec3 point) { return Quoted(F(point.x) + ' ' + F(point.y) + ' ' + F(point.z)); }
std::string Quoted(const Collider* collider) {
    return Quoted(collider ? fmt::format("{}#{}", collider->Name(), collider->GetObject().Layer()) : "-");
}

// ---- What is recorded

void AttachProbes(const TruckRoot* truck) {
    if (!truck) return Log::Warning("[WheelTelemetry] no player truck — collision probes not attached.");
    for (const Body* body : truck->GetTransform().Root().GetAll<Body>(Where::Below, Inactive::Include))
        if (!body->Get<TruckCollisionProbe>()) session.probes.push_back(&body->GetObject().Add<TruckCollisionProbe>());
    Log::Info(fmt::format("[WheelTelemetry] collision probes on {} rigidbodies.", session.probes.size()));
}

void Emit(const Wheel& wheel, std::string_view kind, float force, float loadFactor, int hits) {
    const std::string now = F(Now()), layers = Quoted(wheel.ground->RayLayerSummary());
    const std::string_view name = NameOf(wheel.wheelPos);
    std::string json =
        fmt::format(R"({{"t":{},"wheel":"{}","event":"{}","hits":{},"rayLayers":{})", now, name, kind, hits, layers);
    std::string row =
        fmt::format("{},{},{},{},{},{},{},{},{}", now, name, kind, hits, layers, Quoted(wheel.ground->RayColliderSummary()),
                    Quoted(wheel.ContactDescription()), F(wheel.AxleGap()), wheel.AxleGroundOverlap());
    for (const std::string_view column : kDiagnostics) json += fmt::format(R"(,"{}":0)", column), row += ",0";
    Append(".jsonl", fmt::format(R"({},"force":{},"loadFactor":{}}})", json, F(force), F(loadFactor)));
    Append(".csv", fmt::format("{},{},{},{}", row, F(force), F(loadFactor), Quoted(wheel.GetTransform().Position())));
    session.events++;
}

Task<> Shoot(Path file) {
    const Bytes png = WritePng(co_await Graphics::Capture());
    std::ofstream(file, std::ios::binary) << AsText(png);
}

}  // namespace

bool Active() { return session.active; }
float Now() { return float(Time::Now() - session.t0); }
Path Folder() { return Application::Info().persistent / "WheelTelemetry"; }
Path DetailReportPath() { return session.number ? FileOf("-details.csv") : Path(); }

void Begin(TruckRoot* truck, std::string_view label) {
    End();
    const bool blank = label.find_first_not_of(" \t\r\n") == label.npos;
    session = {.active = true, .label = std::string(blank ? "unnamed" : label), .number = 1, .t0 = Time::Now()};
    std::error_code ignored;
    create_directories(Folder(), ignored);
    while (NumberIsTaken()) session.number++;
    for (const auto& [suffix, line] : kHeaders) Append(suffix, line);
    AttachProbes(truck ? truck : Generator::Trucks::playerTruck.Get());
    Log::Info("[WheelTelemetry] recording -> " + FileOf(".csv").string());
}

void End() {
    if (!std::exchange(session.active, false)) return;
    for (const auto& probe : std::exchange(session.probes, {})) Destroy(probe.Get());
    Log::Info(fmt::format("[WheelTelemetry] {} events, {} shots -> {}", session.events, session.shotCount,
                          FileOf(".csv").string()));
}

void Sample(Wheel& wheel, Vec3 force, float restingLoad, float hits) {
    const float loadFactor = restingLoad > 1 ? Length(force) / restingLoad : 0;
    if (!session.active || loadFactor < SpikeLoadFactor) return;
    Emit(wheel, "spike", Length(force), loadFactor, int(hits));
    if (!CaptureScreenshots || session.shotCount >= MaxScreenshots || !Time::Reached(session.lastShot + ScreenshotInterval))
        return;
    session.lastShot = Time::Now();
    Shoot(Folder() / fmt::format("shot-{:03}-{}s-spike-{}-x{:.1f}.png", ++session.shotCount, F(Now()),
                                 NameOf(wheel.wheelPos), loadFactor))
        .Forget();
}

void LogCollision(bool entered, const Collider* own, const Collider* other, float impulse, float relativeSpeed, Vec3 point) {
    if (!session.active) return;
    Append("-collisions.csv", fmt::format("{},{},{},{},{},{},{}", F(Now()), entered ? "enter" : "stay", Quoted(own),
                                          Quoted(other), F(impulse), F(relativeSpeed), Quoted(point)));
}

}  // namespace game::WheelTelemetry

namespace game {

void TruckCollisionProbe::Report(const Collision& collision, bool entered) {
    if (collision.points.empty()) return;
    WheelTelemetry::LogCollision(entered, &collision.own, &collision.other, Length(collision.impulse),
                                 Length(collision.relativeVelocity), collision.points[0].point);
}

void TruckCollisionProbe::Describe(Type<TruckCollisionProbe>& t) { t.Name("TruckCollisionProbe").Base<Behaviour>(); }

}  // namespace game
