#include "game/driving/hud/trick_display.h"

#include <algorithm>

#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/render/material.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/sprite/picture.h"
#include "engine/ui/sprite/placement.h"
#include "engine/ui/tween.h"
#include "game/data/records/level_asset.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/events/tagged_events.h"
#include "game/framework/ui/labels.h"
#include "game/shell/jukebox.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {
namespace {

constexpr float kEventMusicVolume = 80, kFullVolume = 100;  // percent
constexpr std::string_view kYellow = "[#FED64C]", kBlue = "[#0099FF]";
constexpr int kFastestRoll = 200'000;  // points of the total a frame

int LevelOvertime() { return LevelAsset::Current ? LevelAsset::Current->overtime : 30; }

void Show(const Ref<ui::sprite::Label>& label, bool shown = true) {
    if (label) label->Hide(!shown);
}

}  // namespace

// ---- Its life

UITrick* UITrick::Instance() {
    if (!instance) instance = Find::First<UITrick>();
    return instance.Get();
}
bool UITrick::Visible() { return Instance() && Instance()->Visibility(); }
void UITrick::SetVisible(bool visible) {
    if (UITrick* display = Instance()) display->SetVisibility(visible);
}

void UITrick::OnAwake() {
    scoreCurrentOriginalPosition = scoreCurrent->GetTransform().LocalPosition();
    scoreCurrentOriginalScale = scoreCurrent->GetTransform().LocalScale();
    Menu::OnAwake();
    instance = this;
    for (const auto& label : {statType, stat, multiplier, multiplierX, trick, scoreCurrentAnimated}) Show(label, false);
    ResetTrickArray();
}
void UITrick::OnStart() {
    if (started) return;
    Menu::OnStart();
    if (!gadget) return Destroy(&GetObject());
    for (auto* placement : GetAll<ui::sprite::Placement>(Where::Below, Inactive::Include)) placement->Apply();
}
void UITrick::OnDestroy() {
    Menu::OnDestroy();
    UnbindTrickMachine();
    if (instance.Get() == this) instance = nullptr;
}

void UITrick::Initialise(CarController& truck) {
    UnbindTrickMachine();
    player = &truck;
    TrickMachine& machine = *truck.trickController;
    const auto bind = [this]<class... A>(Event<A...>& event, void (UITrick::*handler)(A...)) {
        bound.push_back(event.Add([this, handler](A... arguments) { (this->*handler)(arguments...); }));
    };
    bind(machine.OnChangedPhase, &UITrick::OnChangedPhase);
    bind(machine.Overtime, &UITrick::Overtime);
    bind(machine.EndOvertime, &UITrick::EndOvertime);
    bind(machine.OnTricking, &UITrick::OnTricking);
    bind(machine.OnCancel, &UITrick::OnCancel);
    bind(machine.OnStuck, &UITrick::OnStuck);
}
void UITrick::UnbindTrickMachine() { bound.clear(); }
TrickMachine* UITrick::trickMachine() const { return player ? player->trickController.get() : nullptr; }

// ---- The score

int UITrick::bestComboScore() const { return trickMachine() ? trickMachine()->BestComboScore : 0; }
int UITrick::Banked() const { return useComboScore ? trickMachine()->BestComboScore : trickMachine()->Total; }

void UITrick::ForceUpdate() {
    if (scoreTotal && trickMachine()) scoreTotal->Set(trickMachine()->Total ? Grouped(trickMachine()->Total) : "0");
}

void UITrick::OnUpdate() {
    const TrickMachine* machine = trickMachine();
    if (!machine) return;
    if (std::exchange(currentMultiplier, machine->Multiplier) != machine->Multiplier) {
        multiplier->Set(std::to_string(currentMultiplier));
        ui::FinishTweens(*multiplier);
        PlaceMultiplier();
        MoveFlame();
    }
    if (std::exchange(currentScoreCounter, machine->Score) != machine->Score)
        scoreCurrent->Set(Grouped(currentScoreCounter));
    if (totalScoreCounter != currentTotal) RollTotal();
    if (machine->Multiplier < 2) MoveFlame();
}

