#include "game/run/drag/gate_guide.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

GateGuide::GateGuide(RacingLine& line) : line_(&line) {
    CameraBase* const view = Generator::Cameras::CurrentCamera();
    if (view) UIButtonDrive::Instance()->InitialiseArrow(view->GetObject(), {});
    PointToNextGate();
}

GateGuide::~GateGuide() {
    if (UIButtonDrive* const controls = UIButtonDrive::Instance())
        controls->DeinitialiseArrow(), controls->CallForRespawn(false);
}

void GateGuide::AlwaysShowArrow() { UIButtonDrive::Instance()->SetArrowAlwaysOn(); }

void GateGuide::PointToNextGate() {
    missedAt_ = -INFINITY;
    if (line_->currentCheckpoint >= 0)
        UIButtonDrive::Instance()->ArrowPosition(line_->nodes[std::size_t(line_->currentCheckpoint)].position);
}

// Driving on past the finish would look as if the race were over. Turning round costs a racer 8 to 20 seconds, and a respawn before
// the gate two or three.
void GateGuide::WatchForMissedGate(const TruckRoot& truck) {
    constexpr double kRead = 3;  // seconds
    RacingLine& line = *line_;
    const int next = line.currentCheckpoint;
    const auto finish = std::ranges::find_if(line.nodes, &TrackNode::isFinishLine);
    const auto* const body = truck.chassis->Get<Collider>(Where::Below);
    if (next < 0 || finish == line.nodes.end() || !body) return;
    const bool skipsFinish = finish - line.nodes.begin() != next && IsInGate(*finish, *body);
    if (skipsFinish || HasMissedGate(line, next, *body)) missedAt_ = Time::Now();
    const bool wasPutBack = truck.respawnTime >= missedAt_;
    UIButtonDrive::Instance()->CallForRespawn(!wasPutBack && Time::Now() - missedAt_ < kRead);
}

}  // namespace game
