#pragma once

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/net/session/call.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"
#include "game/modes/roam/bot_pilot.h"
#include "game/modes/roam/event_context.h"
#include "game/modes/roam/event_mode.h"
#include "game/modes/roam/event_overhead.h"
#include "game/modes/roam/event_visuals.h"

namespace game {

class NetworkBot;
class NetworkEntity;

// The events of a session, while all drive about freely. One at a time: announced, joined, counted down, played, its results
// shown. The host leads it from networked state alone, so that the next host goes on; all others follow that state.
// Source files: event_phases.cpp (the host's steps, and what each peer does at them), event_crew.cpp (who takes part, and
// bots), event_context.cpp (what the kinds of events see).
class FreeroamEvents final : public engine::NetworkBehaviour, public IFreeroamEventContext {
    template <class T> using Net = engine::Net<T>;
    using PlayerRef = engine::PlayerRef;
    using Sender = engine::Sender;
    using Type = FreeroamEventType;

public:
    static constexpr int kMaxBots = 8;
    static constexpr float kJoinReach = 14;  // metres from the centre
    static inline engine::Ref<FreeroamEvents> current;

    // ---- The host only, and only while there is no event
    void HostPlaceEvent(Type, Vec3);
    void HostPlaceDrawnEvent(Type, std::span<const Vec3> route);
    void HostLaunchEvent(Type);  // starts the event where the host is
    void HostSetBotFill(int);    // this and the next three may be called at any time
    void HostCycleFormation();
    void HostCycleDuration();
    void HostSetAutoRotation(bool);
    void HostSetPhaseSeconds(double);  // sets the time that is left in this phase, for testers
    bool IsEventHost() const { return IsMine(); }

    // ---- Any player
    void JoinActiveEvent();  // works as long as the event can be joined. If it is only announced, this happens once it can
    bool JoinsSoon() const { return joinsSoon_; }
    void LeaveActiveEvent();
    void FireWinnerFireworks();

    // ---- Any peer
    Type EventType() const { return netEventType_; }
    bool EventBeaconActive() const;
    bool HasRivals() const;        // whether there are other players or bots, if the host started an event now
    EventModeBase* CurrentMode();  // nullptr: there was no event yet
    bool AutoRotationEnabled() const { return netAutoRotationEnabled_; }
    int BotFill() const { return netBotFill_; }
    int RoundIndex() const { return netRoundIndex_; }
    int RoundTarget() const { return netRoundTarget_; }
    int JoinedCount() const;             // players and bots, without those who are out
    int CountHumanParticipants() const;  // players, also those who are out. Whoever leaves the event counts nowhere
    bool LocalIsParticipant() const;     // false as soon as the player is out
    bool EventTeleportLocked() const;
    std::vector<uint32_t> ConcealedTrucks() const;  // numbers of other players' trucks that neither compass nor map may show
    std::optional<EventParticipant> TryGetEventWinner() const { return TryGetParticipant(netEventWinnerSlot_); }
    bool HasWon(const EventParticipant&) const;  // also true for players who have as many points as the winner
    bool LocalIsWinner() const;
    bool IsLevel(const EventParticipant&, const EventParticipant&) const;  // whether the two share a place
    std::vector<EventParticipant> GetStandingsSnapshot() const;            // the best first

    engine::Event<> onPhaseChanged;  // raised on each peer after it has handled the change itself
    engine::Event<Vec3> onModeFx;    // raised with the place where something has happened in the event
    // Called with true when the player's truck must wait for the start, and with false after it.
    std::function<void(bool)> holdLocal;
    // Set while the host chooses a place, an event or another level. No event begins by itself then.
    bool hostIsChoosing = false;

    // ---- IFreeroamEventContext
    int CurrentTick() const override;
    double TickSeconds() const override;
    FreeroamEventPhase Phase() const override { return netEventPhase_; }
    int PhaseStartTick() const override { return netPhaseStartTick_; }
    int PhaseEndTick() const override { return netPhaseEndTick_; }
    Vec3 EventCenter() const override { return netEventCenter_; }
    float EventRadius() const override { return netEventRadius_; }
    void SetEventArea(Vec3 centre, float radius) override;
    Vec3 StartAnchor() const override { return netStartAnchor_; }
    FreeroamFormation Formation() const override { return netFormation_; }
    EventFormat Format() const override { return EventFormat::At(netDurationIndex_); }
    int StrokePointCount() const override { return std::clamp(netStrokeCount_.Get(), 0, kStrokePoints); }
    Vec3 StrokePoint(int index) const override;
    Vec3 PickRandomGroundPoint(float radius) const override;
    int GetModeData(int index) const override;
    void SetModeData(int index, int value) override;
    Vec3 GetModePoint(int index) const override;
    void SetModePoint(int index, Vec3) override;
    std::optional<EventParticipant> TryGetParticipant(int slot) const override;
    void SetParticipant(int slot, const EventParticipant&) override;
    int LocalSlot() const override { return SlotOfPlayer(LocalPlayer()); }
    std::string GetParticipantName(const EventParticipant&) const override;
    std::optional<EventTruck> TruckOf(const EventParticipant&) const override;
    NetworkTruck* TryGetParticipantTruck(const EventParticipant&) const override;
    void MoveTruck(const EventParticipant&, Vec3, Quat) override;
    engine::NetworkObject* SpawnObjective(const engine::SceneObject* from, Vec3, Quat = {}) override;
    engine::NetworkObject* TryGetObjective(int index) const override;
    int ObjectiveCount() const override { return netObjectiveIds_.size(); }
    void DespawnAllObjectives() override;
    void SendModeAction(uint8_t action, int argument = 0) override;
    void BroadcastModeFx(uint8_t code, Vec3 at, int a = 0, int b = 0) override;

