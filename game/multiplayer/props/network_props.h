#pragma once

#include <utility>
#include <vector>

#include "engine/core/list.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"
#include "game/driving/factory/truck_spawn_payload.h"

namespace engine {
class Body;
}

namespace MultiplayerFusion {

// A thing in a level that all players see alike. Levels hold plain copies; the host spawns one from the template in the
// place of each.
class NetworkProp : public engine::NetworkBehaviour {
public:
    engine::Ref<engine::SceneObject> SelfPrefab;

    bool IsNetworked() const { return Network(); }
    static engine::List<NetworkProp*> CollectBakedLocal();  // of all kinds: those that no session has spawned
    static void DespawnLocallyOwned();

    static void Describe(engine::Type<NetworkProp>&);
};

// One loose body. Whoever drives into it simulates it from then on; elsewhere it glides after that.
class NetworkDynamicProp final : public NetworkProp {
public:
    void OnSpawned() override;
    void OnAuthorityChanged() override;
    void OnTick() override;
    void OnNetworkFrame() override;
    void OnCollisionEnter(const engine::Collision& contact) override { TryClaimFromTruck(contact); }
    void OnCollisionStay(const engine::Collision& contact) override { TryClaimFromTruck(contact); }

    static void Describe(engine::Type<NetworkDynamicProp>&);

private:
    void TryClaimFromTruck(const engine::Collision&);

    engine::Net<engine::Vec3> net_position{this};
    engine::Net<engine::Quat> net_rotation{this};
    engine::Net<engine::Vec3> net_linearVelocity{this}, net_angularVelocity{this};
    engine::Ref<engine::Body> m_rigidbody;
};

// Something that falls to pieces, on its authority. Elsewhere its first 32 bodies glide after those.
class NetworkDestructible final : public NetworkProp {
public:
    static constexpr int MaxPieces = 32;

    void OnSpawned() override;
    void OnAuthorityChanged() override;
    void OnTick() override;
    void OnNetworkFrame() override;

    static void Describe(engine::Type<NetworkDestructible>&);

private:
    engine::NetArray<engine::Vec3, MaxPieces> net_pos{this};
    engine::NetArray<engine::Quat, MaxPieces> net_rot{this};
    engine::Net<int> net_pieceCount{this};
    std::vector<engine::Ref<engine::Body>> m_pieces;
    bool m_isProxy = false;
};

// Something that dents. The others get its first 25 hits, and dent it anew whenever there are more.
class NetworkDamageSync final : public NetworkProp {
public:
    static constexpr int MaxHits = 25;

    void OnSpawned() override;
    void OnTick() override;
    void OnNetworkFrame() override;

    static void Describe(engine::Type<NetworkDamageSync>&);

private:
    engine::NetArray<TruckHit, MaxHits> net_hits{this};
    engine::Net<int> net_hitCount{this};
    engine::Net<uint32_t> net_version{this};
    uint32_t m_appliedVersion = 0;
    std::size_t m_lastSyncedHitTotal = 0;
    int nextSyncTick = 0;
};

// A group of loose props that are spawned one by one, all from one template.
class NetworkPropCluster final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> ChildPrefab;

    void CollectChildPoses(std::vector<std::pair<engine::Vec3, engine::Quat>>& appendTo) const;

    static void Describe(engine::Type<NetworkPropCluster>&);
};

}  // namespace MultiplayerFusion
