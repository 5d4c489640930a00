// What the kinds of events see of the session, and what each peer shows of them.
#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/fireworks.h"
#include "game/modes/roam/freeroam_events.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/world_entry.h"

using namespace engine;

namespace game {

bool IFreeroamEventContext::IsLocal(const EventParticipant& participant) const {
    const auto own = TryGetLocalParticipant();
    return own && own->SameAs(participant);
}

int IFreeroamEventContext::Slots::From(int slot) const {
    for (; slot < kParticipants; slot++) {
        const auto one = context.TryGetParticipant(slot);
        if (one && one->Has(Flag::Joined) && !one->IsAway() && (includeEliminated || !one->Has(Flag::Eliminated))) break;
    }
    return slot;
}

// ---- Its life

void FreeroamEvents::OnSpawned() {
    current = this;
    if (!IsMine()) return;
    // As many bots as a player alone needs to have fun.
    constexpr int kBots = 4;
    constexpr double kUntilFirst = 40;
    netEventWinnerSlot_ = -1;
    netBotFill_ = kBots;
    // No automatic events in worlds, since players there want to build
    netAutoRotationEnabled_ = !BuildServerSession::TryGetWorldId(&Network()->Session());
    netPhaseEndTick_ = In(kUntilFirst);
}

void FreeroamEvents::OnDespawned(bool) {
    visuals_.reset(), overhead_.reset();
    visualsType_ = Type::None;
    KeepAtStart(false);
    if (std::exchange(held_, false) && holdLocal) holdLocal(false);
    if (current == this) current = nullptr;
}

void FreeroamEvents::OnLateUpdate() {
    if (!Network()) return;
    ReactToPhase();
    RememberNames();
    KeepAtStart(Phase() == FreeroamEventPhase::Countdown);
    SyncModeVisuals();
    if (visuals_) visuals_->Frame(Time::Delta());
    if (!NetworkTruck::local) overhead_.reset();  // the signs over trucks go with the level when it is unloaded
    else if (!overhead_) overhead_ = std::make_unique<EventOverheadIndicators>(*this);
    if (overhead_) overhead_->Frame(Time::Delta());
}

void FreeroamEvents::OnPhysics() {
    if (Network() && visuals_) visuals_->OnPhysics(Time::Delta());
}

void FreeroamEvents::SyncModeVisuals() {
    const bool shown = Phase() != FreeroamEventPhase::Idle && Phase() != FreeroamEventPhase::Cooldown;
    const Type wanted = shown ? netEventType_.Get() : Type::None;
    if (std::exchange(visualsType_, wanted) == wanted) return;
    visuals_.reset();
    EventModeBase* const mode = wanted == Type::None ? nullptr : CurrentMode();
    if (mode) visuals_ = mode->MakeVisuals();
    if (visuals_) visuals_->Begin(*this, "FreeroamModeVisuals_" + std::string(FreeroamEventCatalog::MemberName(wanted)));
}

// ---- Time and place

PlayerRef FreeroamEvents::LocalPlayer() const { return Network() ? Network()->Session().Local() : PlayerRef(); }
int FreeroamEvents::CurrentTick() const { return Network()->Session().Tick(); }
double FreeroamEvents::TickSeconds() const { return Network()->Session().TickSeconds(); }

void FreeroamEvents::SetEventArea(Vec3 centre, float radius) {
    if (IsMine()) netEventCenter_ = centre, netEventRadius_ = radius;
}

Vec3 FreeroamEvents::StrokePoint(int index) const {
    return index >= 0 && index < StrokePointCount() ? netStrokePoints_[index] : Vec3();
}

Vec3 FreeroamEvents::PickRandomGroundPoint(float radius) const {
    const TruckRoot* const own = NetworkTruck::LocalCarController();
    const Vec3 anchor = netStartAnchor_;
    const Vec3 base = anchor != Vec3() || !own ? anchor : own->GetTransform().Position();
    constexpr int kTries = 6;
    constexpr float kRoom = 15;  // metres around whoever stands still, as far as the largest zone reaches that pays for that
    Vec3 point = base;
    for (int i = 0; i < kTries; i++) {
        point = Ground::Random(base, radius).value_or(base);
        if (!IsActive() || !EventModeBase::SomebodyWaits(*this, point, kRoom)) break;
    }
    return point;
}

// ---- An event's own numbers

static bool Within(int index, int count) { return index >= 0 && index < count; }

int FreeroamEvents::GetModeData(int index) const { return Within(index, kModeData) ? netModeData_[index] : 0; }
void FreeroamEvents::SetModeData(int index, int value) {
    if (IsMine() && Within(index, kModeData)) netModeData_.Set(index, value);
}
Vec3 FreeroamEvents::GetModePoint(int index) const { return Within(index, kModePoints) ? netModePoints_[index] : Vec3(); }
void FreeroamEvents::SetModePoint(int index, Vec3 point) {
    if (IsMine() && Within(index, kModePoints)) netModePoints_.Set(index, point);
}

// ---- Participants

std::optional<EventParticipant> FreeroamEvents::TryGetParticipant(int slot) const {
    if (!Network() || !Within(slot, kParticipants)) return {};
    const EventParticipant one = netParticipants_[slot];
    return one.IsEmpty() ? std::nullopt : std::optional(one);
}

void FreeroamEvents::SetParticipant(int slot, const EventParticipant& record) {
    if (IsMine() && Within(slot, kParticipants)) netParticipants_.Set(slot, record);
}

std::string FreeroamEvents::KnownNameOf(const EventParticipant& one) const {
    if (one.IsBot()) return NetworkEntity::KnownNameOr(NetworkEntity::GetEntity(one.entity), EventText("bot", "Bot"));
    const int slot = SlotOfPlayer(one.player);
    if (slot >= 0 && !names_[std::size_t(slot)].empty()) return names_[std::size_t(slot)].Text();
    return NetworkEntity::KnownNameOr(NetworkPlayer::GetPlayer(one.player), EventText("player", "Player"));
}

std::string FreeroamEvents::GetParticipantName(const EventParticipant& one) const {
    return NetworkEntity::DisplayName(KnownNameOf(one));
}

NetworkTruck* FreeroamEvents::TryGetParticipantTruck(const EventParticipant& one) const {
    if (one.IsEmpty()) return nullptr;
    const NetworkEntity* const entity =
        one.IsBot() ? NetworkEntity::GetEntity(one.entity) : NetworkPlayer::GetPlayer(one.player);
    return entity && entity->Network() ? entity->Truck() : nullptr;
}

std::optional<EventTruck> FreeroamEvents::TruckOf(const EventParticipant& one) const {
    const NetworkTruck* const truck = TryGetParticipantTruck(one);
    if (!truck) return {};
    const Body* const body = truck->Get<Body>();
    return EventTruck{.position = truck->GetTransform().Position(),
                      .rotation = truck->GetTransform().Rotation(),
                      .velocity = body ? body->Velocity() : Vec3(),
                      .moves = truck->Moves(),
                      .tricks = {truck->changedTotalScore, truck->longestJump, truck->highestJump, truck->bestMultiplier,
                                 truck->bestComboScore, truck->currentMultiplier},
                      .object = &truck->GetObject()};
}

void FreeroamEvents::MoveTruck(const EventParticipant& one, Vec3 where, Quat heading) {
    if (NetworkTruck* const truck = IsMine() ? TryGetParticipantTruck(one) : nullptr)
        truck->MoveViaController(where, heading, false, false);
}

bool FreeroamEvents::HasWon(const EventParticipant& one) const {
    const auto winner = TryGetEventWinner();
    return winner && IsLevel(one, *winner);
}

bool FreeroamEvents::LocalIsWinner() const {
    const auto self = TryGetLocalParticipant();
    return self && HasWon(*self);
}

// ---- Things

NetworkObject* FreeroamEvents::SpawnObjective(const SceneObject* from, Vec3 where, Quat rotation) {
    if (!IsMine() || !from || ObjectiveCount() >= kObjectives) return nullptr;
    NetworkSession& session = Network()->Session();
    NetworkObject& object = session.Spawn(*from, where, rotation, session.Local());
    netObjectiveIds_.Add(object.Id());
    return &object;
}

NetworkObject* FreeroamEvents::TryGetObjective(int index) const {
    return Network() && Within(index, ObjectiveCount()) ? Network()->Session().Find(netObjectiveIds_[index]) : nullptr;
}

void FreeroamEvents::DespawnAllObjectives() {
    if (!IsMine()) return;
    for (int i = 0; i < ObjectiveCount(); i++)
        if (NetworkObject* const object = TryGetObjective(i)) Network()->Session().Despawn(*object);
    netObjectiveIds_.Clear();
}

// ---- Messages

void FreeroamEvents::SendModeAction(uint8_t action, int argument) {
    if (Network() && Phase() != FreeroamEventPhase::Idle) rpcModeAction_(action, argument);
}

void FreeroamEvents::TakeModeAction(Sender sender, uint8_t action, int argument) {
    EnsureMode();
    if (const int slot = SlotOfPlayer(sender.player); slot >= 0 && mode_)
        mode_->OnParticipantAction(*this, slot, action, argument);
}

void FreeroamEvents::BroadcastModeFx(uint8_t code, Vec3 at, int a, int b) {
    if (IsMine()) rpcModeFx_(code, at, a, b);
}

// The host may be a changed game, and each effect takes time, so only so many are shown.
void FreeroamEvents::TakeModeFx(uint8_t code, Vec3 at, int a, int b) {
    constexpr double kMostAtOnce = 60, kMostASecond = 30;
    const double now = Time::Unscaled();
    roomForFx_ = std::min(roomForFx_ + (now - lastFx_) * kMostASecond, kMostAtOnce), lastFx_ = now;
    if (roomForFx_ < 1) return;
    roomForFx_--;
    if (visuals_) visuals_->OnModeFx(code, at, a, b);
    onModeFx.Raise(at);
}

// ---- The winner's fireworks

void FreeroamEvents::FireWinnerFireworks() {
    if (Network() && Phase() == FreeroamEventPhase::Results && LocalIsWinner()) rpcWinnerFireworks_();
}

void FreeroamEvents::TakeWinnerFireworks(Sender sender) {
    constexpr double kBetween = 2;
    auto winner = TryGetEventWinner();
    if (Phase() != FreeroamEventPhase::Results || !winner) return;
    if (!winner->IsBot() || sender.player != Network()->StateAuthority())
        winner = TryGetParticipant(SlotOfPlayer(sender.player));
    if (!winner || !HasWon(*winner)) return;
    const NetworkTruck* const truck = TryGetParticipantTruck(*winner);
    if (!truck || Time::Unscaled() - lastFireworks_ < kBetween) return;
    lastFireworks_ = Time::Unscaled();
    WinnerFireworks::Volley(truck->GetTransform().Position());
}

void FreeroamEvents::Describe(engine::Type<FreeroamEvents>& t) {
    t.Name("MultiplayerFusion.FreeroamEvents").Base<NetworkBehaviour>();
}

}  // namespace game
