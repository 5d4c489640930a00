#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/net/session/network_behaviour.h"
#include "engine/net/session/network_object.h"
#include "game/multiplayer/session/reliable_data.h"

namespace game {

class FusionLauncher;
class FusionSessionInfo;
class NetworkBot;
class NetworkEntity;
class NetworkPlayer;

// The centre of online play: one object that exists until the game ends. The other parts find each other through it.
class FusionUtility final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    static inline Ref<FusionUtility> instance;
    static FusionUtility& Open();             // creates the hub from its template, if there is none yet
    static engine::NetworkSession* Runner();  // nullptr: there is none
    static std::string LocalObjectId();       // the account that is signed in; empty: nobody is
    static bool IsDebugMode();
    static void SetDebugMode(bool);

    Ref<game::FusionLauncher> fusionLauncher;
    Ref<game::FusionSessionInfo> fusionSessionInfo;
    int startGameEntityCount = 0;  // players when the match began, on the peer that led the room. Nothing reads it yet

    // These work only in a session.
    NetworkPlayer& SpawnNetworkPlayer() const;
    NetworkBot& SpawnNetworkBot() const;
    void DespawnTruck(NetworkEntity&) const;
    // Only these trucks have an engine that can be heard
    static void InitializeSelectiveTruckEngines(std::span<const engine::NetworkId> entities);

    // False: it couldn't be sent. True doesn't mean that it has arrived.
    static bool BroadcastReliablePayload(const engine::NetworkBehaviour& sender, int revision, engine::Span,
                                         ReliableDataType);
    static bool SendReliablePayloadTo(const engine::NetworkBehaviour& sender, engine::PlayerRef to, int revision,
                                      engine::Span, ReliableDataType);

    void OnAwake() override;

    static void Describe(engine::Type<FusionUtility>&);

private:
    Ref<engine::SceneObject> networkPlayerPrefab_, networkBotPrefab_;
};

}  // namespace game
