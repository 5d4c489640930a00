// The authority tells how the truck moves; the others simulate it themselves, and correct that.
#include <cmath>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/physics/contact.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/failures/respawn_targets.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/level.h"
#include "game/multiplayer/rooms/match_runner.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

// A match sets up the trucks that humans drive on this peer. All others begin by themselves.
void NetworkTruck::EnsureRemoteSimulation() {
    const PlayerRef driver = driverPlayerRef;
    if (!IsTruckBuilt() || carController->isInit || driver == LocalPlayer() || (IsMine() && driver)) return;
    const FusionSessionInfo* const session = FusionSessionInfo::Current();
    const bool levelStands = MatchRunner::current ? MatchRunner::current->LevelStands() : bool(Level::current);
    if (!session || session->Stage() != MultiplayerStage::InMatch || !levelStands) return;
    carController->Initialise(true);
    carController->UpdateSuspension();
    if (carController->engine) carController->engine->Deinitialise();
    carController->trickController->allowNewTricks = false;
}

int NetworkTruck::Moves() const {
    const bool isNews = IsMine() && carController && carController->respawnTime != toldRespawn_;
    return int(unsigned(teleportTick.Get()) + isNews);
}

void NetworkTruck::PublishMotion() {
    teleportTick = Moves();
    toldRespawn_ = carController->respawnTime;
    lastSeenTeleportTick_ = teleportTick;  // already there, so the truck must not jump when the authority has moved it
    SeedNetworkPose(GetTransform().Position(), GetTransform().Rotation());
    if (!rigidBody_ || rigidBody_->Kinematic()) return;
    networkVelocity = rigidBody_->Velocity();
    networkAngularVelocity = rigidBody_->Spin();
}

// No peer can drive faster than this; a stranger could claim to, and fire their truck at the others.
static Vec3 AtMost(Vec3 vector, float length) { return vector * (length / std::max(Length(vector), length)); }

void NetworkTruck::FollowMotion() {
    constexpr float kFastest = 200, kFastestSpin = 50;  // m/s, rad/s
    const Follower::Motion told{networkPosition, Normalise(networkRotation.Get()), AtMost(networkVelocity, kFastest),
                                AtMost(networkAngularVelocity, kFastestSpin)};
    Transform& root = GetTransform();
    if (std::exchange(lastSeenTeleportTick_, teleportTick) != teleportTick) {
        const Vec3 from = root.Position();
        const Quat turned = root.Rotation();
        carController->hold->HoldForPlacement();
        carController->MoveTo(told.position, told.rotation);
        RespawnTargets::FollowTruck(root, from, turned);
        carController->hold->ReleaseFromPlacement();
        return follower_.ResetSnapshotBuffer();
    }
    if (!rigidBody_) return;
    const Follower::Step step{Time::Unscaled(), Time::Delta(), RoundTrip(), driverPlayerRef.Get() == LocalPlayer(),
                              float(Network()->Session().TickSeconds())};
    Follower::Motion own{root.Position(), root.Rotation(), rigidBody_->Velocity(), rigidBody_->Spin()};
    if (!rigidBody_->Kinematic()) {
        follower_.FollowVelocity(own, told, step);
        rigidBody_->SetVelocity(own.velocity);
        rigidBody_->SetSpin(own.angularVelocity);
    }
    follower_.FollowPose(own, told, step);
    root.SetPose(own.position, own.rotation);  // moves the axles along, with their springs as they are
}

float NetworkTruck::RoundTrip() const {
    const NetworkSession& runner = Network()->Session();
    const double toAuthority = runner.RoundTrip(Network()->StateAuthority());
    return float(toAuthority > 0 ? toAuthority : runner.RoundTrip());
}

void NetworkTruck::RegisterTruckContact(const Collision& contact, bool isFirst) {
    if (!spawned_ || !rigidBody_ || rigidBody_->Kinematic() || !contact.otherBody || contact.points.empty()) return;
    const double now = Time::Unscaled();
    if (!isFirst && follower_.CorrectionStrength(now) >= 1) return;
    NetworkTruck* const other = contact.otherBody->Get<NetworkTruck>(Where::Above);
    if (!other || other == this || !other->rigidBody_) return;
    const float closing = std::abs(Dot(contact.points[0].normal, rigidBody_->Velocity() - other->rigidBody_->Velocity()));
    if (isFirst && closing < Follower::hitClassificationVelocityThreshold) return;
    const float duration = Follower::CollisionWindowDuration(closing, RoundTrip());
    follower_.StartCollisionWindow(now, duration);
    other->follower_.StartCollisionWindow(now, duration);
}

}  // namespace game
