#include "game/driving/wheels/wheel_telemetry.h"

#include <fmt/format.h>
#include <cmath>
#include <fstream>
#include <vector>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/core/turns.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/ground_rays.h"
#include "game/driving/wheels/telemetry_rows.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheel_spring.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game::WheelTelemetry {
namespace {

struct Header {
    std::string_view suffix, line;
};
constexpr Header kHeaders[] = {
    {".csv",
     "t,wheel,event,hits,rayLayers,rayColliders,contact,axleGap,axleOverlap,travel,overrun,closing,strokePeak,spring,"
     "damper,preload,bounce,rim,hysteresis,slapMul,force,loadFactor,pos"},
    {"-collisions.csv", "t,phase,mine,other,impulse,relSpeed,point"},
    {"-trace.csv", TelemetryRows::kTraceHeader},
    {"-forces.csv", TelemetryRows::kForcesHeader},
    {"-details.csv", TelemetryRows::kDetailsHeader},
};

constexpr float kBottom = 0.0001f;  // metres of overrun from which the hard core of the tyre carries the truck

struct Session {
    bool active = false;
    std::string label = "manual";
    int number = 0, events = 0, shotCount = 0;
    double t0 = 0, lastShot = -100;
    std::vector<Ref<TruckCollisionProbe>> probes = {};
    Ref<TruckRoot> truck = {};
    TelemetryRows rows = {};  // written to files at the end
    Subscription sampling = {};
} session;

// ---- Files

Path FileOf(std::string_view suffix) { return Files::In(Folder(), fmt::format("session-{}{}", session.number, suffix)); }

void Append(std::string_view suffix, std::string_view line) { std::ofstream(FileOf(suffix), std::ios::app) << line << '\n'; }

bool NumberIsTaken() {
    std::error_code ignored;
    return exists(FileOf(".jsonl"), ignored) ||
           std::ranges::any_of(kHeaders, [&](const Header& file) { return exists(FileOf(file.suffix), ignored); });
}

using game::Quoted;
std::string Quoted(Vec3 point) { return Quoted(Figure(point.x) + ' ' + Figure(point.y) + ' ' + Figure(point.z)); }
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
    const std::string now = Figure(Now()), layers = Quoted(wheel.ground->RayLayerSummary());
    const std::string_view name = NameOf(wheel.wheelPos);
    std::string json =
        fmt::format(R"({{"t":{},"wheel":"{}","event":"{}","hits":{},"rayLayers":{})", now, name, kind, hits, layers);
    std::string row =
        fmt::format("{},{},{},{},{},{},{},{},{}", now, name, kind, hits, layers, Quoted(wheel.ground->RayColliderSummary()),
                    Quoted(wheel.ContactDescription()), Figure(wheel.AxleGap()), wheel.AxleGroundOverlap());
    const SpringReadout& felt = wheel.spring->Readout();
    for (const auto& [column, value] : SpringReadout::kColumns) {
        const std::string figure = Figure(felt.*value);
        json += fmt::format(R"(,"{}":{})", column, figure), row += ',' + figure;
    }
    Append(".jsonl", fmt::format(R"({},"force":{},"loadFactor":{}}})", json, Figure(force), Figure(loadFactor)));
    Append(".csv",
           fmt::format("{},{},{},{}", row, Figure(force), Figure(loadFactor), Quoted(wheel.GetTransform().Position())));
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
    session.truck = truck ? truck : Generator::Trucks::playerTruck.Get();
    AttachProbes(session.truck.Get());
    session.sampling = Loop::Add(Turns::kSamples, [] {
        if (session.truck) session.rows.Add(*session.truck, session.label, Now());
    });
    Log::Info("[WheelTelemetry] recording -> " + FileOf(".csv").string());
}

void End() {
    if (!std::exchange(session.active, false)) return;
    session.sampling.End();
    for (const auto& probe : std::exchange(session.probes, {})) Destroy(probe.Get());
    const TelemetryRows rows = std::exchange(session.rows, {});
    for (const auto& [suffix, text] :
         {std::pair{"-trace.csv", &rows.trace}, {"-forces.csv", &rows.forces}, {"-details.csv", &rows.details}})
        std::ofstream(FileOf(suffix), std::ios::app) << *text;
    Log::Info(fmt::format("[WheelTelemetry] {} events, {} shots -> {}", session.events, session.shotCount,
                          FileOf(".csv").string()));
}

void Sample(Wheel& wheel, Vec3 force, float restingLoad, float hits) {
    if (!session.active) return;
    wheel.spring->RecordCore(std::fmax(-wheel.AxleGap(), 0.f));
    const float loadFactor = restingLoad > 1 ? Length(force) / restingLoad : 0;
    const bool isSpike = loadFactor >= SpikeLoadFactor, isBottom = wheel.spring->Readout().overrun > kBottom;
    if (!isSpike && !isBottom) return;
    const std::string_view kind = !isSpike ? "bottom" : isBottom ? "bottom+spike" : "spike";
    Emit(wheel, kind, Length(force), loadFactor, int(hits));
    if (!CaptureScreenshots || session.shotCount >= MaxScreenshots || !Time::Reached(session.lastShot + ScreenshotInterval))
        return;
    session.lastShot = Time::Now();
    Shoot(Files::In(Folder(), fmt::format("shot-{:03}-{}s-{}-{}-x{:.1f}.png", ++session.shotCount, Figure(Now()), kind,
                                          NameOf(wheel.wheelPos), loadFactor)))
        .Forget();
}

void LogCollision(bool entered, const Collider* own, const Collider* other, float impulse, float relativeSpeed, Vec3 point) {
    if (!session.active) return;
    Append("-collisions.csv", fmt::format("{},{},{},{},{},{},{}", Figure(Now()), entered ? "enter" : "stay", Quoted(own),
                                          Quoted(other), Figure(impulse), Figure(relativeSpeed), Quoted(point)));
}

}  // namespace game::WheelTelemetry

namespace game {

void TruckCollisionProbe::Report(const Collision& collision, bool entered) {
    if (collision.points.empty()) return;
    if (const Wheel* const wheel = collision.own.Get<Wheel>(Where::Above);
        wheel && wheel->tireOffCollider.Get() == &collision.own)
        wheel->spring->RecordCoreHit(Length(collision.impulse));
    WheelTelemetry::LogCollision(entered, &collision.own, &collision.other, Length(collision.impulse),
                                 Length(collision.relativeVelocity), collision.points[0].point);
}

void TruckCollisionProbe::Describe(Type<TruckCollisionProbe>& t) { t.Name("TruckCollisionProbe").Base<Behaviour>(); }

}  // namespace game