void UITrick::RollTotal() {
    totalScoreCounter += std::clamp(currentTotal - totalScoreCounter, -kFastestRoll, kFastestRoll);
    scoreTotal->Set(Grouped(useComboScore ? bestComboScore() : totalScoreCounter));
    TaggedEvents::Invoke("FireworkTrigger", "PointsCelebration");
}

void UITrick::EndScore() {
    for (const auto& label : {multiplier, multiplierX, scoreOvertime, stat, statType, trick})
        label->GetObject().SetActive(false);
    flame->GetObject().SetActive(false);
    gadget->SetActive(false);
    HideAnimatedScore();
    ui::FinishTweens(*scoreCurrentAnimated);
    Show(scoreCurrentAnimated, false);
    scoreCurrentAnimated->GetObject().SetActive(false);
    scoreCurrent->GetObject().SetActive(false);
    if (trickMachine()) totalScoreCounter = currentTotal = Banked();  // or a photo would catch it rolling
    ForceUpdate();
    scoreTotal->GetObject().SetActive(true);
    Show(scoreTotal);
    scoreCurrent->GetTransform().SetLocalPosition(scoreCurrentOriginalPosition);
    scoreCurrent->GetTransform().SetLocalScale(scoreCurrentOriginalScale);
}

// ---- A combo: it grows, and is banked or lost

void UITrick::OnChangedPhase(CarController&, Trick& now, TrickPhase, TrickPhase to, bool) {
    if (to == TrickPhase::Tricking) {
        Show(stat);
        Show(statType);
        stat->Set(now.Stat);
    }
    if (to != TrickPhase::Activated) return;
    DisplayTrick(std::string(kYellow) + now.Name);
    for (const auto& label : {stat, statType, multiplierX, multiplier}) Show(label);
    PlaceMultiplier();
    if (scoreOvertime->Hidden() && scoreCurrentAnimated->Hidden()) Show(scoreCurrent);
    statType->Set(now.StatType);
}
void UITrick::OnTricking(CarController&, Trick& now, float) {
    stat->Set(now.Stat);
    statType->Set(now.StatType);
}

void UITrick::DisplayTrick(std::string_view name) {
    Show(trick);
    trick->Set(name);
    Transform& score = scoreCurrent->GetTransform();
    ui::FinishTweens(score);
    score.SetLocalPosition(scoreCurrentOriginalPosition);
    score.SetLocalScale(scoreCurrentOriginalScale);
    ui::Bounce(score, Vec3::One() * 0.8f, {.seconds = 1.5f});
}

void UITrick::OnStuck(int times, int score) {
    Show(scoreCurrentAnimated);
    Show(trick, false);
    ui::FinishTweens(*scoreCurrent);
    Show(scoreCurrent, false);
    scoreCurrent->Set("0");
    stat->Set("0");
    statType->Set("");
    trick->Set("");
    multiplier->Set("0");
    PlaceMultiplier();

    Transform& flying = scoreCurrentAnimated->GetTransform();
    ui::StopTweens(flying);
    flying.SetPosition(scoreCurrent->GetTransform().Position());
    scoreCurrentAnimated->Set(Grouped(times * score));
    if (currentTotal == bestComboScore()) {
        HideAnimatedScore();
    } else {
        const Vec3 total = scoreTotal->GetTransform().Position();
        ui::MoveTo(flying, flying.Parent() ? flying.Parent()->PointToLocal(total) : total,
                   {.seconds = 1, .ease = ui::Ease::Linear, .delay = 0.5f}, [this] { HideAnimatedScore(); });
    }
    currentScoreCounter = 0;
    ResetTrickArray();
}
void UITrick::HideAnimatedScore() {
    Show(scoreCurrentAnimated, false);
    if (scoreOvertime->Hidden() && Time::Scale() != 0) Show(scoreCurrent);
    if (trickMachine()) currentTotal = Banked();
}

void UITrick::OnCancel() {
    const ui::TweenOptions half{.seconds = 0.5f};
    const Vec3 size = Vec3::One() * 0.085f;
    for (const auto& label : {scoreCurrent, multiplier, multiplierX, trick, stat, statType}) {
        ui::FinishTweens(*label);
        if (label == scoreCurrent) ui::Shake(label->GetTransform(), size, half, [this] { Cancelled(); });
        else ui::Shake(label->GetTransform(), size, half);
    }
    currentScoreCounter = 0;
    ResetTrickArray();
}
void UITrick::Cancelled() {
    scoreCurrent->Set("0");
    multiplier->Set("");
    for (const auto& label : {multiplierX, multiplier, stat, statType, trick}) Show(label, false);
    ResetTrickArray();
}

