#include "game/driving/tricks/trick_machine.h"

#include <algorithm>
#include <array>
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
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/qa/tester_role.h"

using namespace engine;

namespace game {

static constexpr float kOvertimeAt = 0.95f, kMostFuel = 1.3f;
static constexpr float comboKeepAliveSpeed = 5;  // m/s: above this speed, a combo isn't banked
static constexpr float kBetweenNames = 0.05f;    // seconds
static constexpr std::size_t kMostFeed = 8;      // so that the flame stops soon after the tricks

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
    for (int i = 0; i < int(all.size()); i++) all[i]->index = i;
    return all;
}

TrickMachine::TrickMachine(TruckRoot& truck, float updateInterval, const Flame& flame)
    : player(truck),
      updateInterval(updateInterval),
      tricks(AllTricks(*this)),
      damage(static_cast<TrickDamage&>(*tricks[kDamageTrick])),
      flame_(flame) {
    feed_.reserve(kMostFeed);
}

// Torn-off wheels can outlive their truck, so the library must forget this machine.
TrickMachine::~TrickMachine() {
    std::erase_if(Library(), [this](const auto& entry) { return entry.second == this; });
}

// ---- What the truck does

float TrickMachine::Speed() const { return Length(player.chassis->Velocity()); }
float TrickMachine::ForwardSpeed() const { return Dot(player.GetTransform().Forward(), player.chassis->Velocity()); }
// Uses the truck's right side: a flip doesn't change that direction, while "forward" turns round.
float TrickMachine::GroundSpeed() const {
    return Dot(Normalise(Cross(player.GetTransform().Right(), Vec3::Up())), player.chassis->Velocity());
}
bool TrickMachine::TooSlowOrLow() const { return Speed() < 1 || playerPosition.y < -20; }

void TrickMachine::RefreshPlayerState() {
    const double now = Time::Now();
    const DamageController* damage = player.damageController.Get();
    const auto down = [&](int wheel) {
        const Wheel* found = player.allWheels[wheel].Get();
        return found && found->Enabled() && found->contact.onGroundDown;
    };
    onGroundFL = down(0), onGroundFR = down(1), onGroundRL = down(2), onGroundRR = down(3);
    onGroundWheels = onGroundFL + onGroundFR + onGroundRL + onGroundRR;
    onGroundBody = onGroundWheels < 4 && damage && damage->TouchesGround();
    allWheelsOffGround = onGroundWheels == 0 && (!damage || damage->destroyedWheels < 4);

    if (onGroundFL && onGroundFR) onGroundFrontWheels = now;
    if (onGroundRL && onGroundRR) onGroundRearWheels = now;
    if (!onGroundFL && !onGroundFR) inAirFrontWheels = now;
    if (!onGroundRL && !onGroundRR) inAirRearWheels = now;
    if (onGroundWheels == 0) allWheelsLastAirTime = now;
    if (!onGroundBody) onGroundBodyTime = now;
    if (onGroundWheels <= 2 && !Since(onGroundBodyTime, 1)) offGroundBodyOn = now;

    playerPosition = player.GetTransform().Position();
    playerAngularVelocity = player.GetTransform().DirectionToLocal(player.chassis->Spin());
}

void TrickMachine::FollowFlight() {
    const bool flew = std::exchange(flies_, allWheelsOffGround);
    if (flies_ && !flew) tookOffAt = playerPosition, flightHeight = 0;
    if (flies_) flightHeight = std::max(flightHeight, playerPosition.y - tookOffAt.y);
}

void TrickMachine::ManualFastUpdate() {
    // Seconds after take-off in which the wheels still report the ground that they have left
    constexpr float kLeavesGround = 0.2f;
    if (!isEnabled_) return;
    RefreshPlayerState();
    if (droppedAt_ && !(Since(*droppedAt_, kLeavesGround) && (onGroundWheels > 0 || onGroundBody))) return;
    droppedAt_.reset();
    FollowFlight();
    for (const auto& trick : tricks) trick->Update(*this);
}

void TrickMachine::ManualUpdate() {
    if (isEnabled_) {
        RefreshPlayerState();
        if (onGroundWheels == 0 && !onGroundBody && std::abs(Up()) > 0.95f) lastWheelsDown_ = Time::Now();
        WatchForLoss();
        TellNext();
        FeedFlame();
        BankWhenQuiet();
    }
    BurnFuel();
}

// ---- Losing and banking

