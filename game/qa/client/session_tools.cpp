// What a program can ask of each game in a test of several: see controlled_session.h.
#include <sstream>

#include "engine/app/tour_player.h"
#include "engine/core/error.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/framework/qa/tool_registry.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/qa/driving/player_truck.h"
#include "game/qa/runs/test_run.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {
namespace {

Json GetPlace() {
    const GameModeMachine* const machine = GameModeMachine::Instance();
    return Json::Map{{"scene", SnagwireRuntime::Scene()},
                     {"mode", machine && machine->mode ? Json(machine->mode->typeName) : Json()},
                     {"loading", GameModeMachine::loading}};
}

Json GetPlayers() {
    Json::List names;
    for (const NetworkPlayer* const player : NetworkEntity::Players())
        names.push_back(NetworkEntity::DisplayNameOr(player, ""));
    return names;
}

Json GetTruck() {
    const TruckRoot& truck = PlayerTruck();
    const Vec3 place = truck.GetTransform().Position();
    return Json::Map{{"position", Json::List{place.x, place.y, place.z}}, {"kmh", truck.veloKmh}};
}

Task<> Play(std::string steps) {
    std::istringstream lines(steps);
    for (std::string line; std::getline(lines, line);)
        if (const std::string failure = co_await PlayStep(line, TestRunFolder()); !failure.empty())
            throw Error(line + ": " + failure);
}

const SnagwireTool place{
    {.name = "place", .description = "Where the player is", .kind = SnagwireToolKind::Probe}, {}, &GetPlace},
    players{{.name = "players", .description = "Who is in the session that he plays in", .kind = SnagwireToolKind::Probe},
            {},
            &GetPlayers},
    truck{{.name = "truck", .description = "Where his truck is, and how fast", .kind = SnagwireToolKind::Probe},
          {},
          &GetTruck},
    play{{.name = "play", .description = "Plays steps of a tour, a line each", .timeoutSeconds = 60},
         {{"steps", "as tours have them: click PLAY"}},
         &Play};

}  // namespace
}  // namespace game