void UITrick::ResetTrickArray() {
    StopRoutines();
    Show(scoreOvertime, false);
    if (scoreCurrentAnimated && !scoreCurrentAnimated->Hidden() && ActiveAndEnabled()) StartRoutine(HideScoreDelayed(1));
    else Show(scoreCurrent);
}
Task<> UITrick::HideScoreDelayed(float delay) {
    co_await GameSeconds(delay);
    Show(scoreCurrent);
}

void UITrick::PlaceMultiplier() {
    if (auto* placement = multiplierX->Get<ui::sprite::Placement>()) placement->Apply();
}

// ---- Overtime

void UITrick::MoveFlame() {
    if (!flame || !trickMachine()) return;
    Vec3 at = flame->GetTransform().Position();
    at.x = fuel_start + fuel_total * Clamp01(trickMachine()->OvertimeFuel);
    flame->GetTransform().SetPosition(at);
}

void UITrick::Overtime() {
    if (!flame) return;
    MoveFlame();
    SetMaterial(*flame, blueflameMaterial.Get());
    DisplayTrick(std::string(kBlue) + "OVERTIME!");
    Jukebox::Play("OVERTIME");
    musicRamp.Stop();
    musicRamp = StartRoutine(RampMusicVolume(float(LevelOvertime())));
    TaggedEvents::Invoke("FireworkTrigger", "Overtime");
    Show(scoreOvertime);
    Show(scoreCurrent, false);
    Call(&UITrick::HideOverTime, 1.5);
    if (UITimerCountDown* clock = UITimerCountDown::Instance()) {
        clock->SetBlue();
        clock->Add(LevelOvertime());
    }
    OnOvertime.Raise();
}
void UITrick::HideOverTime() {
    Show(scoreOvertime, false);
    Show(scoreCurrent);
}
Task<> UITrick::RampMusicVolume(float duration) {
    for (float elapsed = 0; elapsed < duration;) {
        elapsed += Time::Delta();
        Jukebox::SetVolume(Lerp(kEventMusicVolume, kFullVolume, Clamp01(elapsed / duration)));
        co_await NextFrame();
    }
    Jukebox::SetVolume(kFullVolume);
}

void UITrick::EndOvertime() {
    if (!flame) return;
    OnEndOvertime.Raise();
    MoveFlame();
    if (UITimerCountDown* clock = UITimerCountDown::Instance()) {
        clock->SetWhite();
        clock->Subtract(LevelOvertime(), 5);
    }
    SetMaterial(*flame, flameMaterial.Get());
    Jukebox::NextTrack();
    musicRamp.Stop();
    Jukebox::SetVolume(kEventMusicVolume);
}

void UITrick::Describe(Type<UITrick>& t) {
    t.Name("UITrick").Base<Menu>();
    t.Field("scoreCurrent", &UITrick::scoreCurrent);
    t.Field("scoreTotal", &UITrick::scoreTotal);
    t.Field("multiplier", &UITrick::multiplier);
    t.Field("multiplierX", &UITrick::multiplierX);
    t.Field("trick", &UITrick::trick);
    t.Field("stat", &UITrick::stat);
    t.Field("statType", &UITrick::statType);
    t.Field("scoreCurrentAnimated", &UITrick::scoreCurrentAnimated);
    t.Field("scoreOvertime", &UITrick::scoreOvertime);
    t.Field("flame", &UITrick::flame);
    t.Field("gadget", &UITrick::gadget);
    t.Field("timer", &UITrick::timer);
    t.Field("blueflameMaterial", &UITrick::blueflameMaterial);
    t.Field("flameMaterial", &UITrick::flameMaterial);
    t.Field("useComboScore", &UITrick::useComboScore);
    t.Field("fuel_total", &UITrick::fuel_total);
    t.Field("fuel_start", &UITrick::fuel_start);
}

}  // namespace game
