// The authority tells how the truck moves; the others simulate it themselves, and correct that.
#include <cmath>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/physics/contact.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/levels/objects/level.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace MultiplayerFusion {

// A match sets up the trucks that humans drive on this peer. All others begin by themselves.
void NetworkTruck::EnsureRemoteSimulation() {
    const PlayerRef driver = DriverPlayerRef;
    if (!IsTruckBuilt() || CarController->isInit || driver == LocalPlayer() || (IsMine() && driver)) return;
    const FusionSessionInfo* const session = FusionSessionInfo::Current();
    if (!session || session->Stage() != MultiplayerStage::InMatch || !game::Level::Current) return;
    CarController->Initialise(true);
    CarController->UpdateSuspension();
    if (CarController->engine) CarController->engine->Deinitialise();
    CarController->trickController->AllowNewTricks = false;
}

void NetworkTruck::PublishMotion() {
    m_lastSeenTeleportTick = TeleportTick;  // or it would jump when the authority moves on
    if (updateNetworkTransform) SeedNetworkPose(GetTransform().Position(), GetTransform().Rotation());
    if (!updateNetworkRigidbody || !rigidBody || rigidBody->Kinematic()) return;
    networkVelocity = rigidBody->Velocity();
    networkAngularVelocity = rigidBody->Spin();
}

// No peer can drive faster than this; a stranger could say so, and fire his truck at the others.
static Vec3 AtMost(Vec3 vector, float length) { return vector * (length / std::max(Length(vector), length)); }

void NetworkTruck::FollowMotion() {
    constexpr float kFastest = 200, kFastestSpin = 50;  // m/s, rad/s
    const Follower::Motion told{networkPosition, Normalise(networkRotation.Get()), AtMost(networkVelocity, kFastest),
                                AtMost(networkAngularVelocity, kFastestSpin)};
    Transform& root = GetTransform();
    if (std::exchange(m_lastSeenTeleportTick, TeleportTick) != TeleportTick) {
        CarController->HoldForPlacement();
        CarController->MoveTo(told.position, told.rotation);
        CarController->ReleaseFromPlacement();
        return follower.ResetSnapshotBuffer();
    }
    if (!rigidBody) return;
    const Follower::Step step{Time::Unscaled(), Time::Delta(), RoundTrip(), DriverPlayerRef.Get() == LocalPlayer()};
    Follower::Motion own{root.Position(), root.Rotation(), rigidBody->Velocity(), rigidBody->Spin()};
    if (syncToNetworkedRigidbody && !rigidBody->Kinematic()) {
        follower.FollowVelocity(own, told, step);
        rigidBody->SetVelocity(own.velocity);
        rigidBody->SetSpin(own.angularVelocity);
    }
    if (!syncToNetworkedTransform) return;
    follower.FollowPose(own, told, step);
    root.SetPose(own.position, own.rotation);  // the axles come along, with their springs as they are
}

float NetworkTruck::RoundTrip() const {
    const NetworkSession& runner = Network()->Session();
    const double toAuthority = runner.RoundTrip(Network()->StateAuthority());
    return float(toAuthority > 0 ? toAuthority : runner.RoundTrip());
}

void NetworkTruck::RegisterTruckContact(const Collision& contact, bool isFirst) {
    if (!m_spawned || !rigidBody || rigidBody->Kinematic() || !contact.otherBody || contact.points.empty()) return;
    const double now = Time::Unscaled();
    if (!isFirst && follower.CorrectionStrength(now) >= 1) return;
    NetworkTruck* const other = contact.otherBody->Get<NetworkTruck>(Where::Above);
    if (!other || other == this || !other->rigidBody) return;
    const float closing = std::abs(Dot(contact.points[0].normal, rigidBody->Velocity() - other->rigidBody->Velocity()));
    if (isFirst && closing < Follower::m_hitClassificationVelocityThreshold) return;
    const float duration = Follower::CollisionWindowDuration(closing, RoundTrip());
    follower.StartCollisionWindow(now, duration);
    other->follower.StartCollisionWindow(now, duration);
}

}  // namespace MultiplayerFusion
