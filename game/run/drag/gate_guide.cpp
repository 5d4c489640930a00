#include "game/run/drag/gate_guide.h"

#include <algorithm>
#include <utility>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/pad_hints.h"

using namespace engine;

namespace game {

GateGuide::GateGuide(RacingLine& line, UIDrag& display) : line_(&line), display_(&display) {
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
    if (line_->currentCheckpoint >= 0)
        UIButtonDrive::Instance()->ArrowPosition(line_->nodes[std::size_t(line_->currentCheckpoint)].position);
}

// Told at once, and again behind the finish, where players would think that the race is over. Turning round costs them 8 to 20
// seconds, and a respawn before the gate two or three.
void GateGuide::WatchForMissedGate(const TruckRoot& truck) {
    RacingLine& line = *line_;
    const int next = line.currentCheckpoint;
    const auto finish = std::ranges::find_if(line.nodes, &TrackNode::isFinishLine);
    const auto* const body = truck.chassis->Get<Collider>(Where::Below);
    if (next < 0 || finish == line.nodes.end() || !body) return;
    const bool missed = HasMissedGate(line, next, *body), wasMissed = std::exchange(missed_, missed);
    if (missed != wasMissed) UIButtonDrive::Instance()->CallForRespawn(missed);
    if ((missed && !wasMissed) || (finish - line.nodes.begin() != next && IsInGate(*finish, *body)))
        display_->Advise(
            LanguageKey("drag_gate_missed", "YOU MISSED A GATE! GO BACK, OR PRESS {0}").With(UsesPad() ? "X" : "R"), 3);
}

}  // namespace game
