#pragma once

#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/list.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"

namespace game {
struct TruckAsset;

class NetworkBot;
class NetworkPlayer;
class NetworkTruck;

// Somebody who takes part in a session, human or not, and has at most one truck.
class NetworkEntity : public engine::NetworkBehaviour {
public:
    using NetworkId = engine::NetworkId;
    using Vec3 = engine::Vec3;
    using Quat = engine::Quat;

    // ---- All of them ----
    static inline std::vector<engine::Ref<NetworkEntity>> entities;  // by id, so in one order on all peers
    static inline constinit engine::Event<NetworkId> onInitialized, onDeinitialized;

    static engine::List<NetworkPlayer*> Players();
    static engine::List<NetworkBot*> Bots();
    static engine::List<NetworkTruck*> GetTrucks();
    static NetworkEntity* GetEntity(NetworkId);  // nullptr: there is none
    // What this player reads. Others choose their names, so with online chat off the game calls them something of its own.
    static std::string DisplayNameOr(const NetworkEntity*, std::string_view fallback);
    static std::string DisplayName(std::string_view known);  // the same for a name that the host has written down
    static std::string KnownNameOr(const NetworkEntity*, std::string_view fallback);  // what the host writes down
    static void ResetState() { entities.clear(); }

    // ---- This one ----
    engine::Net<engine::NetText<32>> username{this};
    engine::Net<engine::NetText<16>> parseUserObjectId{this};
    engine::Net<NetworkId> truckObject{this};
    NetworkId entityId;

    virtual engine::NetText<32> KnownName() const { return username; }  // empty: not known yet. DisplayName shows it
    NetworkTruck* Truck() const;                                        // nullptr: it has none, or that has not arrived yet
    engine::PlayerRef InputAuth() const { return Network()->InputAuthority(); }
    engine::PlayerRef StateAuth() const { return Network()->StateAuthority(); }

    // On its own peer. What cannot be done is logged. Without an asset: the one that was set, else the selected one.
    void SetTruckAsset(const TruckAsset&);  // it is the profile's selected truck then, too
    void SpawnTruck(Vec3 position, Quat rotation, const TruckAsset* = nullptr);
    void SpawnTruck(const engine::Transform& spawnPoint);  // with its tyres at the point's height
    void SpawnTruck(const engine::Transform& spawnPoint, int truckOID);
    void ReplaceTruck(Vec3 position, Quat rotation);

    void OnSpawned() final;
    void OnDespawned(bool stillConnected) final;

    static void Describe(engine::Type<NetworkEntity>&);

protected:
    virtual void Initialize() = 0;
    virtual void Deinitialize(bool stillConnected) = 0;

    const TruckAsset* currentTruckAsset_ = nullptr;

private:
    const TruckAsset* ResolveCurrentTruckAsset();
    void Spawn(Vec3 position, Quat rotation, const TruckAsset*);

    int truckSpawnRevision_ = 0;
};

}  // namespace game
