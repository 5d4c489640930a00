#include "game/modes/levels/scripted/scripted_match.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/collider.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/events/tagged_events.h"
#include "game/framework/localization/language.h"
#include "game/levels/objects/course/triggers.h"
#include "game/run/player_truck.h"
#include "game/run/scripts/match.h"
#include "game/run/scripts/mod_system.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

bool RunsOut(std::optional<float>& secondsLeft, float dt) {
    if (!secondsLeft || (*secondsLeft -= dt) > 0) return false;
    secondsLeft.reset();
    return true;
}

}  // namespace

// ---- Trucks

ScriptedMatch::Participant* ScriptedMatch::Of(Truck truck) const {
    const TruckRoot* const car = Trucks::Car(truck);
    for (Participant& each : participants_)
        if (car && each.car.Get() == car) return &each;
    return nullptr;
}

void ScriptedMatch::Add(TruckRoot& car, Pose spawn) {
    if (participants_.empty()) ListenToCourse();
    participants_.push_back({&car, spawn});
    trucks_.emplace_back(&car.GetObject());
    SetControls(participants_.back(), false);
    Listen(car);
}

void ScriptedMatch::SetControls(const Participant& of, bool on) {
    if (!of.car) return;
    if (IsLocal(&of.car->GetObject())) return allowPlayer(on);
    std::vector<Ref<TruckRoot>> rivals;
    for (const Participant& other : participants_)
        if (&other != &of && !other.eliminated) rivals.push_back(other.car);
    if (on) of.car->AddController(std::make_shared<InputAIRumble>(std::move(rivals), nullptr));
    else of.car->AddController(std::make_shared<InputPullUp>());
    of.car->inputController->Initialise(*of.car);
}

void ScriptedMatch::Listen(TruckRoot& car) {
    if (car.trickController) car.trickController->Enable();
    const Ref truck = &car.GetObject();
    news_.emplace_back(
        car,
        [this, truck](TruckEvent event, int a, int b, const std::string& text) {
            untold_.push_back([=] { TruckNews::Raise(event, truck.Get(), a, b, text); });
        },
        [this, truck](SceneObject& by, float impact) { NoteHit(truck.Get(), &by, impact); });
}

// Tells scripts when trucks pass checkpoints and the finish. A trigger reports each collider of a truck, but only the first
// counts.
void ScriptedMatch::ListenToCourse() {
    listeners_.push_back(CheckpointTrigger::onHit.Add([this](Transform& checkpoint, Collider& by) {
        Participant* const who = Of(&by.GetObject());
        if (!who || !running_ || std::ranges::count(who->checkpoints, &checkpoint)) return;
        who->checkpoints.push_back(&checkpoint);
        untold_.push_back(
            [who, index = int(who->checkpoints.size())] { ModSystem::RaiseCheckpoint(&who->car->GetObject(), index); });
    }));
    listeners_.push_back(FinishTrigger::onHit.Add([this](Collider& by) {
        Participant* const who = Of(&by.GetObject());
        if (!who || !running_ || who->finished) return;
        const bool first = std::ranges::none_of(participants_, &Participant::finished);
        who->finished = true;
        untold_.push_back([who, first] { ModSystem::RaiseFinish(&who->car->GetObject(), first); });
    }));
}

void ScriptedMatch::NoteHit(Truck truck, Truck by, float impact) {
    Participant* const victim = Of(truck);
    if (!victim || !running_ || impact < TruckNews::LightestHit) return;
    if (victim->hitBy.Get() == by && Time::Now() - victim->hitAt < TruckNews::OneHitLasts) return;
    victim->hitBy = by;
    victim->hitAt = Time::Now();
    if (auto* computer = dynamic_cast<InputAIRumble*>(victim->car->inputController.get()))
        computer->OnHitBy(Trucks::Car(by));
    untold_.push_back(
        [truck = Ref(truck), by = Ref(by), impact] { ModSystem::RaiseTruckHit(truck.Get(), by.Get(), impact); });
}

ScriptedMatch::Truck ScriptedMatch::LastHitBy(Truck truck) const {
    const Participant* const victim = Of(truck);
    return victim && Time::Now() - victim->hitAt <= TruckNews::HitCountsFor ? victim->hitBy.Get() : nullptr;
}

void ScriptedMatch::SendBack(Truck truck) {
    if (const Participant* who = Of(truck)) who->car->MoveToGround(who->spawn.position, who->spawn.rotation);
}

void ScriptedMatch::AddPoints(Truck truck, int points) {
    if (Participant* who = Of(truck))
        who->points = int(std::clamp<int64_t>(int64_t(who->points) + points, INT32_MIN, INT32_MAX));
}

void ScriptedMatch::Eliminate(Truck truck) {
    Participant* const who = Of(truck);
    if (!who || std::exchange(who->eliminated, true)) return;
    // for all, since the others' computer drivers must stop hunting this truck
    for (const Participant& each : participants_) SetControls(each, running_ && !each.eliminated);
    ModSystem::RaiseTruckEliminated(truck);
}

// ---- Rounds

void ScriptedMatch::ResetParticipants() {
    EndRound();
    for (Participant& each : participants_) {
        if (!each.car) continue;
        each = {each.car, each.spawn, each.points};
        Repair(&each.car->GetObject());
        SendBack(&each.car->GetObject());
    }
}

void ScriptedMatch::EndRound() {
    running_ = false;
    countdown_ = timer_ = std::nullopt;
    for (const Participant& each : participants_) SetControls(each, false);
}

void ScriptedMatch::Countdown(int seconds) {
    if (over_) return;
    countdown_ = float(std::clamp(seconds, 0, 3600));
    shownSecond_ = 0;
}

void ScriptedMatch::TickCountdown(float dt) {
    if (RunsOut(countdown_, dt)) return Go();
    const int second = int(std::ceil(countdown_.value_or(0)));
    if (std::exchange(shownSecond_, second) == second || !countdown_) return;
    Hud().Banner(std::to_string(second), 1, nullptr);
    SoundManager::Play("TAP");
}

void ScriptedMatch::Go() {
    Hud().Banner(Language::GetTranslation({"mp_drag_go", "GO!"}), 1, nullptr);
    running_ = true;
    for (const Participant& each : participants_) SetControls(each, !each.eliminated);
    if (!std::exchange(hasGone_, true)) TaggedEvents::Invoke("Reset");
    ScriptMatch(*this).LoopGo();
    ModSystem::RaiseGo();
}

void ScriptedMatch::Tick(float dt) {
    TickCountdown(dt);
    if (RunsOut(timer_, dt)) ModSystem::RaiseTimerEnd(), ScriptMatch(*this).LoopTimerEnded();
    ModSystem::Instance().RunTimers();
    if (RunsOut(advance_, dt)) ScriptMatch(*this).AdvanceLoop();
    for (const auto& tell : std::exchange(untold_, {}))
        if (!over_) tell();
    WatchForWrecks();
    ScriptMatch(*this).LoopTick();
}

void ScriptedMatch::End(Truck winner) {
    if (std::exchange(over_, true)) return;
    EndRound();
    advance_.reset();
    ended(Of(winner) ? winner : nullptr);
}

}  // namespace game
