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
#include "game/multiplayer/session/answer_limit.h"
#include "game/multiplayer/truck/follower.h"

namespace engine {
class Body;
class Renderer;
}  // namespace engine
namespace game {
class TruckRoot;
class DamageTarget;

class NetworkEntity;
struct ReliableDataSet;

// Keeps a truck the same on all peers of a session. Every chassis has this component; without a session it does nothing.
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
    static inline Ref<NetworkTruck> local;  // the truck that the player drives
    static game::TruckRoot* LocalCarController();
    static inline constinit engine::Event<NetworkTruck&> onTruckSpawnedAction,
        onTruckDespawningAction;  // raised when a truck has been built, and just before it goes
    // Raised with the truck's owner
    static inline constinit engine::Event<PlayerRef> onTruckInitializedAction, onTruckDespawnedAction;
    static inline constinit engine::Event<> onStateAuthorityChangedAction;
    static void ResetState();  // called when a session ends. Removes all listeners of these events

    // ---- State that the authority writes ----
    Net<PlayerRef> ownerPlayerRef{this};  // nobody: the truck belongs to a bot
    Net<NetworkId> ownerEntityId{this};
    Net<PlayerRef> driverPlayerRef{this};
    Net<NetworkId> driverEntityId{this};
    Net<int> truckRevision{this};  // counts changes of its looks and parts, see TruckSpawnPayload
    Net<float> throttle{this}, steering{this}, handbrake{this}, rearSteering{this}, braking{this};
    Net<bool> clutchDisengaged{this};
    Net<Vec3> networkVelocity{this}, networkAngularVelocity{this}, networkPosition{this};
    Net<Quat> networkRotation{this};
    Net<bool> netInitialPositionSet{this};             // whether a match has put the truck at its start
    Net<int> teleportTick{this};                       // counts how often the truck was placed: copies then jump there
    engine::NetArray<TruckHit, 64> netLiveHits{this};  // a ring buffer: hit number n is at n modulo 64
    Net<uint32_t> netLiveHitTotal{this}, netDamageEpoch{this};  // the number of hits so far; the number of repairs so far
    engine::NetArray<uint32_t, 16> netLiveBreaks{this};         // a ring of the pieces that fell off: part << 20 | piece
    Net<uint32_t> netLiveBreakTotal{this};
    Net<int> changedTotalScore{this, &Self::OnScoreChanged};
    Net<float> longestJump{this}, highestJump{this};
    Net<uint8_t> bestMultiplier{this};
    Net<int> bestComboScore{this};
    Net<uint8_t> currentMultiplier{this};

    // ---- On this peer ----
    Ref<game::TruckRoot> carController;  // set from the spawn on
    int truckOID = 0;
    std::string truckName;

    bool IsNetworkStateReady() const { return spawned_ && Network(); }
    bool IsTruckBuilt() const { return carControllerInit_; }
    bool IsSuperseded() const;  // its player has come back, and has another one now
    bool IsOwnedByLocalPlayer() const { return ownerPlayerRef.Get() == LocalPlayer(); }
    bool IsDrivenByLocalPlayer() const;
    int Moves() const;  // teleportTick, and one more if the truck was placed since that was written

    // ---- Building ----
    void PrepareSpawn(const NetworkEntity& owner, const TruckAsset&, int revision);
    std::optional<TruckSpawnPayload> TryGetCachedSpawnPayload() const;

    // ---- Driving ----
    void RequestDriver(const NetworkEntity*);  // nullptr: nobody
    void RequestClearDriver() { RequestDriver(nullptr); }
    void DriveAsBot(float throttle, float steering, bool brake);  // call this and the next function on the authority
    void ResetControlOnTurnEnd();

    // ---- Placing. The authority moves the truck; it obeys the session's leader, and the truck's owner and driver ----
    void MoveViaController(Vec3, Quat, bool kinematicAfterMove, bool seatOnGround);
    void SeedNetworkPose(Vec3, Quat);

    // ---- On this peer alone ----
    void SetKinematic(bool);
    void ClearForces();
    void Respawn();

    // ---- Damage. It happens on the authority, and all other peers repeat it ----
    bool canRepair = false;
    void SetUpRepair();  // sets canRepair
    Remote<> rpcRepairTruck{this, From::Authority, To::All, &Self::RepairAll};
    void Repair(bool failuresOnly);  // repairs it on this peer only
    std::vector<TruckHit> CurrentDamageHits() const;

