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
using VYRGames::RuntimeEditor::DynamicPropResetter;

namespace MultiplayerFusion {
namespace {

constexpr float NetworkSyncLerpRate = 15, FollowLerpRate = 18;  // a second
constexpr double SyncInterval = 0.2;                            // seconds

template <class T> List<T*> AllBelow(const Component& root) { return root.GetAll<T>(Where::Below, Inactive::Include); }

void ExemptFromResets(const Component& prop) {
    for (DynamicPropResetter* resetter : AllBelow<DynamicPropResetter>(prop)) resetter->NetworkControlled = true;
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
    t.Field("m_selfPrefab", &NetworkProp::SelfPrefab);
}

// ---- One body

void NetworkDynamicProp::OnSpawned() {
    m_rigidbody = Get<Body>();
    ExemptFromResets(*this);
    OnTick();
    OnAuthorityChanged();
}

// The new holder goes on from where the old one was.
void NetworkDynamicProp::OnAuthorityChanged() {
    if (!m_rigidbody) return;
    m_rigidbody->SetKinematic(!IsMine());
    if (!IsMine()) return;
    GetTransform().SetPose(net_position, Normalise(net_rotation.Get()));
    m_rigidbody->SetVelocity(net_linearVelocity);
    m_rigidbody->SetSpin(net_angularVelocity);
    m_rigidbody->Wake();
}

void NetworkDynamicProp::OnTick() {
    if (!IsMine() || !m_rigidbody) return;
    if (m_rigidbody->Kinematic()) m_rigidbody->SetKinematic(false);
    net_position = GetTransform().Position();
    net_rotation = GetTransform().Rotation();
    net_linearVelocity = m_rigidbody->Velocity();
    net_angularVelocity = m_rigidbody->Spin();
}

void NetworkDynamicProp::OnNetworkFrame() {
    if (!IsMine() && m_rigidbody) Glide(*m_rigidbody, net_position, net_rotation, NetworkSyncLerpRate);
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
        if (m_pieces.size() < MaxPieces) m_pieces.push_back(piece);
    OnAuthorityChanged();
    OnTick();
}

void NetworkDestructible::OnAuthorityChanged() {
    if (std::exchange(m_isProxy, !IsMine()) == !IsMine()) return;
    for (const Ref<Body>& piece : m_pieces)
        if (piece) piece->SetKinematic(m_isProxy);
    for (game::Breakable* breakable : AllBelow<game::Breakable>(*this)) breakable->SetEnabled(!m_isProxy);
    ExemptFromResets(*this);
}

void NetworkDestructible::OnTick() {
    if (!IsMine()) return;
    net_pieceCount = int(m_pieces.size());
    for (int i = 0; i < net_pieceCount; i++) {
        if (!m_pieces[i]) continue;
        net_pos.Set(i, m_pieces[i]->GetTransform().Position());
        net_rot.Set(i, m_pieces[i]->GetTransform().Rotation());
    }
}

void NetworkDestructible::OnNetworkFrame() {
    for (int i = 0; m_isProxy && i < std::min<int>(net_pieceCount, int(m_pieces.size())); i++)
        if (m_pieces[i]) Glide(*m_pieces[i], net_pos[i], net_rot[i], FollowLerpRate);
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
    if (!IsMine() || runner.Tick() < nextSyncTick) return;
    nextSyncTick = runner.Tick() + runner.Ticks(SyncInterval);
    const auto hits = DamageTarget::GetDamageInfo(0, AllBelow<DamageTarget>(*this), false).hits;
    if (std::exchange(m_lastSyncedHitTotal, hits.size()) == hits.size()) return;
    int count = 0;
    for (const TruckHit& hit : BuildDamageHits(hits, MaxHits)) net_hits.Set(count++, hit);
    net_hitCount = count;
    m_appliedVersion = ++net_version;
}

void NetworkDamageSync::OnNetworkFrame() {
    if (IsMine() || std::exchange(m_appliedVersion, net_version) == net_version) return;
    GameEntities::DamageInfo damage;
    for (int i = 0; i < std::min<int>(net_hitCount, MaxHits); i++) damage.hits.push_back(net_hits[i].ToHit());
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
    t.Field("m_childPrefab", &NetworkPropCluster::ChildPrefab);
}

}  // namespace MultiplayerFusion
