#include "game/driving/tricks/trick_machine.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/crowd.h"
#include "game/driving/tricks/trick_settings.h"
#include "game/driving/tricks/tricks.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr float kOvertimeAt = 0.95f, kMostFuel = 1.3f;
static constexpr float comboKeepAliveSpeed = 5;  // m/s: faster, a combo is not banked

static std::unordered_map<int, TrickMachine*>& Library() {
    static std::unordered_map<int, TrickMachine*> library;  // by the collider's instance id
    return library;
}

std::vector<std::unique_ptr<Trick>> AllTricks(const TrickMachine& machine) {
    std::vector<std::unique_ptr<Trick>> all;
    const auto add = [&]<class T>(T* trick) { all.emplace_back(trick); };
    const auto flip = [&](std::string_view name) { all.push_back(NewFlip(name, machine)); };
    add(new TrickDamage);
    add(new TrickAir);
    add(new TrickSkyWheelie);
    add(new TrickSlapWheelie);
    add(new TrickWheelieJump);
    flip("BACK FLIP");
    flip("REVERSE BACK FLIP");
    flip("DOUBLE BACK FLIP");
    add(new TrickCyclone);
    add(new TrickLastResort);
    add(new TrickDrift);
    add(new TrickBicycle);
    flip("FRONT FLIP");
    flip("DOUBLE FORWARD FLIP");
    add(new TrickCorkscrew(machine));
    add(new TrickMoonwalk);
    add(new TrickStoppie);
    flip("TRIPLE BACK FLIP");
    flip("QUAD BACK FLIP");
    flip("TRIPLE FRONT FLIP");
    flip("QUAD FRONT FLIP");
    add(new TrickSave);
    add(new TrickBigAir);
    add(new TrickPogo);
    add(new TrickWalkIt);
    add(new TrickTransfer);
    add(new TrickPopper(TrickPopper::Reverse));
    add(new TrickPopper(TrickPopper::Forward));
    for (int i = 0; i < int(all.size()); i++) all[i]->Index = i;
    return all;
}

TrickMachine::TrickMachine(CarController& truck, float updateInterval, const Flame& flame)
    : Player(truck),
      UpdateInterval(updateInterval),
      Tricks(AllTricks(*this)),
      Damage(static_cast<TrickDamage&>(*Tricks[kDamageTrick])),
      flame(flame) {}

// Wheels that were torn off lie around for longer than their truck.
TrickMachine::~TrickMachine() {
    std::erase_if(Library(), [this](const auto& entry) { return entry.second == this; });
}

// ---- What the truck does

float TrickMachine::Speed() const { return Length(Player.chassis->Velocity()); }
float TrickMachine::ForwardSpeed() const { return Dot(Player.GetTransform().Forward(), Player.chassis->Velocity()); }
bool TrickMachine::TooSlowOrLow() const { return Speed() < 1 || PlayerPosition.y < -20; }

void TrickMachine::RefreshPlayerState() {
    const double now = Time::Now();
    const DamageController* damage = Player.damageController.Get();
    const auto down = [&](int wheel) {
        const Wheel* found = Player.allWheels[wheel].Get();
        return found && found->Enabled() && found->onGroundDown;
    };
    OnGroundFL = down(0), OnGroundFR = down(1), OnGroundRL = down(2), OnGroundRR = down(3);
    OnGroundWheels = OnGroundFL + OnGroundFR + OnGroundRL + OnGroundRR;
    OnGroundBody = OnGroundWheels < 4 && damage && damage->TouchesGround();
    AllWheelsOffGround = OnGroundWheels == 0 && (!damage || damage->destroyedWheels < 4);

    if (OnGroundFL && OnGroundFR) OnGroundFrontWheels = now;
    if (OnGroundRL && OnGroundRR) OnGroundRearWheels = now;
    if (!OnGroundFL && !OnGroundFR) InAirFrontWheels = now;
    if (!OnGroundRL && !OnGroundRR) InAirRearWheels = now;
    if (OnGroundWheels == 0) AllWheelsLastAirTime = now;
    if (!OnGroundBody) OnGroundBodyTime = now;
    if (OnGroundWheels <= 2 && !Since(OnGroundBodyTime, 1)) OffGroundBodyOn = now;

    PlayerPosition = Player.GetTransform().Position();
    PlayerAngularVelocity = Player.GetTransform().DirectionToLocal(Player.chassis->Spin());
}

void TrickMachine::ManualFastUpdate() {
    if (!isEnabled) return;
    RefreshPlayerState();
    for (const auto& trick : Tricks) trick->Update(*this);
}

void TrickMachine::ManualUpdate() {
    if (isEnabled) {
        RefreshPlayerState();
        if (OnGroundWheels == 0 && std::abs(Player.GetTransform().Up().y) > 0.95f) lastWheelsDown = Time::Now();
        WatchForLoss();
        AnnounceNext();
        BankWhenQuiet();
    }
    BurnFuel();
}

// ---- Losing and banking

// A truck that lies on its roof, and no longer tumbles, loses its combo after a while.
void TrickMachine::WatchForLoss() {
    const TrickSettings& settings = TrickSettings::Instance();
    const double now = Time::Now(), before = std::exchange(lastUpsideDownEval, now);
    const bool onRoof = Player.GetTransform().Up().y < -0.5f && (OnGroundBody || OnGroundWheels > 0);
    if (onRoof && settings.upsideDownTimeoutTime > 0 && Score >= 1) {
        lastUpsideDownCharge = now;
        const Vec3 spin = PlayerAngularVelocity;
        if (std::hypot(spin.x, spin.z) <= settings.upsideDownRecoveryAngularVelocity && before >= 0)
            upsideDownTime += float(now - before);
        if (upsideDownTime < settings.upsideDownTimeoutTime) return;
        CancelTrick();
        upsideDownTime = 0;
    } else if (Since(lastUpsideDownCharge, settings.upsideDownResetGrace)) {
        upsideDownTime = 0;
    }
}

