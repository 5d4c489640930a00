#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/net/session/call.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/multiplayer/truck/follower.h"

namespace engine {
class Body;
class Renderer;
}  // namespace engine
namespace game {
class CarController;
class DamageTarget;
}  // namespace game

namespace MultiplayerFusion {

class NetworkEntity;
struct ReliableDataSet;

// What a truck is to a session. It sits on every chassis, and does nothing on one that no session has spawned.
// Source files: network_truck.cpp (life), building.cpp (from a bare chassis to somebody's truck), driving.cpp,
// following.cpp, placing.cpp, damage.cpp, scores.cpp.
class NetworkTruck final : public engine::NetworkBehaviour {
    template <class T> using Net = engine::Net<T>;
    template <class T> using Ref = engine::Ref<T>;
    template <class... A> using Remote = engine::Remote<A...>;
    using PlayerRef = engine::PlayerRef;
    using NetworkId = engine::NetworkId;
    using Sender = engine::Sender;
    using Vec3 = engine::Vec3;
    using Quat = engine::Quat;
    using From = engine::From;
    using To = engine::To;
    using Self = NetworkTruck;

public:
    static inline Ref<NetworkTruck> Local;  // the one that the player drives
    static game::CarController* LocalCarController();
    static inline constinit engine::Event<NetworkTruck&> OnTruckSpawnedAction,
        OnTruckDespawningAction;                                                                        // spawned: and built
    static inline constinit engine::Event<PlayerRef> OnTruckInitializedAction, OnTruckDespawnedAction;  // its owner
    static inline constinit engine::Event<> OnStateAuthorityChangedAction;
    static void ResetState();  // when a session ends. It drops all who listen to these

    // ---- What its authority tells the others ----
    Net<PlayerRef> OwnerPlayerRef{this};  // nobody, for a bot's
    Net<NetworkId> OwnerEntityId{this};
    Net<PlayerRef> DriverPlayerRef{this};
    Net<NetworkId> DriverEntityId{this};
    Net<int> TruckRevision{this};  // of its payload
    Net<float> throttle{this}, steering{this}, handbrake{this}, rearSteering{this}, braking{this};
    Net<bool> clutchDisengaged{this};
    Net<Vec3> networkVelocity{this}, networkAngularVelocity{this}, networkPosition{this};
    Net<Quat> networkRotation{this};
    Net<bool> Net_InitialPositionSet{this};             // by a match, once the truck is at its start
    Net<int> TeleportTick{this};                        // counts placements: the others jump, instead of gliding there
    engine::NetArray<TruckHit, 64> net_liveHits{this};  // rings: number n is at n modulo their size
    Net<uint32_t> net_liveHitTotal{this}, net_damageEpoch{this};  // the epoch counts repairs
    engine::NetArray<uint32_t, 16> net_liveBreaks{this};          // pieces that fell: part << 20 | number
    Net<uint32_t> net_liveBreakTotal{this};
    Net<int> changed_TotalScore{this, &Self::OnScoreChanged};
    Net<float> longestJump{this}, highestJump{this};
    Net<uint8_t> bestMultiplier{this};
    Net<int> bestComboScore{this};
    Net<uint8_t> currentMultiplier{this};

    // ---- On this peer ----
    Ref<game::CarController> CarController;  // from the spawn on
    int truckOID = 0;
    std::string TruckName;
    bool updateNetworkCarController = true, updateNetworkRigidbody = true,
         updateNetworkTransform = true;  // as the authority
    bool syncToNetworkedCarController = true, syncToNetworkedRigidbody = true, syncToNetworkedTransform = true;  // else

    bool IsNetworkStateReady() const { return m_spawned && Network(); }
    bool IsTruckBuilt() const { return carControllerInit; }
    bool IsOwnedByLocalPlayer() const { return OwnerPlayerRef.Get() == LocalPlayer(); }
    bool IsDrivenByLocalPlayer() const;

    // ---- Building ----
    void PrepareSpawn(const NetworkEntity& owner, const game::TruckAsset&, int revision);
    std::optional<TruckSpawnPayload> TryGetCachedSpawnPayload() const;