    void OnSpawned() override;
    void OnTick() override;
    void OnPhysics() override;
    void OnLateUpdate() override;
    void OnDespawned(bool stillConnected) override;
    static void Describe(engine::Type<FreeroamEvents>&);

private:
    enum class Notice : uint8_t { Starting, NeedsRival, NobodyJoined, RoundWon, Won, Ended };

    PlayerRef LocalPlayer() const;

    // event_phases.cpp
    void EnsureMode();
    bool MayBegin(Type);
    void BeginEvent(Type);
    void SetPhase(FreeroamEventPhase, double seconds);
    double ComputeActiveSeconds() const;
    void StepIdle();
    bool VisitBeacon();
    void StepJoining();
    void StepActive();
    void BeginNextRound();
    void Finish();
    void EndEventToCooldown();
    int ComputeWinner() const;
    int ComputeWinnerByWins() const;
    int FirstOf(const Slots&, bool byWins) const;
    void ReactToPhase();
    void WithdrawInvitation();
    void TeleportToStart();
    void PostResult() const;
    void SayNotice(Notice, Type, std::string name, int round);

    // event_crew.cpp
    int SlotOfPlayer(PlayerRef) const;  // -1: none
    void AddHuman(PlayerRef);
    void ProximityJoin();
    void ReconcilePresence();
    void RememberNames();
    void KeepAtStart(bool);
    void RequestJoin(Sender);
    void RequestLeave(Sender);
    int MissingBots() const;
    void SpawnBot();
    void DriveBots();
    void RemoveSpareBots();

    // event_context.cpp

    // The real name. GetParticipantName gives it as this player may see it.
    std::string KnownNameOf(const EventParticipant&) const;
    void TakeModeAction(Sender, uint8_t action, int argument);
    void TakeModeFx(uint8_t code, Vec3 at, int a, int b);
    void SyncModeVisuals();
    void TakeWinnerFireworks(Sender);

    Net<FreeroamEventPhase> netEventPhase_{this};
    Net<FreeroamEventType> netEventType_{this};
    Net<int> netPhaseStartTick_{this}, netPhaseEndTick_{this};
    Net<bool> netAutoRotationEnabled_{this};
    Net<Vec3> netEventCenter_{this};
    Net<float> netEventRadius_{this};
    Net<int> netEventWinnerSlot_{this};  // -1: none
    Net<int> netBotFill_{this};
    Net<FreeroamFormation> netFormation_{this};
    Net<int> netDurationIndex_{this}, netRoundIndex_{this}, netRoundTarget_{this};
    Net<Vec3> netStartAnchor_{this};
    engine::NetArray<EventParticipant, kParticipants> netParticipants_{this};
    engine::NetList<engine::NetworkId, kObjectives> netObjectiveIds_{this};
    engine::NetArray<int, kModeData> netModeData_{this};
    engine::NetArray<engine::Milli<Vec3>, kModePoints> netModePoints_{this};
    Net<int> netStrokeCount_{this};
    engine::NetArray<engine::Milli<Vec3>, kStrokePoints> netStrokePoints_{this};

    engine::Remote<> rpcRequestJoinEvent_{this, engine::From::Anyone, engine::To::Authority, &FreeroamEvents::RequestJoin};
    engine::Remote<> rpcRequestLeaveEvent_{this, engine::From::Anyone, engine::To::Authority, &FreeroamEvents::RequestLeave};
    engine::Remote<uint8_t, int> rpcModeAction_{this, engine::From::Anyone, engine::To::Authority,
                                                &FreeroamEvents::TakeModeAction};
    engine::Remote<uint8_t, Vec3, int, int> rpcModeFx_{this, engine::From::Authority, engine::To::All,
                                                       &FreeroamEvents::TakeModeFx};
    engine::Remote<> rpcWinnerFireworks_{this, engine::From::Anyone, engine::To::All, &FreeroamEvents::TakeWinnerFireworks};
    engine::Remote<Notice, FreeroamEventType, std::string, int> rpcNotice_{this, engine::From::Authority, engine::To::All,
                                                                           &FreeroamEvents::SayNotice};

    // Only for this peer
    std::unique_ptr<EventModeBase> mode_;
    double roomForFx_ = 60, lastFx_ = 0;
    FreeroamEventType modeType_ = FreeroamEventType::None, visualsType_ = FreeroamEventType::None;
    std::unique_ptr<EventModeVisuals> visuals_;
    std::unique_ptr<EventOverheadIndicators> overhead_;
    FreeroamEventPhase lastSeenPhase_ = FreeroamEventPhase::Idle;
    bool joinsSoon_ = false;
    bool wasHost_ = false, held_ = false, keepsAtStart_ = false;
    bool isSetUp_ = false;  // this host has prepared the event, and only bots are missing
    std::array<BotPilot, kParticipants> pilots_;
    std::array<engine::NetText<32>, kParticipants> names_;  // names of human participants, by place
    std::string invitation_;                                // the event's invitation in the chat, as long as it is valid
    double lastFireworks_ = -engine::kInfinity, refusedAt_ = -engine::kInfinity;
};

}  // namespace game