void TrickMachine::CancelTrick() {
    const float least = 3 * flame.multiplier_flame;
    OvertimeFuel = Clamp01(OvertimeFuel - std::clamp(OvertimeGained, least, std::max(least, 1.f)));
    OvertimeGained = 0;
    if (Score != 0) {
        lastTrick = 0;
        Score = Multiplier = 0;
        BestMultiplier = uint8_t(std::min(bestBanked, 255));
    }
    OnCancel.Raise();
}

void TrickMachine::Bank() {
    const int points = Score * Multiplier;
    Total += points;
    BestComboScore = std::max(BestComboScore, points);
    StuckTricks++;
    OnStuck.Raise(Multiplier, Score);
}

void TrickMachine::StickTrick() { Bank(); }

void TrickMachine::BankWhenQuiet() {
    const TrickSettings& settings = TrickSettings::Instance();
    if (Score < 1 || !Since(lastTrick, settings.consecutiveTrickTime) || Speed() > comboKeepAliveSpeed ||
        !Since(lastWheelsDown, settings.wheelStabilityTrickTime))
        return;
    bestBanked = BestMultiplier;
    Bank();
    Score = Multiplier = 0;
}

void TrickMachine::CarryRunFrom(const TrickMachine& previous) {
    Total = previous.Total;
    BestComboScore = previous.BestComboScore;
    StuckTricks = previous.StuckTricks;
    OvertimeFuel = previous.OvertimeFuel;
    OvertimeGained = previous.OvertimeGained;
    IsOvertime = previous.IsOvertime;
}

// ---- Overtime

void TrickMachine::GainFuel() {
    OvertimeFuel = std::clamp(OvertimeFuel + flame.multiplier_flame, 0.f, kMostFuel);
    OvertimeGained += std::clamp(OvertimeFuel + flame.multiplier_flame, 0.f, kMostFuel);
    if (OvertimeFuel <= kOvertimeAt) return;
    Overtime.Raise();
    IsOvertime = true;
}

void TrickMachine::BurnFuel() {
    // A level with a wild value must not turn the fuel negative.
    if (OverTimeAllowed) OvertimeFuel *= std::max(1 - Time::Delta() * flame.decrease_flame, 0.f);
    if (OvertimeFuel < kOvertimeAt) StopOvertime();
}

void TrickMachine::StopOvertime() {
    if (std::exchange(IsOvertime, false)) EndOvertime.Raise();
}

// ---- What tricks report

void TrickMachine::Announce(Trick& trick, TrickPhase from, TrickPhase to) {
    LongestJump = std::max(LongestJump, trick.LongestJump);
    HighestJump = std::max(HighestJump, trick.HighestJump);
    if (!AllowNewTricks) return;
    const bool activated = to == TrickPhase::Activated;
    if (activated && phaseChange.size() < 2) OnChangedPhase.Raise(Player, trick, from, to, true);
    else phaseChange.push_back({&trick, from, to, activated});
    if (activated && Multiplier >= 5)
        Crowd::Applause(Multiplier >= 10 ? Crowd::CrowdExcitement::High : Crowd::CrowdExcitement::Low,
                        float(std::clamp<int64_t>(Total / 50'000, 6, 10)));
}

// One change at a time, so that the player can read it.
void TrickMachine::AnnounceNext() {
    if (phaseChange.empty() || !Since(lastActivate, 0.05f)) return;
    const PhaseChange change = phaseChange.front();
    phaseChange.pop_front();
    const int index = change.trick->Index;
    const bool fresh = index != previousTrick && index != kDamageTrick && index != kCycloneTrick;
    OnChangedPhase.Raise(Player, *change.trick, change.from, change.to, fresh || Multiplier == 0 || change.multi);
    if (fresh && OverTimeAllowed && !IsOvertime) GainFuel();
    previousTrick = index;
    lastActivate = Time::Now();
}

void TrickMachine::TrickStarted(Trick& trick, bool multi) {
    if (!AllowNewTricks) return;
    if (trick.Index != previousTrick && multi) Multiplier++;
    else if (Multiplier == 0) Multiplier = 1;
    BestMultiplier = uint8_t(std::clamp(Multiplier, int(BestMultiplier), 255));
}

void TrickMachine::Tricking(Trick& trick, float points) {
    if (!AllowNewTricks) return;
    const int whole = TruncateToInt(points);
    OnTricking.Raise(Player, trick, float(whole));
    trick.UpdateCount++;
    Score += whole;
    upsideDownTime = 0;
    SetLastTrick();
}

void TrickMachine::SetLastTrick() { lastTrick = Time::Now(); }

// ---- Owners of colliders

void TrickMachineOwner::Add(const Collider& collider, TrickMachine& machine) {
    Library().try_emplace(collider.InstanceId(), &machine);
}
void TrickMachineOwner::Remove(const Collider& collider) { Library().erase(collider.InstanceId()); }
TrickMachine* TrickMachineOwner::Find(const Collider& collider) {
    const auto found = Library().find(collider.InstanceId());
    return found == Library().end() ? nullptr : found->second;
}

}  // namespace game