    // ---- Tricks ----
    struct TrickStats {
        int total = 0;
        float longestJump = 0, highestJump = 0;
        uint8_t bestMultiplier = 0;
        int bestComboScore = 0;
        uint8_t currentMultiplier = 0;
    };
    engine::Event<PlayerRef> onScoreUpdatedAction;  // raised with the player who drives the truck
    int TotalScore() const { return changedTotalScore; }
    void ToggleSetTrickStats(bool on);  // while it is on, the driver's peer sends the score twice a second
    void SetNetworkedTrickStats();
    void SetTrickStats(const TrickStats&);
    void OnRespawn();  // call it after a respawn: the driver loses the running combo

    void RPC_RequestTruckSwitch();  // replaces this truck with the one that its owner has chosen in the meantime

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

    Remote<NetworkId, PlayerRef> rpcRequestSetDriver_{this, From::Anyone, To::Authority, &Self::SetDriver};
    Remote<> rpcRequestSpawnPayload_{this, From::Anyone, To::One, &Self::AnswerAsAuthority};
    Remote<int> rpcRequestSpawnPayloadFromPeers_{this, From::Anyone, To::Others, &Self::AnswerAsPeer};
    Remote<DriverInput> rpcSubmitDriverInput_{this, From::Anyone, To::Authority, &Self::TakeDriverInput};
    Remote<bool> rpcTruckAction_{this, From::Anyone, To::Others, &Self::PlayAction};
    Remote<> rpcRequestTruckSwitchInternal_{this, From::Anyone, To::Authority, &Self::GiveWay};
    Remote<TrickStats> rpcSubmitTrickStats_{this, From::Anyone, To::Authority, &Self::TakeTrickStats};
    Remote<Vec3, Quat, bool, bool> rpcMoveViaController_{this, From::Anyone, To::Authority, &Self::PerformMoveViaController};

    Remote<> rpcDropTarp_{this, From::Authority, To::Others, &Self::DropTarp};
    Remote<uint8_t> rpcRemoveWheel_{this, From::Authority, To::All, &Self::RemoveWheel};
    Remote<uint8_t, int> rpcTruckFailure_{this, From::Authority, To::All, &Self::Fail};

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
    void SetDriver(Sender, NetworkId entity, PlayerRef driver);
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
    bool Obeys(Sender) const;
    void PerformMoveViaController(Sender, Vec3, Quat, bool kinematicAfterMove, bool seatOnGround);

    // damage.cpp
    engine::List<DamageTarget*> DamageTargets() const;
    void SetupDamage(const TruckSpawnPayload&);
    void SyncDamageAuthority();
    void SkipLiveDamage();
    void ConsumeLiveDamage();
    void DropTarp();
    void RemoveWheel(uint8_t corner);
    void Fail(uint8_t id, int param);
    void RepairAll();
    void RepairIfDue();
    void UpdateCachedFailures();
    void SaveDamage() const;

    // scores.cpp
    void OnScoreChanged() { onScoreUpdatedAction.Raise(driverPlayerRef); }
    void TakeTrickStats(Sender, TrickStats);
    void GiveWay(Sender);

    Ref<engine::Body> rigidBody_;
    bool spawned_ = false, carControllerInit_ = false;
    std::optional<engine::Subscription> fireAction_;  // only set while the player drives this truck

    const TruckAsset* spawnTruckAsset_ = nullptr;  // set only on the peer that has spawned the truck
    TruckAsset builtFrom_;                         // a member, since the controller keeps a pointer to it
    engine::Bytes cachedSpawnPayload_, pendingSpawnPayload_;
    std::string partsAskedFor_;
    engine::Task<> loadingParts_;
    int appliedSpawnRevision_ = 0;
    double nextSpawnPayloadRequestTime_ = 0;
    AnswerLimit answers_;
    std::vector<Ref<engine::Renderer>> preSpawnedHiddenRenderers_;

    std::vector<engine::Subscription> damageHooks_;            // used only on the authority
    std::vector<TruckSpawnPayload::Failure> waitingFailures_;  // failures to apply once the truck is built and repaired
    uint32_t liveHitsConsumed_ = 0, liveBreaksConsumed_ = 0, liveEpochSeen_ = 0;

    Follower follower_;
    int lastSeenTeleportTick_ = -1;
    double toldRespawn_ = -1;  // the truck's respawnTime when the others last heard of it

    bool repairWaits_ = false;
    double nextRepair_ = 0;  // the earliest time, by Time::Unscaled()
};

}  // namespace game