    // ---- Driving ----
    void RequestDriver(const NetworkEntity*);  // nullptr: nobody
    void RequestClearDriver() { RequestDriver(nullptr); }
    void DriveAsBot(float throttle, float steering, bool brake);  // these two on the authority
    void ResetControlOnTurnEnd();

    // ---- Placing. Any peer may ask, and the authority does it ----
    void MoveViaController(Vec3, Quat, bool kinematicAfterMove, bool seatOnGround);
    void SetTransformDirect(Vec3, Quat, bool kinematicAfterMove);
    void SeedNetworkPose(Vec3, Quat);

    // ---- On this peer alone ----
    void SyncToNetworkedVariables(bool sync);  // whether it follows the authority
    void SyncTruck(bool sync);                 // the same, and it is frozen while it does not
    void SetKinematic(bool);
    void ClearForces();
    void Respawn();

    // ---- Damage. It happens on the authority, and the others repeat it ----
    int RepairCost = 0;
    bool CanRepair = false;
    void SetUpRepair();  // works out these two
    Remote<> RPC_RepairTruck{this, From::Authority, To::All, &Self::RepairAll};
    void Repair(bool failuresOnly);  // on this peer
    void DeleteDestroyedWheels();
    std::vector<TruckHit> CurrentDamageHits() const;

    // ---- Tricks ----
    struct TrickStats {
        int total = 0;
        float longestJump = 0, highestJump = 0;
        uint8_t bestMultiplier = 0;
        int bestComboScore = 0;
        uint8_t currentMultiplier = 0;
    };
    engine::Event<PlayerRef> OnScoreUpdatedAction;  // its driver
    int TotalScore() const { return changed_TotalScore; }
    void ToggleSetTrickStats(bool on);  // the driver's peer then tells them twice a second
    void SetNetworkedTrickStats();
    void SetTrickStats(const TrickStats&);
    void ClearNetworkedMultiplier();
    void OnRespawn();  // the running combo is lost

    void RPC_RequestTruckSwitch();  // its owner gets the truck that he has chosen since, in its place

    Remote<bool> RPC_SetKinematic{this, From::Anyone, To::All, &Self::SetKinematic};
    Remote<bool> RPC_SyncToNetworkedVariables{this, From::Anyone, To::Others, &Self::SyncToNetworkedVariables};

    void OnSpawned() override;
    void OnPhysics() override;
    void OnNetworkFrame() override { DrainPendingSpawnPayload(), ConsumeLiveDamage(); }
    void OnCollisionEnter(const engine::Collision& contact) override { RegisterTruckContact(contact, true); }
    void OnCollisionStay(const engine::Collision& contact) override { RegisterTruckContact(contact, false); }
    void OnAuthorityChanged() override;
    void OnDespawned(bool stillConnected) override;

    static void Describe(engine::Type<NetworkTruck>&);

private:
    struct DriverInput {
        float throttle = 0, steering = 0, handbrake = 0, rearSteering = 0, braking = 0;
        bool clutchDisengaged = false;
    };

    Remote<NetworkId, PlayerRef> RPC_RequestSetDriver{this, From::Anyone, To::Authority, &Self::SetDriver};
    Remote<> RPC_RequestSpawnPayload{this, From::Anyone, To::One, &Self::AnswerAsAuthority};
    Remote<int> RPC_RequestSpawnPayloadFromPeers{this, From::Anyone, To::Others, &Self::AnswerAsPeer};
    Remote<DriverInput> RPC_SubmitDriverInput{this, From::Anyone, To::Authority, &Self::TakeDriverInput};
    Remote<bool> RPC_TruckAction{this, From::Anyone, To::Others, &Self::PlayAction};
    Remote<> RPC_RequestTruckSwitchInternal{this, From::Anyone, To::Authority, &Self::GiveWay};
    Remote<TrickStats> RPC_SubmitTrickStats{this, From::Anyone, To::Authority, &Self::TakeTrickStats};
    Remote<Vec3, Quat, bool, bool> RPC_MoveViaController{this, From::Anyone, To::Authority, &Self::PerformMoveViaController};
    Remote<Vec3, Quat, bool> RPC_SetTransformDirect{this, From::Anyone, To::Authority, &Self::PerformSetTransformDirect};

