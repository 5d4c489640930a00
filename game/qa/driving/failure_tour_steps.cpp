// Lets tours break the player's truck, and compare how it drives.
#include <fmt/format.h>
#include <algorithm>

#include "engine/audio/source.h"
#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/core/wait.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/failures/damage_debug_panel.h"
#include "game/driving/failures/failure_kinds.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/qa/driving/player_truck.h"

using namespace engine;

namespace game {
namespace {

Vec3 mark;

// fail link-rod 4 1: its kind, its point, and the stage
Task<> Fail(std::vector<std::string> words) {
    if (words.size() != 3) throw ArgumentError("Say a kind, a point and a stage");
    const auto kind = std::ranges::find(kFailureKindTable, words[0], &FailureKind::name);
    if (kind == std::end(kFailureKindTable)) throw ArgumentError("Nothing is called " + words[0]);
    const int param = TruckFailureParam::Pack(std::stoi(words[1]), std::stoi(words[2]));
    PlayerTruck().damageController->RaiseFailure(TruckFailureId(kind - kFailureKindTable), param, true);
    co_return;
}

// home truck: at rest where the run began, and always alike, so that two drives can be compared
Task<> Home(std::vector<std::string>) {
    constexpr int kFramesInStep = 6;  // after so many frames, frames and physics steps begin together again
    if (!Find::ByName("FreestyleStart")) throw InvalidOperation("Only arenas have a FreestyleStart to go home to");
    for (const double settle : {0.6, 0.4}) {
        while (Time::Frame() % kFramesInStep) co_await NextFrame();
        TruckRoot& truck = PlayerTruck();
        Drivetrain& drive = *truck.drivetrain;
        const Transform& start = Find::ByName("FreestyleStart")->GetTransform();
        truck.Respawn(start.Position() + Vec3::Up(), start.Rotation(), false);
        truck.reverse = false;
        drive.engineAngularVelo = 0;  // else the truck would start with a jerk
        if (drive.gear != drive.first) drive.Shift(drive.first);
        co_await GameSeconds(settle);
    }
}

// mark truck: notes where it is
Task<> Mark(std::vector<std::string>) {
    mark = PlayerTruck().GetTransform().Position();
    co_return;
}

// expect mark 0 0.1: it is so many metres from there
Task<> ExpectMark(std::vector<std::string> words) {
    if (words.size() != 2) throw ArgumentError("Say the least and the most metres");
    const float away = Distance(mark, PlayerTruck().GetTransform().Position());
    Log::Info(fmt::format("The truck is {:.3f} m from the mark", away));
    if (away < std::stof(words[0]) || away > std::stof(words[1])) throw Error("That is too near or too far");
    co_return;
}

// expect sound metal_large: one with that in its name is playing
Task<> ExpectSound(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say a part of its name");
    for (const AudioSource* source : Find::All<AudioSource>())
        if (source->IsPlaying() && source->Clip() && source->Clip()->Name().contains(words[0])) co_return;
    throw Error("No such sound is playing");
}

// expect failures on: the truck can break down by itself. "off": it cannot
Task<> ExpectFailures(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say on or off");
    if (PlayerTruck().damageController->failuresEnabled != (words[0] == "on")) throw Error("They are not " + words[0]);
    co_return;
}

// develop: from now on, F5 opens the testers' panel for damage
Task<> Develop(std::vector<std::string>) {
    DamageDebugPanel::Ensure();
    co_return;
}

const TourStep fail{"fail", &Fail}, home{"home truck", &Home}, markTruck{"mark truck", &Mark},
    expectMark{"expect mark", &ExpectMark}, expectSound{"expect sound", &ExpectSound},
    expectFailures{"expect failures", &ExpectFailures}, develop{"develop", &Develop};

}  // namespace
}  // namespace game
