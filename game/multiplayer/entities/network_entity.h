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

// A participant in a session, human or not, with one truck at most.
class NetworkEntity : public engine::NetworkBehaviour {
public:
    using NetworkId = engine::NetworkId;
    using Vec3 = engine::Vec3;
    using Quat = engine::Quat;

    // ---- All participants ----
    static inline std::vector<engine::Ref<NetworkEntity>> entities;  // sorted by id, so the order is the same on all peers
    static inline constinit engine::Event<NetworkId> onInitialized, onDeinitialized;

    static engine::List<NetworkPlayer*> Players();
    static engine::List<NetworkBot*> Bots();
    static engine::List<NetworkTruck*> GetTrucks();
    static NetworkEntity* GetEntity(NetworkId);  // nullptr: there is none
    // The name that this player sees. With online chat off, the game makes up a name, since players choose theirs
    // themselves.
    static std::string DisplayNameOr(const NetworkEntity*, std::string_view fallback);
    static std::string DisplayName(std::string_view known);  // like DisplayNameOr, for a name that the host has stored
    static std::string KnownNameOr(const NetworkEntity*, std::string_view fallback);  // the name that the host stores
    static void ResetState() { entities.clear(); }

    // ---- This participant ----
    engine::Net<engine::NetText<32>> username{this};
    engine::Net<engine::NetText<16>> parseUserObjectId{this};
    engine::Net<NetworkId> truckObject{this};
    NetworkId entityId;

    virtual engine::NetText<32> KnownName() const { return username; }  // empty: not known yet. DisplayName shows it
    NetworkTruck* Truck() const;                                        // nullptr: it has none, or that has not arrived yet
    engine::PlayerRef InputAuth() const { return Network()->InputAuthority(); }
    engine::PlayerRef StateAuth() const { return Network()->StateAuthority(); }

    // For the player's own entity only. Failures are logged. Without an asset, it takes the one that was set, else the selected
    // truck.
    void SetTruckAsset(const TruckAsset&);  // also selects it in the player's profile
    void SpawnTruck(Vec3 position, Quat rotation, const TruckAsset* = nullptr);
    void SpawnTruck(const engine::Transform& spawnPoint);  // puts the truck's tyres at the height of the spawn point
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
