// Lets tours win and lose races.
//     pass gates 3     the player's truck is put just behind each of the next gates of its lane, up to the finish. Those in
//                      bends, where no time is taken, don't count
#include "engine/core/tour.h"
#include "engine/core/wait.h"
#include "game/driving/racingline/racing_line.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/qa/driving/player_truck.h"

using namespace engine;

namespace game {
namespace {

Task<> JumpToGate(Ref<RacingLine> line) {
    if (!line || line->currentCheckpoint < 0) throw Error("The player has no gate ahead");
    const int next = line->currentCheckpoint;
    const TrackNode& gate = line->nodes[std::size_t(next)];
    PlayerTruck().MoveToGround(gate.position + gate.Forward() * 2, gate.Rotation());
    co_await GameSeconds(0.1f);
    if (line->currentCheckpoint == next && !line->finished) throw Error("The gate has not counted");
}

Task<> PassGates(std::vector<std::string> words) {
    const Ref<RacingLine> line = PlayerTruck().inputController->dragRacingLine;
    for (int left = std::stoi(words.at(0)); left > 0 && !(line && line->finished);) {
        if (line && line->currentCheckpoint >= 0) left -= line->nodes[std::size_t(line->currentCheckpoint)].IsTimed();
        co_await JumpToGate(line);
    }
}

const TourStep passGates{"pass gates", &PassGates};

}  // namespace
}  // namespace game