static constexpr float kOnRoof = -0.25f, kOnSide = 0.3f;  // the y of the truck's up vector is lower than this

float TrickMachine::Up() const { return player.GetTransform().Up().y; }

// On its side a truck may still slide back onto its wheels, so there it lies only once it is at rest. However far it leans,
// one that is balanced on some of its wheels doesn't lie.
bool TrickMachine::Lies() const {
    constexpr float kStill = 0.14f;  // m/s: no trick is slower
    const bool touches = onGroundBody || onGroundWheels > 0;
    if (!touches || Up() > (Speed() < kStill ? kOnSide : kOnRoof)) return false;
    return std::ranges::none_of(std::array{kSlapWheelieTrick, kBicycleTrick, kMoonwalkTrick, kStoppieTrick},
                                [this](int trick) { return tricks[trick]->phase >= TrickPhase::Activated; });
}

// A truck that lies for a while loses its combo. Points don't help: with the throttle held, one can scrape over the ground
// on its roof for minutes, scoring all the way.
void TrickMachine::WatchForLoss() {
    const TrickSettings& settings = TrickSettings::Instance();
    const double now = Time::Now(), before = std::exchange(lastUpsideDownEval_, now);
    if (score < 1 || !Lies()) {
        if (Since(lastUpsideDown_, settings.upsideDownResetGrace)) upsideDownTime_ = 0;
        return;
    }
    lastUpsideDown_ = now;
    const bool turnsOver =
        std::hypot(playerAngularVelocity.x, playerAngularVelocity.z) > settings.upsideDownRecoveryAngularVelocity;
    if (before >= 0 && !turnsOver) upsideDownTime_ += float(now - before);
    if (settings.upsideDownTimeoutTime <= 0 || upsideDownTime_ < settings.upsideDownTimeoutTime) return;
    CancelTrick();
    upsideDownTime_ = 0;
}

void TrickMachine::CancelTrick() {
    waiting_.clear();
    feed_.clear();
    if (score != 0) {
        PayForLoss();
        lastTrick_ = 0;
        score = multiplier = 0;
        bestMultiplier = uint8_t(std::min(bestBanked_, 255));
    }
    onCancel.Raise();
}

void TrickMachine::StickTrick() {
    // A combo without points doesn't count, or sponsors, who pay by the mean of all combos, would pay less
    if (score == 0) return;
    const int points = score * multiplier;
    total += points;
    bestComboScore = std::max(bestComboScore, points);
    bestBanked_ = bestMultiplier;
    stuckTricks++;
    waiting_.clear();
    onStuck.Raise(std::exchange(multiplier, 0), std::exchange(score, 0));
}

void TrickMachine::AddPoints(int points) {
    constexpr int64_t kMost = 1'000'000'000;  // leaves room for a combo on top
    total = int(std::clamp(int64_t(total) + points, -kMost, kMost));
}

void TrickMachine::BankWhenQuiet() {
    const TrickSettings& settings = TrickSettings::Instance();
    if (score >= 1 && Up() > kOnSide && Since(lastTrick_, settings.consecutiveTrickTime) && Speed() <= comboKeepAliveSpeed &&
        Since(lastWheelsDown_, settings.wheelStabilityTrickTime))
        StickTrick();
}

void TrickMachine::CarryRunFrom(const TrickMachine& previous) {
    total = previous.total;
    bestComboScore = previous.bestComboScore;
    stuckTricks = previous.stuckTricks;
    longestJump = previous.longestJump;
    highestJump = previous.highestJump;
    biggestDamage = previous.biggestDamage;
    bestBanked_ = previous.bestBanked_;
    bestMultiplier = uint8_t(bestBanked_);  // the combo that was running is lost with the old truck
    overtimeFuel = previous.overtimeFuel;
    overtimeGained = previous.overtimeGained;
    isOvertime = previous.isOvertime;
    overtimeStays = previous.overtimeStays;
    if (previous.score != 0) PayForLoss();
}

// ---- Overtime

// Takes what tricks have done, also their end, one thing at a time, five times a second. The flame gains fuel if it comes
// from another trick than the one before. On the roof it waits, or overtime would begin just before it is lost with the
// combo.
void TrickMachine::FeedFlame() {
    if (feed_.empty() || upsideDownTime_ > 0) return;
    const int trick = feed_.front();
    feed_.erase(feed_.begin());
    const bool isOther = std::exchange(fedBy_, trick) != trick;
    if (isOther && trick != kDamageTrick && trick != kCycloneTrick && overTimeAllowed && !isOvertime) GainFuel();
}

