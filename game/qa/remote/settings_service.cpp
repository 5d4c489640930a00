// What holds for the whole engine, as long as it runs:
//     GET  /settings                            all of it        /settings/time     one group
//     POST /settings/time {"timeScale":0.25}    slow motion      /settings/physics {"gravity":{"y":-3}}
#include <algorithm>

#include "engine/app/application.h"
#include "engine/audio/audio.h"
#include "engine/core/time.h"
#include "engine/physics/physics.h"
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

// Only finite numbers that the clocks and the simulation can live with.
double Number(const Json& value, double least, double most) {
    const std::optional<double> number = value.AsNumber();
    if (!number || !(*number >= least && *number <= most)) throw ArgumentError(value.Serialize() + " is out of range");
    return *number;
}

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
    {"audio", "pause", [] { return Json(Audio::Paused()); },
     [](const Json& v) { Audio::SetPaused(v.AsBool() && *v.AsBool()); }},
    {"physics", "gravity", [] { return JsonOf(Value(Physics::Gravity())); },
     [](const Json& v) {
         const Vec3 gravity = *ValueOf(v, RecordOf<Vec3>(), Value(Physics::Gravity())).As<Vec3>();
         if (!(Length(gravity) < 1000)) throw ArgumentError("That is no gravity");
         Physics::SetGravity(gravity);
     }},
    {"application", "targetFrameRate", [] { return Json(Application::FrameRate()); },
     [](const Json& v) { Application::SetFrameRate(int(Number(v, -1, 1000))); }},
    {"application", "vSyncCount", [] { return Json(Application::VerticalSync()); },
     [](const Json& v) { Application::SetVerticalSync(int(Number(v, 0, 4))); }},
};

Json::Map GroupOf(std::string_view group) {
    Json::Map all;
    for (const EngineSetting& setting : kSettings)
        if (setting.group == group) all.Set(std::string(setting.name), setting.get());
    return all;
}

template <const char* Group> Json Get(const RemoteRequest&) { return GroupOf(Group); }

// All or nothing of each: what fits is set, and the answer names the rest.
template <const char* Group> Json Set(const RemoteRequest& request) {
    const Json::Map wanted = Json::ParseObject(request.body);
    if (wanted.IsEmpty()) throw ArgumentError("The body says what to set, and to what");
    std::string errors;
    for (const auto& [name, value] : wanted) try {
            const auto setting =
                std::ranges::find_if(kSettings, [&](const EngineSetting& s) { return s.group == Group && s.name == name; });
            if (setting == std::end(kSettings)) throw ArgumentError("there is no such setting");
            setting->set(value);
        } catch (const std::exception& failure) {
            errors += name + ": " + failure.what() + "; ";
        }
    return errors.empty() ? GroupOf(Group) : Json::Map{{"ok", false}, {"error", errors}};
}

Json GetAll(const RemoteRequest&) {
    Json::Map all;
    for (const EngineSetting& setting : kSettings)
        if (!all.Has(setting.group)) all.Set(std::string(setting.group), GroupOf(setting.group));
    return all;
}

constexpr char kTime[] = "time", kAudio[] = "audio", kPhysics[] = "physics", kApplication[] = "application";

const RemoteRoute all{"GET /settings", &GetAll};
const RemoteRoute time{"GET /settings/time", &Get<kTime>}, setTime{"POST /settings/time", &Set<kTime>},
    audio{"GET /settings/audio", &Get<kAudio>}, setAudio{"POST /settings/audio", &Set<kAudio>},
    physics{"GET /settings/physics", &Get<kPhysics>}, setPhysics{"POST /settings/physics", &Set<kPhysics>},
    application{"GET /settings/application", &Get<kApplication>},
    setApplication{"POST /settings/application", &Set<kApplication>};

}  // namespace
}  // namespace game
