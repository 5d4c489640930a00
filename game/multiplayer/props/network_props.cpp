#include "game/multiplayer/props/network_props.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/physics/contact.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/breakables/breakable.h"
#include "game/driving/damage/damage_target.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;
using game::DamageTarget;
using game::DynamicPropResetter;

namespace game {
namespace {

constexpr float NetworkSyncLerpRate = 15, FollowLerpRate = 18;  // a second
constexpr double SyncInterval = 0.2;                            // seconds

template <class T> List<T*> AllBelow(const Component& root) { return root.GetAll<T>(Where::Below, Inactive::Include); }

void ExemptFromResets(const Component& prop) {
    for (DynamicPropResetter* resetter : AllBelow<DynamicPropResetter>(prop)) resetter->networkControlled = true;
}

void Glide(Body& body, Vec3 position, Quat rotation, float rate) {
    constexpr float kFurthest = 1e6f;  // metres: what a stranger says may be beyond what physics can hold
    if (!body.Kinematic()) body.SetKinematic(true);
    if (!(Length(position) < kFurthest)) return;
    const float share = 1 - std::exp(-rate * Time::Delta());
    Transform& place = body.GetTransform();
    place.SetPose(Lerp(place.Position(), position, share), Slerp(place.Rotation(), Normalise(rotation), share));
}

}  // namespace

List<NetworkProp*> NetworkProp::CollectBakedLocal() {
    List<NetworkProp*> baked;
    for (NetworkProp* prop : Find::All<NetworkProp>(Inactive::Include))
        if (!prop->IsNetworked()) baked.push_back(prop);
    return baked;
}

void NetworkProp::DespawnLocallyOwned() {
    for (const NetworkProp* prop : Find::All<NetworkProp>(Inactive::Include))
        if (prop->IsMine()) prop->Network()->Session().Despawn(*prop->Network());
}

void NetworkProp::Describe(Type<NetworkProp>& t) {
    t.Name("MultiplayerFusion.NetworkProp").Base<NetworkBehaviour>();
    t.Field("m_selfPrefab", &NetworkProp::selfPrefab);
}

// ---- One body

void NetworkDynamicProp::OnSpawned() {
    rigidbody_ = Get<Body>();
    ExemptFromResets(*this);
    OnTick();
    OnAuthorityChanged();
}

// The new holder goes on from where the old one was.
void NetworkDynamicProp::OnAuthorityChanged() {
    if (!rigidbody_) return;
    rigidbody_->SetKinematic(!IsMine());
    if (!IsMine()) return;
    GetTransform().SetPose(netPosition_, Normalise(netRotation_.Get()));
    rigidbody_->SetVelocity(netLinearVelocity_);
    rigidbody_->SetSpin(netAngularVelocity_);
    rigidbody_->Wake();
}

void NetworkDynamicProp::OnTick() {
    if (!IsMine() || !rigidbody_) return;
    if (rigidbody_->Kinematic()) rigidbody_->SetKinematic(false);
    netPosition_ = GetTransform().Position();
    netRotation_ = GetTransform().Rotation();
    netLinearVelocity_ = rigidbody_->Velocity();
    netAngularVelocity_ = rigidbody_->Spin();
}

void NetworkDynamicProp::OnNetworkFrame() {
    if (!IsMine() && rigidbody_) Glide(*rigidbody_, netPosition_, netRotation_, NetworkSyncLerpRate);
}

// Above the body, since it is mostly an axle that touches.
void NetworkDynamicProp::TryClaimFromTruck(const Collision& contact) {
    if (!IsNetworked() || IsMine() || !contact.otherBody) return;
    const auto* const truck = contact.otherBody->Get<NetworkTruck>(Where::Above);
    if (truck && truck->IsNetworkStateReady() && truck->IsDrivenByLocalPlayer()) Network()->RequestAuthority();
}

void NetworkDynamicProp::Describe(Type<NetworkDynamicProp>& t) {
    t.Name("MultiplayerFusion.NetworkDynamicProp").Base<NetworkProp>();
}

// ---- Pieces

void NetworkDestructible::OnSpawned() {
    for (Body* piece : AllBelow<Body>(*this))
        if (pieces_.size() < MaxPieces) pieces_.push_back(piece);
    OnAuthorityChanged();
    OnTick();
}

void NetworkDestructible::OnAuthorityChanged() {
    if (std::exchange(isProxy_, !IsMine()) == !IsMine()) return;
    for (const Ref<Body>& piece : pieces_)
        if (piece) piece->SetKinematic(isProxy_);
    for (Breakable* breakable : AllBelow<Breakable>(*this)) breakable->SetEnabled(!isProxy_);
    ExemptFromResets(*this);
}

void NetworkDestructible::OnTick() {
    if (!IsMine()) return;
    netPieceCount_ = int(pieces_.size());
    for (int i = 0; i < netPieceCount_; i++) {
        if (!pieces_[i]) continue;
        netPos_.Set(i, pieces_[i]->GetTransform().Position());
        netRot_.Set(i, pieces_[i]->GetTransform().Rotation());
    }
}

void NetworkDestructible::OnNetworkFrame() {
    for (int i = 0; isProxy_ && i < std::min<int>(netPieceCount_, int(pieces_.size())); i++)
        if (pieces_[i]) Glide(*pieces_[i], netPos_[i], netRot_[i], FollowLerpRate);
}

void NetworkDestructible::Describe(Type<NetworkDestructible>& t) {
    t.Name("MultiplayerFusion.NetworkDestructible").Base<NetworkProp>();
}

// ---- Dents

void NetworkDamageSync::OnSpawned() {
    const List<DamageTarget*> targets = AllBelow<DamageTarget>(*this);
    for (DamageTarget* target : targets) target->neighbours.assign(targets.begin(), targets.end());
}

void NetworkDamageSync::OnTick() {
    const NetworkSession& runner = Network()->Session();
    if (!IsMine() || runner.Tick() < nextSyncTick_) return;
    nextSyncTick_ = runner.Tick() + runner.Ticks(SyncInterval);
    const auto hits = DamageTarget::GetDamageInfo(0, AllBelow<DamageTarget>(*this), false).hits;
    if (std::exchange(lastSyncedHitTotal_, hits.size()) == hits.size()) return;
    int count = 0;
    for (const TruckHit& hit : BuildDamageHits(hits, MaxHits)) netHits_.Set(count++, hit);
    netHitCount_ = count;
    appliedVersion_ = ++netVersion_;
}

void NetworkDamageSync::OnNetworkFrame() {
    if (IsMine() || std::exchange(appliedVersion_, netVersion_) == netVersion_) return;
    GameEntities::DamageInfo damage;
    for (int i = 0; i < std::min<int>(netHitCount_, MaxHits); i++) damage.hits.push_back(netHits_[i].ToHit());
    const List<DamageTarget*> targets = AllBelow<DamageTarget>(*this);
    for (DamageTarget* target : targets) target->RestoreTarget();
    DamageTarget::ReplayDamage(damage, targets);
}

void NetworkDamageSync::Describe(Type<NetworkDamageSync>& t) {
    t.Name("MultiplayerFusion.NetworkDamageSync").Base<NetworkProp>();
}

// ---- Groups

void NetworkPropCluster::CollectChildPoses(std::vector<std::pair<Vec3, Quat>>& appendTo) const {
    for (const DynamicPropResetter* child : AllBelow<DynamicPropResetter>(*this))
        appendTo.emplace_back(child->GetTransform().Position(), child->GetTransform().Rotation());
}

void NetworkPropCluster::Describe(Type<NetworkPropCluster>& t) {
    t.Name("MultiplayerFusion.NetworkPropCluster").Base<Behaviour>();
    t.Field("m_childPrefab", &NetworkPropCluster::childPrefab);
}

}  // namespace game
