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

namespace game {

// A thing in a level that all players see alike. Levels hold plain copies; the host spawns one from the template in the
// place of each.
class NetworkProp : public engine::NetworkBehaviour {
public:
    engine::Ref<engine::SceneObject> selfPrefab;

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

    engine::Net<engine::Vec3> netPosition_{this};
    engine::Net<engine::Quat> netRotation_{this};
    engine::Net<engine::Vec3> netLinearVelocity_{this}, netAngularVelocity_{this};
    engine::Ref<engine::Body> rigidbody_;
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
    engine::NetArray<engine::Vec3, MaxPieces> netPos_{this};
    engine::NetArray<engine::Quat, MaxPieces> netRot_{this};
    engine::Net<int> netPieceCount_{this};
    std::vector<engine::Ref<engine::Body>> pieces_;
    bool isProxy_ = false;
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
    engine::NetArray<TruckHit, MaxHits> netHits_{this};
    engine::Net<int> netHitCount_{this};
    engine::Net<uint32_t> netVersion_{this};
    uint32_t appliedVersion_ = 0;
    std::size_t lastSyncedHitTotal_ = 0;
    int nextSyncTick_ = 0;
};

// A group of loose props that are spawned one by one, all from one template.
class NetworkPropCluster final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> childPrefab;

    void CollectChildPoses(std::vector<std::pair<engine::Vec3, engine::Quat>>& appendTo) const;

    static void Describe(engine::Type<NetworkPropCluster>&);
};

}  // namespace game