void TrickMachine::GainFuel() {
    overtimeFuel = std::clamp(overtimeFuel + flame_.multiplierFlame, 0.f, kMostFuel);
    overtimeGained += std::clamp(overtimeFuel + flame_.multiplierFlame, 0.f, kMostFuel);
    if (overtimeFuel <= kOvertimeAt) return;
    overtime.Raise();
    isOvertime = true;
}

// A lost combo takes the fuel that tricks have brought, which may end overtime. Help for a truck without a combo is free.
void TrickMachine::PayForLoss() {
    const float least = 3 * flame_.multiplierFlame;
    overtimeFuel = Clamp01(overtimeFuel - std::clamp(overtimeGained, least, std::max(least, 1.f)));
    overtimeGained = 0;
}

void TrickMachine::BurnFuel() {
    constexpr float kBurns = 12;  // seconds in which the flame burns the share `decreaseFlame` of its fuel
    const float seconds = float(Time::Now() - std::exchange(burntUntil_, Time::Now()));
    // A level with a wild value must not turn the fuel negative.
    if (overTimeAllowed) overtimeFuel *= std::max(1 - seconds / kBurns * flame_.decreaseFlame, 0.f);
    if (overtimeFuel < kOvertimeAt && !overtimeStays) StopOvertime();
}

void TrickMachine::StopOvertime() {
    if (std::exchange(isOvertime, false)) endOvertime.Raise();
}

// ---- What tricks report

// A truck that has fallen over earns nothing until it stands, but for the spin on its side that can right it. Or whoever keeps it
// rolling, by the throttle and any steering, would score all the time.
bool TrickMachine::Counts(const Trick& trick) const {
    if (!allowNewTricks) return false;
    return !player.cardynamics || player.cardynamics->footing > 0 || dynamic_cast<const TrickLastResort*>(&trick);
}

void TrickMachine::Announce(Trick& trick, TrickPhase from, TrickPhase to) {
    longestJump = std::max(longestJump, trick.longestJump);
    highestJump = std::max(highestJump, trick.highestJump);
    if (!Counts(trick)) return;
    if (feed_.size() < kMostFeed) feed_.push_back(trick.index);
    if (to != TrickPhase::Activated) return onChangedPhase.Raise(player, trick, from, to, false);
    if (std::ranges::find(waiting_, &trick, &Beginning::trick) == waiting_.end()) waiting_.push_back({&trick, from});
    if (waiting_.size() == 1) TellNext();
    if (multiplier >= 5)
        Crowd::Applause(multiplier >= 10 ? Crowd::CrowdExcitement::High : Crowd::CrowdExcitement::Low,
                        float(std::clamp<int64_t>(total / 50'000, 6, 10)));
}

static void ShowThatItWorks(const TrickMachine& machine, const Trick& done) {
    std::vector<std::string> all;
    for (const auto& trick : machine.tricks) all.push_back(trick->name);
    Snagwire::Goal("Every trick can be done", "Every trick can be done", "Drive freestyle, and try them")
        .Item(done.name, std::move(all))
        .IsTrue(true, "");
}

// Tricks that begin at the same time are told of one by one, so that the player can read their names.
void TrickMachine::TellNext() {
    if (waiting_.empty() || !Since(lastTold_, kBetweenNames)) return;
    const auto [trick, from] = waiting_.front();
    waiting_.pop_front();
    lastTold_ = Time::Now();
    onChangedPhase.Raise(player, *trick, from, TrickPhase::Activated, true);
    if (player.player && RoleState::IsTester()) ShowThatItWorks(*this, *trick);
}

void TrickMachine::TrickStarted(Trick& trick, bool multi) {
    if (!Counts(trick)) return;
    const bool isOther = std::exchange(startedTrick_, trick.index) != trick.index;
    if (isOther && multi) multiplier++;
    else if (multiplier == 0) multiplier = 1;
    bestMultiplier = uint8_t(std::clamp(multiplier, int(bestMultiplier), 255));
}

void TrickMachine::Tricking(Trick& trick, float points) {
    if (!Counts(trick)) return;
    const int whole = TruncateToInt(points);
    if (multiplier == 0 && whole > 0) multiplier = 1;  // the trick began before the last combo ended
    onTricking.Raise(player, trick, float(whole));
    trick.updateCount++;
    score += whole;
    SetLastTrick();
}

void TrickMachine::SetLastTrick() { lastTrick_ = Time::Now(); }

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
