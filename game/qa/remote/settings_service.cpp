// What holds for the whole engine, as long as it runs:
//     GET  /settings                            all of it        /settings/time     one group
//     POST /settings/time {"timeScale":0.25}    slow motion      /settings/physics {"gravity":{"y":-3}}
//     POST /settings/quality {"currentLevel":0,"shadows":"Off"}  /settings/render {"fog":true,"fogEndDistance":80}
//     POST /settings/shader {"setGlobal":{"name":"_Wind","type":"float","value":2}}, or {"removeGlobal":"_Wind"}
//     GET  /settings/layers                     which layers collide, a row each
//     POST /settings/layers/collision {"layerA":8,"layerB":9,"collide":false}
// Of physics only gravity and layers change the game. The engine keeps the rest, all of physics2d and what stands in kIdle, for
// tools that ask. What is out of range becomes the nearest value that the game can live with.
#include <fmt/format.h>
#include <strings.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/app/application.h"
#include "engine/audio/audio.h"
#include "engine/core/time.h"
#include "engine/input/screen.h"
#include "engine/physics/physics.h"
#include "engine/render/graphics.h"
#include "engine/render/light.h"
#include "engine/render/material.h"
#include "engine/scene/layers.h"
#include "engine/types/type.h"
#include "game/framework/core/time_scale.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

struct EngineSetting {
    std::string_view group, name;
    Json (*get)();
    void (*set)(const Json&);
};

// the value may also be given as a text
template <class T> T Read(const Json& value) { return *ValueOf(value, RecordOf<T>()).template As<T>(); }

double Number(const Json& value, double least, double most) {
    const double number = Read<double>(value);
    if (!std::isfinite(number)) throw ArgumentError(value.Serialize() + " is no number");
    return std::clamp(number, least, most);
}

bool Truth(const Json& value) { return Read<bool>(value); }

constexpr std::string_view kModes[] = {"Windowed", "FullScreenWindow"};
constexpr std::string_view kShadings[] = {"Low", "Middle", "High"}, kShadows[] = {"Off", "Still", "All"};

template <std::size_t N> int IndexOf(const Json& value, const std::string_view (&names)[N]) {
    const auto found = std::ranges::find_if(names, [text = value.AsText()](std::string_view name) {
        return text && text->size() == name.size() && strncasecmp(text->data(), name.data(), name.size()) == 0;
    });
    if (found == std::end(names)) throw ArgumentError(value.Serialize() + " is none of its values");
    return int(found - std::begin(names));
}

template <class T> void Put(T& target, const Json& value) {
    target = *ValueOf(value, RecordOf<T>(), Value(target)).template As<T>();
}

// ---- Values that all shaders know by name. Only those that testers have set are listed

std::map<std::string, Json::Map, std::less<>>& ShaderGlobals() {
    static auto& set = *new std::map<std::string, Json::Map, std::less<>>;
    return set;
}

Json GetShaderGlobals() {
    Json::List all;
    for (const auto& [name, entry] : ShaderGlobals()) all.push_back(entry);
    return all;
}

template <class T> void PutGlobal(const std::string& name, const Json& value) {
    Shader::Globals().Set(Property(name), *ValueOf(value, RecordOf<T>(), Value(T())).template As<T>());
}

void SetShaderGlobal(const Json& wanted) {
    static constexpr std::pair<std::string_view, void (*)(const std::string&, const Json&)> kTypes[] = {
        {"float", &PutGlobal<float>}, {"int", &PutGlobal<int>}, {"color", &PutGlobal<Colour>}, {"vector", &PutGlobal<Vec4>}};
    const Json::Map* const map = wanted.AsMap();
    const std::string name = map ? map->GetString("name") : "", type = map ? map->GetString("type") : "";
    const auto* const known = std::ranges::find(kTypes, type, [](const auto& each) { return each.first; });
    if (name.empty() || known == std::end(kTypes)) throw ArgumentError("it takes a name, a type and a value");
    known->second(name, (*map)["value"]);
    ShaderGlobals()[name] = Json::Map{{"name", name}, {"type", type}, {"value", (*map)["value"]}};
}

void RemoveShaderGlobal(const Json& name) {
    if (!name.AsText() || ShaderGlobals().erase(*name.AsText()) == 0) throw ArgumentError("nobody has set that");
    Shader::Globals().Set(Property(*name.AsText()), 0.f);
}

// ---- What the engine only keeps

constexpr std::string_view kSteppings[] = {"PhysicsSteps", "Frames", "ByHand"};

