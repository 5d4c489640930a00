// Lets tours look at the player's truck, and put it somewhere.
#include <fmt/format.h>
#include <cmath>
#include <cstdlib>
#include <functional>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/physics/body.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/driving/effects/exhaust.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/ground_rays.h"
#include "game/driving/wheels/wheel.h"
#include "game/modes/test_drive.h"
#include "game/qa/driving/player_truck.h"

using namespace engine;

namespace game {
namespace {

constexpr double kPatience = 15;  // seconds

TruckRoot* FindTruck() {
    for (TruckRoot* truck : Find::All<TruckRoot>())
        if (truck->player && !truck->isRemoteProxy && truck->isInit) return truck;
    return nullptr;
}

}  // namespace

TruckRoot& PlayerTruck() {
    if (TruckRoot* truck = FindTruck()) return *truck;
    throw Error("The player has no truck");
}

float NumberIn(const std::string& word) {
    char* end = nullptr;
    const float number = std::strtof(word.c_str(), &end);
    if (word.empty() || *end) throw ArgumentError(word + " is no number");
    return number;
}

namespace {

float Tilt(const TruckRoot& truck) { return Angle(truck.GetTransform().Up(), Vec3::Up()); }

struct Reading {
    std::string_view name;
    float (*read)(const TruckRoot&);
};
constexpr Reading kReadings[] = {
    {"speed", [](const TruckRoot& truck) { return truck.veloKmh; }},                       // km/h
    {"height", [](const TruckRoot& truck) { return truck.GetTransform().Position().y; }},  // metres
    {"north", [](const TruckRoot& truck) { return truck.GetTransform().Position().z; }},   // metres
    {"tilt", [](const TruckRoot& truck) { return Tilt(truck); }},                          // degrees; 180 is on its roof
    {"spin", [](const TruckRoot& truck) { return truck.absAngularVelocityY; }},            // rad/s
    {"wheels", [](const TruckRoot& truck) { return float(truck.trickController->onGroundWheels); }},  // on the ground
    {"dust", [](const TruckRoot& truck) { return truck.allWheels[2]->contact.dustIntensity; }},  // of a rear wheel, 0 to 1
    {"wet", [](const TruckRoot& truck) { return truck.allWheels[2]->ground->Wetness(); }},
};

// expect truck speed 40 90: waits until it lies between them
Task<> Expect(std::vector<std::string> words) {
    if (words.size() != 3) throw ArgumentError("Say a reading, the least and the most");
    const auto reading = std::ranges::find(kReadings, words[0], &Reading::name);
    if (reading == std::end(kReadings)) throw ArgumentError("A truck has no reading " + words[0]);
    const float least = NumberIn(words[1]), most = NumberIn(words[2]);
    constexpr double kOpens = 120;  // seconds that an arena may take to open
    for (const double latest = Time::Unscaled() + kOpens; !FindTruck(); co_await NextFrame())
        if (Time::Unscaled() > latest) throw Error("The player has no truck");
    const double latest = Time::Now() + kPatience;
    while (true) {
        const float now = reading->read(PlayerTruck());
        if (now >= least && now <= most) co_return;
        if (Time::Now() > latest) throw Error(fmt::format("The truck's {} is {}", words[0], now));
        co_await NextFrame();
    }
}

// expect flight 2 5: waits until the truck flies, and checks that it rises so many metres, as high as its upward speed
// allows
Task<> ExpectFlight(std::vector<std::string> words) {
    if (words.size() != 2) throw ArgumentError("Say the least and the most metres");
    constexpr float kGravity = 9.81f, kTolerance = 0.25f;
    const auto rising = [] { return PlayerTruck().chassis->Velocity().y; };
    const double latest = Time::Now() + kPatience;
    while (PlayerTruck().trickController->onGroundWheels > 0 || rising() < 1) {
        if (Time::Now() > latest) throw Error("The truck does not fly");
        co_await NextFrame();
    }
    const float expected = rising() * rising() / (2 * kGravity);
    const float from = PlayerTruck().GetTransform().Position().y;
    while (rising() > 0) co_await NextFrame();
    const float risen = PlayerTruck().GetTransform().Position().y - from;
    Log::Info(fmt::format("The truck rose {:.2f} m; its speed gives {:.2f} m", risen, expected));
    if (std::fabs(risen - expected) > kTolerance * expected) throw Error("Its speed does not give this height");
    if (risen < NumberIn(words[0]) || risen > NumberIn(words[1])) throw Error("This is too low or too high");
}

// place truck PlayerDrag/Start: on the ground there
// place truck X Y Z HEADING: right there, also in the air; with a fifth number leaning so far to the left, 180 on its roof
Task<> Place(std::vector<std::string> words) {
    if (words.size() == 1) {
        const SceneObject* place = Find::ByName(words[0]);
        if (!place) throw Error("There is no place " + words[0]);
        PlayerTruck().MoveToGround(place->GetTransform().Position(), place->GetTransform().Rotation());
        co_return;
    }
    if (words.size() != 4 && words.size() != 5) throw ArgumentError("Say a place, or x, y, z and a heading in degrees");
    const float lean = words.size() == 5 ? NumberIn(words[4]) : 0;
    PlayerTruck().MoveTo({NumberIn(words[0]), NumberIn(words[1]), NumberIn(words[2])},
                         Quat::Euler({0, NumberIn(words[3]), lean}));
    co_return;
}

// push truck X Y Z: changes its velocity, in its own axes. The wheels roll along
Task<> PushIt(std::vector<std::string> words) {
    if (words.size() != 3) throw ArgumentError("Say metres a second to the right, up and ahead");
    TruckRoot& truck = PlayerTruck();
    const Vec3 change = truck.GetTransform().DirectionToWorld({NumberIn(words[0]), NumberIn(words[1]), NumberIn(words[2])});
    for (Body* body : {truck.chassis.Get(), truck.front.Get(), truck.back.Get()}) body->AddForce(change, Push::Velocity);
    for (const Ref<Wheel>& wheel : truck.allWheels) wheel->angularVelocity += NumberIn(words[2]) / wheel->radius;
    co_return;
}

// scrape truck 10: as if its left side slid along the ground at so many m/s
Task<> Scrape(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say metres a second");
    const TruckRoot& truck = PlayerTruck();
    const Vec3 point = truck.GetTransform().PointToWorld({-2.4f, -0.8f, 0});
    ScrapeFX::Emit(point, truck.GetTransform().Forward(), NumberIn(words[0]), {0.9f, 0.3f, 0.1f});
    co_return;
}

Task<> Backfire(std::vector<std::string>) {
    for (const ExhaustFlame* pipe : PlayerTruck().GetAll<ExhaustFlame>(Where::Below)) pipe->FireVFX();
    co_return;
}

// test drive level_09 78: another arena than that of scenes/drive, and another truck of the catalogue
Task<> DriveElsewhere(std::vector<std::string> words) {
    if (words.size() != 2) throw ArgumentError("Say an arena and the number of a truck");
    const Subscription loaded = Scenes::Loaded.Add([&](Scene) {
        if (TestDrive* drive = Find::First<TestDrive>()) drive->level = words[0], drive->truckOID = int(NumberIn(words[1]));
    });
    co_await Scenes::Load("scenes/drive", LoadMode::Replace);
    while (!FindTruck()) co_await NextFrame();
}

Task<> Report(std::vector<std::string>) {
    const TruckRoot& truck = PlayerTruck();
    const Vec3 at = truck.GetTransform().Position();
    Log::Info(fmt::format("truck at {:.1f} {:.2f} {:.1f}, {:.0f} km/h, tilt {:.1f}, {} wheels down, gear {}, {:.0f} rpm",
                          at.x, at.y, at.z, truck.veloKmh, Tilt(truck), truck.trickController->onGroundWheels,
                          truck.drivetrain->gear, truck.drivetrain->rpm));
    co_return;
}

const TourStep expect{"expect truck", &Expect}, expectFlight{"expect flight", &ExpectFlight}, place{"place truck", &Place},
    push{"push truck", &PushIt}, scrape{"scrape truck", &Scrape}, report{"report truck", &Report},
    backfire{"backfire truck", &Backfire}, elsewhere{"test drive", &DriveElsewhere};

}  // namespace
}  // namespace game
