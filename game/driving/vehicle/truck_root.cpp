#include "game/driving/vehicle/truck_root.h"

#include "engine/types/type.h"
#include "game/data/store/settings.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/fitted_parts.h"
#include "game/driving/vehicle/traction_aids.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_marks.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_rig.h"

using namespace engine;

namespace game {

TruckRoot::TruckRoot()
    : rig(std::make_unique<TruckRig>(*this)),
      placement(std::make_unique<TruckPlacement>(*this)),
      hold(std::make_unique<TruckHold>(*this)),
      fitted(std::make_unique<FittedParts>(*this)),
      cameras(std::make_unique<TruckCameras>()),
      marks(std::make_unique<TruckMarks>(*this)),
      aids(std::make_unique<TractionAids>(*this)) {}

TruckRoot::~TruckRoot() = default;

void TruckRoot::AddController(std::shared_ptr<InputBase> driver) { inputController = std::move(driver); }

InputAIStateMachine* TruckRoot::AIStateController() const {
    return dynamic_cast<InputAIStateMachine*>(inputController.get());
}

void TruckRoot::ManualSlowUpdate() { inputController->ManualSlowUpdate(*this); }

void TruckRoot::GetSteeringValues(bool isPlayer) {
    const auto setting = Database::GetSystemProperty(Database::SystemPropertyEnum::SteeringSensitivty);
    const float sensitivity = !isPlayer ? 0.2f : setting ? setting->valFloat : 0.7f;
    steerTime = 1.5f - 1.5f * sensitivity;
    steerReleaseTime = 0.14f * sensitivity + 0.15f;
}

void TruckRoot::MoveTo(Vec3 position, Quat rotation) { placement->MoveTo(position, rotation); }
void TruckRoot::MoveToGround(Vec3 position, Quat rotation) { placement->MoveToGround(position, rotation); }
void TruckRoot::Respawn(bool moveBackward) { placement->Respawn(moveBackward); }
void TruckRoot::Respawn(Vec3 position, Quat rotation, bool moveBackward) {
    placement->Respawn(position, rotation, moveBackward);
}
void TruckRoot::SettleOnSprings() { placement->SettleOnSprings(); }

void TruckRoot::Describe(Type<TruckRoot>& t) {
    t.Name("TruckRoot").Base<Behaviour>();
    t.Method("MoveTo", &TruckRoot::MoveTo).Takes({"position", "rotation"});
    t.Method("MoveToGround", &TruckRoot::MoveToGround).Takes({"position", "rotation"});
    t.Method("Respawn", [](TruckRoot& truck, bool moveBackward) { truck.Respawn(moveBackward); }).Takes({"moveBackward"});
    t.Method("SettleOnSprings", &TruckRoot::SettleOnSprings);
}

}  // namespace game