    Remote<> RPC_DropTarp{this, From::Authority, To::Others, &Self::DropTarp};
    Remote<uint8_t> RPC_RemoveWheel{this, From::Authority, To::All, &Self::RemoveWheel};
    Remote<uint8_t, int> RPC_TruckFailure{this, From::Authority, To::All, &Self::Fail};

    PlayerRef LocalPlayer() const;
    void UpdateRemoteProxy();

    // building.cpp
    static void OnReliableDataSetReceived(const ReliableDataSet&);
    static void ForgetPayloads();
    void BeginBuilding();
    void OfferPayload(PlayerRef from, engine::Bytes);
    void DrainPendingSpawnPayload();
    void ApplyTruckSnapshot(const TruckSpawnPayload&, engine::Bytes encoded);
    void RequestSpawnPayload();
    void BroadcastSpawnPayload() const;
    void AnswerAsAuthority(Sender);
    void AnswerAsPeer(Sender, int revision);
    PlayerRef ElectPayloadResponder(PlayerRef requester) const;

    // driving.cpp
    void SetDriver(NetworkId entity, PlayerRef driver);
    void RefreshLocalDriverReference();
    void SyncCarControllerVariables();
    void TakeDriverInput(Sender, DriverInput);
    void PublishInput(const DriverInput&);
    void ApplyNetworkedInputToController();
    void PlayAction(Sender, bool on);

    // following.cpp
    void EnsureRemoteSimulation();
    void PublishMotion();
    void FollowMotion();
    void RegisterTruckContact(const engine::Collision&, bool isFirst);
    float RoundTrip() const;

    // placing.cpp
    void PerformMoveViaController(Vec3, Quat, bool kinematicAfterMove, bool seatOnGround);
    void PerformSetTransformDirect(Vec3, Quat, bool kinematicAfterMove);
    void PerformTransformOperation(bool kinematicAfterMove, const auto& place);

    // damage.cpp
    engine::List<game::DamageTarget*> DamageTargets() const;
    void SetupDamage(const TruckSpawnPayload&);
    void SyncDamageAuthority();
    void SkipLiveDamage();
    void ConsumeLiveDamage();
    void DropTarp();
    void RemoveWheel(uint8_t corner);
    void Fail(uint8_t id, int param);
    void RepairAll() { Repair(false); }
    void UpdateCachedFailures();
    void SaveDamage() const;

    // scores.cpp
    void OnScoreChanged() { OnScoreUpdatedAction.Raise(DriverPlayerRef); }
    void TakeTrickStats(Sender, TrickStats);
    void GiveWay(Sender);

    Ref<engine::Body> rigidBody;
    bool m_spawned = false, carControllerInit = false;
    std::optional<engine::Subscription> fireAction;  // while the player drives it

    const game::TruckAsset* m_spawnTruckAsset = nullptr;  // only on the peer that spawns it
    game::TruckAsset builtFrom;                           // the controller points to it
    engine::Bytes m_cachedSpawnPayload, m_pendingSpawnPayload;
    int m_appliedSpawnRevision = 0;
    double m_nextSpawnPayloadRequestTime = 0;
    std::vector<Ref<engine::Renderer>> m_preSpawnedHiddenRenderers;

    std::vector<engine::Subscription> damageHooks;            // on the authority
    std::vector<TruckSpawnPayload::Failure> waitingFailures;  // until there is a rig to break
    std::vector<int> wheelsToDestroy;                         // corners
    uint32_t m_liveHitsConsumed = 0, m_liveBreaksConsumed = 0, m_liveEpochSeen = 0;

    Follower follower;
    int m_lastSeenTeleportTick = -1;
};

}  // namespace MultiplayerFusion