template <class T> T& In(T PhysicsSettings::* member) { return Physics::Settings().*member; }
template <class T> T& In(T PhysicsSettings::Flat::* member) { return Physics::Settings().flat.*member; }

template <auto Member> Json GetKept() {
    const auto& kept = In(Member);
    if constexpr (std::is_enum_v<std::decay_t<decltype(kept)>>) return kSteppings[int(kept)];
    else if constexpr (std::is_class_v<std::decay_t<decltype(kept)>>) return JsonOf(Value(kept));
    else return kept;
}
template <auto Member> void SetKept(const Json& value) {
    constexpr double kMost = 1e6;
    auto& kept = In(Member);
    using T = std::decay_t<decltype(kept)>;
    if constexpr (std::is_enum_v<T>) kept = T(IndexOf(value, kSteppings));
    else if constexpr (std::is_class_v<T>) Put(kept, value);
    else if constexpr (std::same_as<T, bool>) kept = Truth(value);
    else kept = T(Number(value, std::integral<T> ? 1 : 0, kMost));
}
template <auto Member> constexpr EngineSetting Kept(std::string_view group, std::string_view name) {
    return {group, name, &GetKept<Member>, &SetKept<Member>};
}
using Solid = PhysicsSettings;
using Flat = PhysicsSettings::Flat;

