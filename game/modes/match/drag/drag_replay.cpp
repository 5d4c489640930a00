// Each heat is a round of a replay, for the two who race it.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/match/drag/drag_runner.h"
#include "game/modes/match/match_replay.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/replay/recorder/replay_recorder.h"
#include "game/replay/session/replay_session.h"

using namespace engine;

namespace game {

using Runner = MultiplayerDragRaceManager;

// In the order of their places; for points, the heats that each has won.
std::vector<ReplayStanding> Runner::HeatStandings() const {
    const auto copy = Witnessed();
    std::vector<ReplayStanding> standings;
    for (const int entrant : copy->bracket.Placings(EntrantCount())) {
        const DragEntrant one = netEntrants_[entrant - 1];
        const NetworkPlayer* const player = NetworkPlayer::GetPlayer(one.player);
        const NetworkTruck* const truck = player ? player->Truck() : nullptr;
        standings.push_back({DriverOf(entrant), truck ? ReplayRecorder::TruckName(*truck->carController) : "",
                             int(std::ranges::count(copy->winners, entrant)),
                             entrant == EntrantOf(Network()->Session().Local())});
    }
    return standings;
}

void Runner::BeginHeatReplay() {
    if (replayEvent_.empty()) replayEvent_ = NewReplayId();
    ReplaySession::Discard();
    MatchReplay::Begin("Drag", &LoadedLevel(), std::array{TruckIn(0), TruckIn(1)});
    ReplaySession::SetClock([this] { return haltAt_ || !run_ || !run_->Running() ? NAN : float(Time::Now() - green_); },
                            false);
    ReplaySession::SetPosition([this](TruckRoot& truck) {
        const int lane = TruckIn(1) && TruckIn(1)->carController == &truck;
        return Progress(lane) >= Progress(1 - lane) ? 1 : 2;
    });
    ReplaySession::SetStandings(RoundName(*Read(), Heat()), HeatStandings());
    ReplaySession::SetRound(replayEvent_, ++replayRound_, RoundName(*Read(), Heat()));
}

void Runner::EndHeatReplay() {
    if (!ReplaySession::IsRecording()) return;
    const auto laneOf = [this](int lane) -> DragLane { return LaneAt(2 * Heat() + lane); };
    const auto seconds = [](const DragLane& lane) { return float(lane.elapsedMs) / 1000; };
    for (int lane = 0; lane < 2; lane++)
        if (const NetworkTruck* const truck = TruckIn(lane); truck && laneOf(lane).Has(LaneFlags::Finished))
            ReplaySession::SetFinishTime(*truck->carController, seconds(laneOf(lane)));
    ReplaySession::SetStandings(RoundName(*Read(), Heat()), HeatStandings());
    if (lane_ >= 0) {
        const DragLane own = laneOf(lane_);
        const bool finished = own.Has(LaneFlags::Finished);
        ReplaySession::SetResult(HeatWinner() == own.entrant ? 1 : 2, 2, finished ? seconds(own) : 0, !finished);
    }
    ReplaySession::EndMatch();
}

}  // namespace game
