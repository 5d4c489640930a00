// The trucks of a scripted match. Each peer watches those that it simulates, and tells the host; the host checks who says so.
#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/scene/scene_object.h"
#include "game/driving/hud/drive_hud.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/course/triggers.h"
#include "game/modes/levels/scripted/scripted_runner.h"
#include "game/modes/match/scripted/scripted_runner.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/run/player_truck.h"
#include "game/run/scripts/mod_system.h"
#include "game/run/scripts/trucks.h"

using namespace engine;

namespace game {

using Runner = ScriptedMultiplayerRunner;

static constexpr double kBetweenHits = TruckNews::OneHitLasts, kBetweenEvents = 0.25, kBetweenHealth = 0.25;  // seconds
static constexpr int kHealthStep = 5;  // the least change that is reported; full health is 255
static constexpr std::size_t kLongestTrick = 64;

// ---- Which there are

NetworkTruck* Runner::TruckOf(int slot) const {
    if (slot < 0 || slot >= ParticipantCap) return nullptr;
    const Participant one = netParticipants_[slot];
    const NetworkEntity* const entity =
        one.Has(Participant::Bot) ? NetworkEntity::GetEntity(one.bot) : NetworkPlayer::GetPlayer(one.player);
    NetworkTruck* const truck = entity ? entity->Truck() : nullptr;
    return truck && truck->IsNetworkStateReady() && truck->carController ? truck : nullptr;
}

// A player's truck was already in the room before the match, so only its player can tell when it has come to its place here.
bool Runner::AreTrucksReady() const {
    for (int slot = 0; slot < ParticipantCap; slot++) {
        const Participant one = netParticipants_[slot];
        const NetworkTruck* const truck = TruckOf(slot);
        if (one.IsEmpty() ||
            (truck && truck->carController->isInit && (one.Has(Participant::Bot) || truck->netInitialPositionSet)))
            continue;
        return false;
    }
    return true;
}

void Runner::FindTrucks() {
    for (int slot = 0; slot < ParticipantCap; slot++) {
        Seen& seen = seen_[std::size_t(slot)];
        NetworkTruck* const truck = TruckOf(slot);
        if (truck == seen.truck.Get()) continue;
        const int reset = truck ? 0 : seen.resetSeq;
        seen = {};
        seen.resetSeq = reset;
        seen.truck = truck;
        if (!truck) continue;
        seen.object = &truck->carController->GetObject();
        if (IsMine() && IsLive())  // this truck has only appeared after the start
            untold_.push_back([object = seen.object] {
                if (object) ModSystem::RaiseTruckSpawned(object.Get());
            });
    }
}

TruckList Runner::All() const {
    TruckList all;
    for (int slot = 0; slot < ParticipantCap; slot++)
        if (const Seen& seen = seen_[std::size_t(slot)]; seen.object && !netParticipants_[slot].Has(Participant::Away))
            all.push_back(seen.object.Get());
    return all;
}

TruckList Runner::Players() const {
    TruckList players;
    for (const Truck truck : All())
        if (!netParticipants_[SlotOf(truck)].Has(Participant::Bot)) players.push_back(truck);
    return players;
}

// ---- On each peer, each frame

void Runner::UpdateTrucks() {
    const bool plays = netStage_ == ScriptedStage::PLAYING;
    for (int slot = 0; slot < ParticipantCap; slot++) {
        Seen& seen = seen_[std::size_t(slot)];
        if (!seen.truck || !seen.truck->carController->isInit) continue;
        const Participant one = netParticipants_[slot];
        Trucks::LocalSetGravityScale(seen.object.Get(), 1 + float(one.extraGravityPercent) / 100);
        if (!seen.truck->IsMine()) {
            seen.news.reset();
            continue;
        }
        if (std::exchange(seen.resetSeq, netResetSeq_) != netResetSeq_) ResetTruck(slot, *seen.truck);
        if (one.Has(Participant::Away)) {  // nobody drives it any more, so nothing that happens to it counts
            seen.news.reset();
            continue;
        }
        if (!seen.news) ListenTo(slot, *seen.truck);
        const int8_t held[] = {one.throttle, one.brake, one.steer, one.rearSteer};
        for (int axis = 0; axis < 4; axis++)
            TruckInput::LocalSet(
                seen.object.Get(), DriveAxis(axis),
                plays && (one.inputHeld >> axis & 1) ? std::optional(float(held[axis]) / 127) : std::nullopt);
        TellHealth(slot, *seen.truck);
    }
    if (IsMine()) DriveBots();
}

void Runner::ResetTruck(int slot, NetworkTruck& truck) {
    Seen& seen = seen_[std::size_t(slot)];
    seen.checkpoints.clear();
    seen.finished = seen.toldWrecked = false;
    seen.toldHealth = 255;
    truck.rpcRepairTruck();
    const RunPlace::Pose place = places_->SpawnPose(slot, Count());
    truck.MoveViaController(place.position, place.rotation, false, true);
}

void Runner::ListenTo(int slot, NetworkTruck& truck) {
    seen_[std::size_t(slot)].news = std::make_unique<TruckNews>(
        *truck.carController,
        [this, slot](TruckEvent event, int a, int b, const std::string& text) { Tell(slot, event, a, b, text); },
        [this, slot](SceneObject& by, float impact) { TellHit(slot, &by, impact); });
}

void Runner::ListenToCourse() {
    course_.push_back(CheckpointTrigger::onHit.Add([this](Transform& checkpoint, Collider& by) {
        const int slot = SlotOf(&by.GetObject());
        if (slot < 0 || !netRunning_) return;
        Seen& seen = seen_[std::size_t(slot)];
        if (!seen.truck->IsMine() || std::ranges::count(seen.checkpoints, &checkpoint)) return;
        seen.checkpoints.push_back(&checkpoint);
        Tell(slot, TruckEvent::Checkpoint, int(seen.checkpoints.size()), 0, "");
    }));
    course_.push_back(FinishTrigger::onHit.Add([this](Collider& by) {
        const int slot = SlotOf(&by.GetObject());
        if (slot < 0 || !netRunning_) return;
        Seen& seen = seen_[std::size_t(slot)];
        if (seen.truck->IsMine() && !std::exchange(seen.finished, true)) Tell(slot, TruckEvent::Finish, 0, 0, "");
    }));
}

void Runner::DriveBots() {
    constexpr double kBetweenDecisions = 0.1;
    for (int slot = 0; slot < ParticipantCap; slot++) {
        Seen& seen = seen_[std::size_t(slot)];
        const Participant one = netParticipants_[slot];
        if (!one.Has(Participant::Bot) || !seen.truck || !seen.truck->IsMine() || !seen.truck->carController->isInit)
            continue;
        const bool drives = netStage_ == ScriptedStage::PLAYING && netRunning_ && !one.Has(Participant::Eliminated);
        if (!drives) {
            seen.computer.reset();
            seen.truck->DriveAsBot(0, 0, true);
            continue;
        }
        if (!seen.computer) {
            std::vector<Ref<TruckRoot>> rivals;
            for (int other = 0; other < ParticipantCap; other++)
                if (const Seen& rival = seen_[std::size_t(other)];
                    other != slot && rival.truck && !netParticipants_[other].Has(Participant::Eliminated))
                    rivals.push_back(rival.truck->carController);
            seen.computer = std::make_shared<InputAIRumble>(std::move(rivals), nullptr);
            seen.truck->carController->trickController->Enable();
        }
        if (Time::Now() < seen.nextAIUpdate) continue;
        seen.nextAIUpdate = Time::Now() + kBetweenDecisions;
        seen.computer->ManualAIUpdate(*seen.truck->carController);
        seen.truck->DriveAsBot(seen.computer->throttle, seen.computer->steering, seen.computer->braking > 0.5f);
    }
}

// ---- Telling the host

void Runner::Tell(int slot, TruckEvent event, int a, int b, const std::string& text) {
    Seen& seen = seen_[std::size_t(slot)];
    if (!Network() || !seen.truck || !seen.truck->IsMine()) return;
    if (event >= TruckEvent::TrickStarted) {
        double& next = seen.nextEvent[std::size_t(event)];
        if (Time::Now() < next) return;
        next = Time::Now() + kBetweenEvents;
    }
    if (IsMine()) RecordEvent(slot, event, a, b, text);
    else rpcReportEvent_(slot, uint8_t(event), a, b, text.substr(0, kLongestTrick), netResetSeq_);
}

void Runner::TellHit(int victim, Truck by, float impact) {
    Seen& seen = seen_[std::size_t(victim)];
    const int attacker = SlotOf(by);
    if (!Network() || attacker < 0 || attacker == victim || netParticipants_[attacker].Has(Participant::Away) ||
        Time::Now() < seen.nextHit || !seen.truck || !seen.truck->IsMine())
        return;
    seen.nextHit = Time::Now() + kBetweenHits;
    if (seen.computer) seen.computer->OnHitBy(Trucks::Car(by));
    if (IsMine()) RecordHit(victim, attacker, impact);
    else rpcReportHit_(victim, attacker, impact, netResetSeq_);
}

void Runner::TellHealth(int slot, const NetworkTruck& truck) {
    Seen& seen = seen_[std::size_t(slot)];
    const auto health = uint8_t(std::lround(Trucks::LocalHealth(&truck.carController->GetObject()) * 255));
    const bool wrecked = Trucks::LocalIsWrecked(&truck.carController->GetObject());
    if (IsMine()) return RecordHealth(slot, health, wrecked);
    if (Time::Now() < seen.nextHealth) return;
    if (wrecked == seen.toldWrecked && std::abs(health - seen.toldHealth) < kHealthStep) return;
    seen.nextHealth = Time::Now() + kBetweenHealth;
    seen.toldHealth = health;
    seen.toldWrecked = wrecked;
    rpcReportHealth_(slot, health, wrecked, netResetSeq_);
}

// ---- What the host hears

// Players' reports are believed only about their own truck, and only if they were made after it was last put back.
bool Runner::Owns(Sender sender, int slot, int resetSeq) const {
    return IsReady() && resetSeq == netResetSeq_ && slot >= 0 && slot < ParticipantCap && sender.player &&
           netParticipants_[slot].player == sender.player;
}

// Events that scripts can't handle in time wait, and are dropped in the end, whoever sent them. So nobody may send more than
// an honest game does.
bool Runner::IsTooMuch(int slot) {
    constexpr int kMost = 60;  // reports a second; an honest game sends fewer, even with many tricks and hits
    Seen& seen = seen_[std::size_t(slot)];
    if (Time::Unscaled() >= seen.nextReports) seen.nextReports = Time::Unscaled() + 1, seen.reports = 0;
    return ++seen.reports > kMost;
}

bool Runner::Believes(Sender sender, int slot, int resetSeq) { return Owns(sender, slot, resetSeq) && !IsTooMuch(slot); }

void Runner::TakeHit(Sender sender, int victim, int attacker, float impact, int resetSeq) {
    constexpr float kHardest = 200;  // m/s
    if (Believes(sender, victim, resetSeq) && attacker >= 0 && attacker < ParticipantCap && attacker != victim &&
        impact >= 0)
        RecordHit(victim, attacker, std::min(impact, kHardest));
}

void Runner::TakeEvent(Sender sender, int slot, uint8_t event, int a, int b, std::string text, int resetSeq) {
    constexpr int kMost = 100'000'000;
    if (!Believes(sender, slot, resetSeq) || event >= uint8_t(TruckEvent::Count) || text.size() > kLongestTrick) return;
    RecordEvent(slot, TruckEvent(event), std::clamp(a, 0, kMost), std::clamp(b, 0, kMost), text);
}

void Runner::TakeHealth(Sender sender, int slot, uint8_t health, bool wrecked, int resetSeq) {
    if (Believes(sender, slot, resetSeq)) RecordHealth(slot, health, wrecked);
}

void Runner::TakeUiInput(Sender sender, int id, uint8_t kind, int number, float real, std::string text) {
    const int slot = SlotOf(sender.player);
    if (IsLive() && ui_ && (slot < 0 || !IsTooMuch(slot)))
        ui_->Take(sender.player, {id, InputKind(kind), number, real, std::move(text)});
}

void Runner::ResyncUi(Sender sender) {
    if (ui_) ui_->Resync(sender.player);
}

// On the host, scripts decide which controls they take. Other peers only report presses of these controls.
void Runner::TellTaps() {
    if (IsMine()) {
        const int blocked = started_ ? int(UIButtonDriveHud::BlockedTaps()) : 0;
        if (netBlockedTaps_ != blocked) netBlockedTaps_ = blocked;
        return;
    }
    UIButtonDriveHud::SetBlockedTaps(DriveControl(netBlockedTaps_.Get()));
    TruckInput::LateTick();  // called by hand, since no session does it here
    if (const int taps = int(TruckInput::LocalTaps()); taps && LocalSlot() >= 0) rpcTaps_(taps);
}

void Runner::TakeTaps(Sender sender, int controls) {
    if (const int slot = SlotOf(sender.player); slot >= 0) newTaps_[std::size_t(slot)] |= controls;
}

DriveControl Runner::Taps(Truck truck) const {
    const int slot = SlotOf(truck);
    return slot < 0              ? DriveControl()
           : slot == LocalSlot() ? TruckInput::LocalTaps()
                                 : DriveControl(taps_[std::size_t(slot)]);
}

void Runner::RecordHit(int victim, int attacker, float impact) {
    Change(victim, [&](Participant& one) {
        one.lastHitBy = attacker;
        one.lastHitTick = Network()->Session().Tick();
    });
    // m/s; scripts aren't told of weaker hits, since trucks side by side rub against each other all the time
    constexpr float kLightest = 2;
    if (!IsLive() || !netRunning_ || impact < kLightest) return;
    untold_.push_back([truck = seen_[std::size_t(victim)].object, by = seen_[std::size_t(attacker)].object, impact] {
        if (truck && by) ModSystem::RaiseTruckHit(truck.Get(), by.Get(), impact);
    });
}

void Runner::RecordEvent(int slot, TruckEvent event, int a, int b, const std::string& text) {
    if (!IsLive()) return;
    // tells scripts whether this truck is the first to finish, and so has won
    if (event == TruckEvent::Finish) a = std::exchange(finishResetSeq_, netResetSeq_) != netResetSeq_;
    untold_.push_back([truck = seen_[std::size_t(slot)].object, event, a, b, text] {
        if (truck) TruckNews::Raise(event, truck.Get(), a, b, text);
    });
}

void Runner::RecordHealth(int slot, uint8_t health, bool wrecked) {
    const Participant before = netParticipants_[slot];
    if (before.health == health && before.Has(Participant::Wrecked) == wrecked) return;
    Change(slot, [&](Participant& one) {
        one.health = health;
        one.Mark(Participant::Wrecked, wrecked);
    });
    if (wrecked && !before.Has(Participant::Wrecked) && IsLive())
        untold_.push_back([truck = seen_[std::size_t(slot)].object] {
            if (truck) ModSystem::RaiseTruckWrecked(truck.Get());
        });
}

// ---- What scripts ask and do

Truck Runner::LastHitBy(Truck truck) const {
    const int slot = SlotOf(truck);
    if (slot < 0) return nullptr;
    const Participant one = netParticipants_[slot];
    const NetworkSession& session = Network()->Session();
    const bool isRecent = double(session.Tick()) - one.lastHitTick <= session.Ticks(TruckNews::HitCountsFor);
    return isRecent && one.lastHitBy >= 0 && one.lastHitBy < ParticipantCap ? seen_[std::size_t(one.lastHitBy)].object.Get()
                                                                            : nullptr;
}

int Runner::Points(Truck truck) const { return SlotOf(truck) < 0 ? 0 : netParticipants_[SlotOf(truck)].points; }
bool Runner::IsEliminated(Truck truck) const {
    return SlotOf(truck) >= 0 && netParticipants_[SlotOf(truck)].Has(Participant::Eliminated);
}
float Runner::Health(Truck truck) const {
    return SlotOf(truck) < 0 ? 0 : float(netParticipants_[SlotOf(truck)].health) / 255;
}
bool Runner::IsWrecked(Truck truck) const {
    return SlotOf(truck) >= 0 && netParticipants_[SlotOf(truck)].Has(Participant::Wrecked);
}

void Runner::AffectTruck(Truck truck, TruckEffect effect, float amount) {
    const int slot = SlotOf(truck);
    const NetworkTruck* const target = slot < 0 ? nullptr : seen_[std::size_t(slot)].truck.Get();
    if (!IsMine() || !target || !target->Network()) return;
    if (target->IsMine()) TakeEffect(slot, uint8_t(effect), amount);
    else if (const PlayerRef owner = target->Network()->StateAuthority())
        rpcTruckEffect_.Send(owner, slot, uint8_t(effect), amount);
}

void Runner::TakeEffect(int slot, uint8_t effect, float amount) {
    NetworkTruck* const truck = IsReady() ? TruckOf(slot) : nullptr;
    if (!truck || !truck->IsMine()) return;
    if (TruckEffect(effect) == TruckEffect::Repair) truck->rpcRepairTruck();
    else if (TruckEffect(effect) == TruckEffect::Boost) Trucks::LocalBoost(&truck->carController->GetObject(), amount);
}

void Runner::Repair(Truck truck) { AffectTruck(truck, TruckEffect::Repair, 0); }
void Runner::Boost(Truck truck, float metresPerSecond) { AffectTruck(truck, TruckEffect::Boost, metresPerSecond); }

void Runner::Teleport(Truck truck, Vec3 position) {
    const int slot = SlotOf(truck);
    NetworkTruck* const target = slot < 0 ? nullptr : seen_[std::size_t(slot)].truck.Get();
    if (IsMine() && target && std::isfinite(Length(position)))
        target->MoveViaController(position + Vec3::Up(), Heading(target->GetTransform()), false, false);
}

void Runner::SetGravityScale(Truck truck, float scale) {
    if (!std::isfinite(scale)) return;
    Change(SlotOf(truck), [&](Participant& one) {
        one.extraGravityPercent = int16_t(std::lround((std::clamp(scale, 0.f, 5.f) - 1) * 100));
    });
}

void Runner::SetInput(Truck truck, DriveAxis axis, std::optional<float> value) {
    constexpr std::array kAxes{&Participant::throttle, &Participant::brake, &Participant::steer, &Participant::rearSteer};
    if (std::size_t(axis) >= kAxes.size()) return;
    const float held = std::isfinite(value.value_or(0)) ? std::clamp(value.value_or(0), -1.f, 1.f) : 0;
    Change(SlotOf(truck), [&](Participant& one) {
        const auto bit = uint8_t(1 << int(axis));
        one.inputHeld = uint8_t(value ? one.inputHeld | bit : one.inputHeld & ~bit);
        one.*kAxes[std::size_t(axis)] = int8_t(std::lround(held * 127));
    });
}

SceneObject* Runner::Spawn(SceneObject* original, Vec3 position, Quat rotation) {
    return world_.Spawn(original, position, rotation);
}
void Runner::Despawn(SceneObject* object) { world_.Despawn(object); }
void Runner::SetVisible(SceneObject* object, bool visible) { world_.SetVisible(object, visible); }
void Runner::SetGravity(float metresPerSecond2) {
    if (MayWrite()) world_.SetGravity(metresPerSecond2);
}

}  // namespace game