constexpr EngineSetting kSettings[] = {
    {"time", "timeScale", [] { return Json(Timescale::Normal()); },
     [](const Json& v) { Timescale::SetNormal(float(Number(v, 0, 100))); }},
    {"time", "fixedDeltaTime", [] { return Json(Time::FixedStep()); },
     [](const Json& v) { Time::SetFixedStep(Number(v, 0.001, 0.1)); }},
    {"time", "maximumDeltaTime", [] { return Json(Time::LongestFrame()); },
     [](const Json& v) { Time::SetLongestFrame(Number(v, 0.001, 1)); }},
    {"time", "captureFramerate", [] { return Json(Time::CaptureRate()); },
     [](const Json& v) { Time::SetCaptureRate(int(Number(v, 0, 1000))); }},
    {"audio", "volume", [] { return Json(Audio::Volume()); },
     [](const Json& v) { Audio::SetVolume(float(Number(v, 0, 1))); }},
    {"audio", "pause", [] { return Json(Audio::Paused()); }, [](const Json& v) { Audio::SetPaused(Truth(v)); }},
    {"physics", "gravity", [] { return JsonOf(Value(Physics::Gravity())); },
     [](const Json& v) {
         const Vec3 gravity = *ValueOf(v, RecordOf<Vec3>(), Value(Physics::Gravity())).As<Vec3>();
         if (!(Length(gravity) < 1000)) throw ArgumentError("That is no gravity");
         Physics::SetGravity(gravity);
     }},
    Kept<&Solid::contactOffset>("physics", "defaultContactOffset"),
    Kept<&Solid::sleepThreshold>("physics", "sleepThreshold"),
    Kept<&Solid::bounceThreshold>("physics", "bounceThreshold"),
    Kept<&Solid::solverIterations>("physics", "defaultSolverIterations"),
    Kept<&Solid::solverVelocityIterations>("physics", "defaultSolverVelocityIterations"),
    Kept<&Solid::queriesHitTriggers>("physics", "queriesHitTriggers"),
    Kept<&Solid::queriesHitBackfaces>("physics", "queriesHitBackfaces"),
    Kept<&Solid::stepping>("physics", "simulationMode"),
    Kept<&Solid::syncsTransforms>("physics", "autoSyncTransforms"),
    Kept<&Flat::gravity>("physics2d", "gravity"),
    Kept<&Flat::contactOffset>("physics2d", "defaultContactOffset"),
    Kept<&Flat::velocityIterations>("physics2d", "velocityIterations"),
    Kept<&Flat::positionIterations>("physics2d", "positionIterations"),
    Kept<&Flat::bounceThreshold>("physics2d", "bounceThreshold"),
    Kept<&Flat::maxLinearCorrection>("physics2d", "maxLinearCorrection"),
    Kept<&Flat::maxAngularCorrection>("physics2d", "maxAngularCorrection"),
    Kept<&Flat::maxSpeed>("physics2d", "maxTranslationSpeed"),
    Kept<&Flat::maxSpin>("physics2d", "maxRotationSpeed"),
    Kept<&Flat::correctionScale>("physics2d", "baumgarteScale"),
    Kept<&Flat::fastCorrectionScale>("physics2d", "baumgarteTOIScale"),
    Kept<&Flat::sleepSeconds>("physics2d", "timeToSleep"),
    Kept<&Flat::sleepSpeed>("physics2d", "linearSleepTolerance"),
    Kept<&Flat::sleepSpin>("physics2d", "angularSleepTolerance"),
    Kept<&Flat::queriesHitTriggers>("physics2d", "queriesHitTriggers"),
    Kept<&Flat::queriesHitInside>("physics2d", "queriesStartInColliders"),
    Kept<&Flat::tellsWhenDisabled>("physics2d", "callbacksOnDisable"),
    Kept<&Flat::stepping>("physics2d", "simulationMode"),
    {"application", "targetFrameRate", [] { return Json(Application::FrameRate()); },
     [](const Json& v) { Application::SetFrameRate(int(Number(v, -1, 1000))); }},
    {"application", "vSyncCount", [] { return Json(Application::VerticalSync()); },
     [](const Json& v) { Application::SetVerticalSync(int(Number(v, 0, 4))); }},
    {"application", "runInBackground", [] { return Json(Application::Stored().runInBackground); },
     [](const Json& v) { Application::Stored().runInBackground = Truth(v); }},
    {"application", "sleepTimeout", [] { return Json(Application::Stored().sleepTimeout); },
     [](const Json& v) { Application::Stored().sleepTimeout = int(Number(v, -2, 86'400)); }},
    {"application", "brightness", [] { return Json(Application::Stored().brightness); },
     [](const Json& v) { Application::Stored().brightness = float(Number(v, 0, 1)); }},
    {"application", "orientation", [] { return Json(Application::Stored().orientation); },
     [](const Json& v) { Application::Stored().orientation = v.AsText() ? *v.AsText() : ""; }},
    {"application", "fullScreen", [] { return Json(Screen::IsFullScreen()); },
     [](const Json& v) { Screen::SetFullScreen(Truth(v)); }},
    {"application", "fullScreenMode", [] { return Json(kModes[Screen::IsFullScreen()]); },
     [](const Json& v) { Screen::SetFullScreen(IndexOf(v, kModes) == 1); }},
    {"application", "currentResolution",
     [] { return Json(fmt::format("{}x{}@{}", Screen::Native().width, Screen::Native().height, Screen::Rate())); }, nullptr},
    {"application", "width", [] { return Json(Screen::Width()); }, nullptr},
    {"application", "height", [] { return Json(Screen::Height()); }, nullptr},
    {"quality", "levels", [] { return Json(Json::List(std::begin(kShadings), std::end(kShadings))); }, nullptr},
    {"quality", "currentLevel", [] { return Json(int(Graphics::Settings().shading)); },
     [](const Json& v) { Graphics::Settings().shading = Shading(int(Number(v, 0, 2))); }},
    {"quality", "vSyncCount", [] { return Json(Application::VerticalSync()); },
     [](const Json& v) { Application::SetVerticalSync(int(Number(v, 0, 4))); }},
    {"quality", "shadows", [] { return Json(std::string(kShadows[int(Graphics::Settings().sunMap)])); },
     [](const Json& v) { Graphics::Settings().sunMap = SunMap(IndexOf(v, kShadows)); }},
    {"quality", "antiAliasing", [] { return Json(Graphics::Settings().samples); },
     [](const Json& v) { Graphics::Settings().samples = int(Number(v, 1, 8)); }},
    {"quality", "lodBias", [] { return Json(Graphics::Settings().detailBias); },
     [](const Json& v) { Graphics::Settings().detailBias = float(Number(v, 0.01, 100)); }},
    {"quality", "anisotropicFiltering", [] { return Json(Graphics::Settings().anisotropy); },
     [](const Json& v) { Graphics::Settings().anisotropy = Truth(v); }},
    {"quality", "softParticles", [] { return Json(Graphics::Settings().softParticles); },
     [](const Json& v) { Graphics::Settings().softParticles = Truth(v); }},
    {"render", "fog", [] { return Json(Lighting::Haze().on); }, [](const Json& v) { Lighting::Haze().on = Truth(v); }},
    {"render", "fogColor", [] { return JsonOf(Value(Lighting::Haze().colour)); },
     [](const Json& v) { Put(Lighting::Haze().colour, v); }},
    {"render", "fogStartDistance", [] { return Json(Lighting::Haze().from); },
     [](const Json& v) { Lighting::Haze().from = float(Number(v, 0, 100'000)); }},
    {"render", "fogEndDistance", [] { return Json(Lighting::Haze().to); },
     [](const Json& v) { Lighting::Haze().to = float(Number(v, 0, 100'000)); }},
    {"render", "ambientSkyColor", [] { return JsonOf(Value(Lighting::Sky().sky)); },
     [](const Json& v) { Put(Lighting::Sky().sky, v); }},
    {"render", "ambientEquatorColor", [] { return JsonOf(Value(Lighting::Sky().side)); },
     [](const Json& v) { Put(Lighting::Sky().side, v); }},
    {"render", "ambientGroundColor", [] { return JsonOf(Value(Lighting::Sky().ground)); },
     [](const Json& v) { Put(Lighting::Sky().ground, v); }},
    {"shader", "wireframe", [] { return Json(Graphics::Settings().wireframe); },
     [](const Json& v) { Graphics::Settings().wireframe = Truth(v); }},
    {"shader", "globals", &GetShaderGlobals, nullptr},
    {"shader", "setGlobal", nullptr, &SetShaderGlobal},
    {"shader", "removeGlobal", nullptr, &RemoveShaderGlobal},
    {"render", "skybox", [] { return Json(Lighting::SkyMaterial() ? Lighting::SkyMaterial()->Name() : ""); }, nullptr},
};

// ---- Settings that this engine doesn't have. They are only stored, so that they can be read again

constexpr double kAny = 1e15;
constexpr struct IdleSetting {
    std::string_view group, name, usual;  // the usual value, as JSON
    double least = -kAny, most = kAny;
} kIdle[] = {
    {"time", "maximumParticleDeltaTime", "0.03", 0.001},
    {"application", "backgroundLoadingPriority", R"("Normal")"},
    {"quality", "shadowResolution", R"("High")"},
    {"quality", "shadowProjection", R"("StableFit")"},
    {"quality", "shadowmaskMode", R"("Shadowmask")"},
    {"quality", "shadowDistance", "150", 0},
    {"quality", "shadowNearPlaneOffset", "3"},
    {"quality", "shadowCascades", "1"},
    {"quality", "pixelLightCount", "4", 0},
    {"quality", "maximumLODLevel", "0", 0},
    {"quality", "realtimeReflectionProbes", "true"},
    {"quality", "billboardsFaceCameraPosition", "false"},
    {"quality", "resolutionScalingFixedDPIFactor", "1", 0.01},
    {"quality", "skinWeights", R"("FourBones")"},
    {"quality", "asyncUploadTimeSlice", "2", 1},
    {"quality", "asyncUploadBufferSize", "16", 2},
    {"render", "fogMode", R"("Linear")"},
    {"render", "fogDensity", "0.01", 0},
    {"render", "ambientMode", R"("Trilight")"},
    {"render", "ambientLight", R"({"r":0,"g":0,"b":0,"a":1})"},
    {"render", "ambientIntensity", "1", 0},
    {"render", "subtractiveShadowColor", R"({"r":0,"g":0,"b":0,"a":1})"},
    {"render", "reflectionIntensity", "1", 0, 1},
    {"render", "reflectionBounces", "1", 1},
    {"render", "defaultReflectionMode", R"("Skybox")"},
    {"render", "defaultReflectionResolution", "128", 16},
    {"render", "haloStrength", "0.5", 0, 1},
    {"render", "flareStrength", "1", 0, 1},
    {"render", "flareFadeSpeed", "3", 0},
    {"shader", "globalMaximumLOD", "2147483647", 0},
    {"shader", "globalRenderPipeline", R"("")"},
    {"shader", "srpBatching", "false"},
    {"shader", "lightsLinearIntensity", "true"},
    {"shader", "lightsColorTemperature", "false"},
};

Json& ValueOfIdle(const IdleSetting& setting) {
    static std::map<std::string_view, Json>& values = *new std::map<std::string_view, Json>;
    return values.try_emplace(setting.name, Json::Parse(setting.usual)).first->second;
}

void Set(const IdleSetting& setting, const Json& value) {
    Json& kept = ValueOfIdle(setting);
    if (kept.AsNumber()) kept = Number(value, setting.least, setting.most);
    else if (kept.AsBool()) kept = Truth(value);
    else if (bool(kept.AsMap()) == bool(value.AsMap()) && bool(kept.AsText()) == bool(value.AsText())) kept = value;
    else throw ArgumentError(value.Serialize() + " is none of its values");
}

// ---- Groups of them

Json::Map GroupOf(std::string_view group) {
    Json::Map all;
    for (const EngineSetting& setting : kSettings)
        if (setting.group == group && setting.get) all.Set(std::string(setting.name), setting.get());
    for (const IdleSetting& setting : kIdle)
        if (setting.group == group) all.Set(std::string(setting.name), ValueOfIdle(setting));
    return all;
}

void Set(std::string_view group, std::string_view name, const Json& value) {
    const auto isIt = [&](const auto& setting) { return setting.group == group && setting.name == name; };
    if (const auto idle = std::ranges::find_if(kIdle, isIt); idle != std::end(kIdle)) return Set(*idle, value);
    const auto setting = std::ranges::find_if(kSettings, isIt);
    if (setting == std::end(kSettings)) throw ArgumentError("there is no such setting");
    if (!setting->set) throw ArgumentError("it can only be read");
    setting->set(value);
}

template <const char* Group> Json Get(const RemoteRequest&) { return GroupOf(Group); }

// Sets each value that fits; the answer names the others.
template <const char* Group> Json Set(const RemoteRequest& request) {
    const Json::Map wanted = Json::ParseObject(request.body);
    if (wanted.IsEmpty()) throw ArgumentError("The body says what to set, and to what");
    std::string errors;
    for (const auto& [name, value] : wanted) try {
            Set(Group, name, value);
        } catch (const std::exception& failure) {
            errors += name + ": " + failure.what() + "; ";
        }
    return errors.empty() ? GroupOf(Group).Set("ok", true).Set("changed", int(wanted.Size()))
                          : Json::Map{{"ok", false}, {"error", errors}};
}

Json GetLayers(const RemoteRequest&) {
    Json::List names, matrix, flatMatrix;
    for (int row = 0; row < 32; row++) {
        Json::List meets, flatMeets;
        for (int other = 0; other < 32; other++) {
            meets.push_back(Physics::LayersIgnored(row, other) ? 0 : 1);
            flatMeets.push_back(Physics::Settings().flat.ignoredLayers[std::size_t(row)] >> other & 1 ? 0 : 1);
        }
        names.push_back(Layers::Name(row));
        matrix.push_back(std::move(meets));
        flatMatrix.push_back(std::move(flatMeets));
    }
    return Json::Map{{"names", std::move(names)}, {"matrix3d", std::move(matrix)}, {"matrix2d", std::move(flatMatrix)}};
}

Json SetLayers(const RemoteRequest& request) {
    for (const char* key : {"layerA", "layerB", "collide"})
        if (!request.Has(key)) throw ArgumentError(std::string(key) + " required");
    const auto layer = [&](const char* key) { return std::clamp(request.Int(key), 0, 31); };
    const int a = layer("layerA"), b = layer("layerB");
    const bool ignore = !request.Flag("collide");
    if (request.Text("kind") != "2d") Physics::IgnoreLayers(a, b, ignore);
    else
        for (const auto [row, other] : {std::pair(a, b), std::pair(b, a)}) {
            uint32_t& ignored = Physics::Settings().flat.ignoredLayers[std::size_t(row)];
            ignored = ignore ? ignored | 1u << other : ignored & ~(1u << other);
        }
    return Json::Map{{"ok", true}};
}

Json GetAll(const RemoteRequest& request) {
    Json::Map all;
    for (const EngineSetting& setting : kSettings)
        if (!all.Has(setting.group)) all.Set(std::string(setting.group), GroupOf(setting.group));
    all.Set("layers", GetLayers(request));
    return all;
}

constexpr char kTime[] = "time", kAudio[] = "audio", kPhysics[] = "physics", kPhysics2D[] = "physics2d",
               kApplication[] = "application", kQuality[] = "quality", kRender[] = "render", kShader[] = "shader";

const RemoteRoute all{"GET /settings", &GetAll};
const RemoteRoute time{"GET /settings/time", &Get<kTime>}, setTime{"POST /settings/time", &Set<kTime>},
    audio{"GET /settings/audio", &Get<kAudio>}, setAudio{"POST /settings/audio", &Set<kAudio>},
    physics{"GET /settings/physics", &Get<kPhysics>}, setPhysics{"POST /settings/physics", &Set<kPhysics>},
    physics2d{"GET /settings/physics2d", &Get<kPhysics2D>}, setPhysics2d{"POST /settings/physics2d", &Set<kPhysics2D>},
    application{"GET /settings/application", &Get<kApplication>},
    setApplication{"POST /settings/application", &Set<kApplication>}, quality{"GET /settings/quality", &Get<kQuality>},
    setQuality{"POST /settings/quality", &Set<kQuality>}, render{"GET /settings/render", &Get<kRender>},
    setRender{"POST /settings/render", &Set<kRender>}, shader{"GET /settings/shader", &Get<kShader>},
    setShader{"POST /settings/shader", &Set<kShader>}, layers{"GET /settings/layers", &GetLayers},
    setLayers{"POST /settings/layers/collision", &SetLayers};

}  // namespace
}  // namespace game
