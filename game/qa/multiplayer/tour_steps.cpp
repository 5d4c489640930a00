// Lets tours drive in a session, and look at the trucks of the others.
#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <chrono>
#include <cstring>
#include <fstream>
#include <thread>

#include "engine/app/application.h"
#include "engine/app/together/seat.h"
#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/core/turns.h"
#include "engine/net/session/session.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/level.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/qa/driving/clumsy_driver.h"
#include "game/qa/multiplayer/open_session.h"
#include "game/run/player_truck.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

using Words = std::vector<std::string>;

// Makes frames as long as in reality. Without a window they follow each other at once, but a real relay and a browser go by
// the clock. "keep time" is for tours that use one.
void KeepToTheClock() {
    using Clock = std::chrono::steady_clock;
    Loop::Add(Turns::kTours, [due = Clock::now()]() mutable {
        std::this_thread::sleep_until(due);
        due = std::max(due, Clock::now() - std::chrono::milliseconds(50)) + std::chrono::microseconds(16'667);
    }).Forget();
}

// go online level_01 arena 33 -4 10: arena, session, truck, and metres to the right and ahead of the freestyle start
Task<> GoOnline(Words words) {
    if (words.size() != 5) throw ArgumentError("Say an arena, a session, a truck, and two distances");
    const Scene arena = co_await Scenes::Load(words[0], LoadMode::Add);
    Level::current = Level::In(arena);
    Transform& start = *Level::current->freestyleStartPosition;
    start.SetPosition(start.Position() + Heading(start) * Vec3{std::stof(words[3]), 0, std::stof(words[4])});
    if (!Seat::Current()) KeepToTheClock();

    NetworkPlayer& player = *co_await EnterOpenSession(words[1]);
    player.SpawnTruck(start, std::stoi(words[2]));
    TruckRoot& truck = *NetworkTruck::local->carController;
    if (Camera* opening = Camera::Main()) Destroy(&opening->GetObject());
    SetUpPlayerTruck(truck, start.Position(), Heading(start), TvCameras(), nullptr);
    HandOverToPlayer(truck, nullptr)->allowInput = true;
}

// expect other 20 60: waits until another player's truck goes so many km/h
Task<> ExpectOther(Words words) {
    constexpr double kPatience = 120;  // the other game may still be loading
    if (words.size() != 2) throw ArgumentError("Say the least and the most km/h");
    for (const double latest = Time::Unscaled() + kPatience; Time::Unscaled() < latest; co_await NextFrame())
        for (const NetworkTruck* other : NetworkEntity::GetTrucks()) {
            const TruckRoot& truck = *other->carController;
            if (other->IsMine() || !truck.isInit || truck.veloKmh < std::stof(words[0]) ||
                truck.veloKmh > std::stof(words[1]))
                continue;
            co_return Log::Info(fmt::format("{} goes {:.0f} km/h, {:.2f} m from where it was last told to be", other->Name(),
                                            truck.veloKmh,
                                            Distance(truck.GetTransform().Position(), other->networkPosition.Get())));
        }
    throw Error("There is no such truck");
}

// expect players 2
Task<> ExpectPlayers(Words words) {
    for (const double latest = Time::Unscaled() + 120; std::ssize(NetworkEntity::Players()) != std::stoi(words.at(0));
         co_await NextFrame())
        if (Time::Unscaled() > latest) throw Error(fmt::format("There are {}", NetworkEntity::Players().size()));
}

// expect host 4: within so many seconds, this player leads the session
Task<> ExpectHost(Words words) {
    const double patience = std::stod(words.at(0)), start = Time::Now();
    const auto leads = [] { return FusionUtility::Runner() && FusionUtility::Runner()->IsMaster(); };
    for (; !leads(); co_await NextFrame())
        if (Time::Now() - start > patience) throw Error("Somebody else still leads it");
    Log::Info(fmt::format("Leads the session after {:.1f} s", Time::Now() - start));
}

// expect peers 3: so many are in the session, with trucks or without
Task<> ExpectPeers(Words words) {
    const auto count = [] { return FusionUtility::Runner() ? FusionUtility::Runner()->Players().size() : 0; };
    for (const double latest = Time::Now() + 30; std::to_string(count()) != words.at(0); co_await NextFrame())
        if (Time::Now() > latest) throw Error(fmt::format("There are {}", count()));
}

// expect trucks 7: so many are there, with drivers or without
Task<> ExpectTrucks(Words words) {
    const auto count = [] { return Find::All<NetworkTruck>().size(); };
    for (const double latest = Time::Now() + 10; std::to_string(count()) != words.at(0); co_await NextFrame())
        if (Time::Now() > latest) throw Error(fmt::format("There are {}", count()));
}

// type code: the first player's join code, as if they had told it, in small letters. It follows from their machine
Task<> TypeJoinCode(Words) {
    const Path own = Application::Info().persistent, tour = own.parent_path().parent_path().parent_path();
    std::string machine;
    std::ifstream(tour / "1/home" / own.filename() / "device_id") >> machine;
    if (machine.empty()) throw Error("Only a tour with several players has a first one");
    std::string code = FusionLauncher::DeriveJoinCode(machine);
    for (char& letter : code) letter = char(std::tolower(static_cast<unsigned char>(letter)));
    co_await TourStep::Find("type")->run({std::move(code)});
}

// ---- What others see

// Measures how far each copy of a truck is from where its owner has it in the same frame.
class CopyWatch {
public:
    static inline std::vector<float> errors;  // metres, of all copies in all frames so far

    void Look() {
        Seat* const seat = Seat::Current();
        if (!seat) throw InvalidOperation("Only a tour with several players can compare them");
        for (const auto& [player, truth] : seat->Shown())
            if (const auto copy = copies_.find(player); copy != copies_.end() && truth.size() == sizeof(Vec3)) {
                Vec3 place;
                std::memcpy(&place, truth.data(), sizeof place);
                errors.push_back(Distance(place, copy->second));
            }
        copies_.clear();
        for (const NetworkTruck* truck : NetworkEntity::GetTrucks()) {
            const Vec3 place = truck->GetTransform().Position();
            if (truck->IsMine())
                seat->Show({reinterpret_cast<const std::byte*>(&place), reinterpret_cast<const std::byte*>(&place + 1)});
            else if (truck->carController->isInit) copies_[truck->ownerPlayerRef.Get().number] = place;
        }
    }

private:
    std::map<int, Vec3> copies_;  // the places of the copies in the last frame, by player
};

// compare copies: begins to measure
Task<> CompareCopies(Words) {
    CopyWatch::errors.clear();
    Loop::Add(Turns::kTours, [watch = CopyWatch()]() mutable { watch.Look(); }).Forget();
    co_return;
}

// expect copies 2 95: within so many metres of their trucks, in so many of 100 frames
Task<> ExpectCopies(Words words) {
    std::vector<float>& errors = CopyWatch::errors;
    if (errors.empty()) throw Error("There was nothing to compare");
    std::ranges::sort(errors);
    const auto at = [&](float share) { return errors[std::size_t(float(errors.size() - 1) * share)]; };
    const std::string found =
        fmt::format("{} copies were off by {:.2f} m in the middle, by {:.2f} in 95 of 100 frames, by {:.2f} at worst",
                    errors.size(), at(0.5f), at(0.95f), at(1));
    Log::Info(found);
    if (at(std::stof(words.at(1)) / 100) > std::stof(words[0])) throw Error(found);
    co_return;
}

// ram 20: drives at whoever is nearest, for so many seconds
Task<> Ram(Words words) {
    ClumsyDriver driver;
    for (const double end = Time::Now() + std::stod(words.at(0)); Time::Now() < end;
         co_await GameSeconds(ClumsyDriver::kLook)) {
        const Vec3 here = NetworkTruck::local->GetTransform().Position();
        std::optional<Vec3> nearest;
        for (const NetworkTruck* other : NetworkEntity::GetTrucks()) {
            const Vec3 there = other->GetTransform().Position();
            if (!other->IsMine() && (!nearest || Distance(there, here) < Distance(*nearest, here))) nearest = there;
        }
        if (nearest) driver.Look(*nearest);
    }
}

const TourStep compare{"compare copies", &CompareCopies}, expectCopies{"expect copies", &ExpectCopies}, ram{"ram", &Ram};
Task<> KeepTime(Words) {
    KeepToTheClock();
    co_return;
}

const TourStep time{"keep time", &KeepTime}, code{"type code", &TypeJoinCode};
const TourStep host{"expect host", &ExpectHost}, peers{"expect peers", &ExpectPeers}, trucks{"expect trucks", &ExpectTrucks};
const TourStep online{"go online", &GoOnline}, other{"expect other", &ExpectOther},
    players{"expect players", &ExpectPlayers};

}  // namespace
}  // namespace game
