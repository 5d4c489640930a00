// Input is made where the driver sits, and every peer drives its own copy of the truck with it.
#include <algorithm>

#include "engine/core/log.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/multiplayer/entities/network_entity.h"
#include "game/multiplayer/session/player_text.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

static float Pedal(float value) { return std::clamp(value, -1.f, 1.f); }

// ---- Who drives

void NetworkTruck::RequestDriver(const NetworkEntity* driver) {
    rpcRequestSetDriver_(driver ? driver->entityId : NetworkId(), driver ? driver->InputAuth() : PlayerRef());
}

void NetworkTruck::SetDriver(Sender by, NetworkId entity, PlayerRef driver) {
    const NetworkEntity* const named = NetworkEntity::GetEntity(entity);
    if (!IsMine() || !Obeys(by) || (driver && (!named || named->InputAuth() != driver))) return;
    driverEntityId = entity;
    driverPlayerRef = driver;
    RefreshLocalDriverReference();
    if (!driver) ResetControlOnTurnEnd();
}

void NetworkTruck::RefreshLocalDriverReference() {
    UpdateRemoteProxy();
    if (!IsDrivenByLocalPlayer()) {
        if (local == this) local = nullptr;
        return fireAction_.reset();
    }
    local = this;
    // Tells the others. On this peer, the button itself plays the action.
    if (!fireAction_) fireAction_ = InputiPhone::onFireActionEvent.Add([this](bool on) { rpcTruckAction_(on); });
}

void NetworkTruck::PlayAction(Sender sender, bool on) {
    if (sender.player == driverPlayerRef.Get() && carController->truckBody) carController->truckBody->FireAction(on);
}

// ---- Input

void NetworkTruck::SyncCarControllerVariables() {
    if (!IsDrivenByLocalPlayer()) return ApplyNetworkedInputToController();
    const Pedals& given = carController->pedals;
    const DriverInput input{given.throttle,     given.steering, given.handbrake,
                            given.rearSteering, given.braking,  given.clutchDisengaged};
    IsMine() ? PublishInput(input) : rpcSubmitDriverInput_(input);
}

void NetworkTruck::TakeDriverInput(Sender sender, DriverInput input) {
    if (!IsMine() || sender.player != driverPlayerRef.Get()) return;
    const auto within = [](float value, float least) { return value >= least && value <= 1; };
    if (!within(input.throttle, -1) || !within(input.steering, -1) || !within(input.rearSteering, -1) ||
        !within(input.handbrake, 0) || !within(input.braking, 0))
        return Log::Warning(
            fmt::format("[MP][NetworkTruck] Rejected out-of-range RPC_SubmitDriverInput from {0}", sender.player));
    PublishInput(input);
    ApplyNetworkedInputToController();
}

void NetworkTruck::PublishInput(const DriverInput& input) {
    throttle = input.throttle;
    steering = input.steering;
    handbrake = input.handbrake;
    rearSteering = input.rearSteering;
    braking = input.braking;
    clutchDisengaged = input.clutchDisengaged;
}

// The values may come from a changed game, and a throttle of 20 would have an effect, so they are limited.
void NetworkTruck::ApplyNetworkedInputToController() {
    InputBase& input = *carController->inputController;
    input.throttle = Pedal(throttle);
    input.steering = Pedal(steering);
    input.handbrake = Clamp01(handbrake);
    input.rearSteering = Pedal(rearSteering);
    input.braking = Clamp01(braking);
    input.clutchDisengaged = clutchDisengaged;
}

void NetworkTruck::ResetControlOnTurnEnd() {
    if (IsMine()) PublishInput({}), ApplyNetworkedInputToController();
}

void NetworkTruck::DriveAsBot(float newThrottle, float newSteering, bool brake) {
    if (!IsMine()) return;
    PublishInput({.throttle = Pedal(newThrottle),
                  .steering = Pedal(newSteering),
                  .braking = float(brake),
                  .clutchDisengaged = clutchDisengaged});
}

}  // namespace game
