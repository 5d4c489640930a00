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

// The hub of online play: one object for the rest of the run, through which the others find one another.
class FusionUtility final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    static inline Ref<FusionUtility> instance;
    static FusionUtility& Open();             // makes it from its template, unless it is there
    static engine::NetworkSession* Runner();  // nullptr: there is none
    static std::string LocalObjectId();       // of whoever is signed in; else empty
    static bool IsDebugMode();
    static void SetDebugMode(bool);

    Ref<game::FusionLauncher> fusionLauncher;
    Ref<game::FusionSessionInfo> fusionSessionInfo;
    int startGameEntityCount = 0;  // players when the match began

    // These need a session.
    NetworkPlayer& SpawnNetworkPlayer() const;
    NetworkBot& SpawnNetworkBot() const;
    void DespawnTruck(NetworkEntity&) const;
    static void InitializeSelectiveTruckEngines(std::span<const engine::NetworkId> entities);  // the others fall silent

    // False: it was not sent. True does not say that it arrives.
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
