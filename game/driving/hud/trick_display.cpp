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
#include "game/driving/hud/trick_names.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/events/tagged_events.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/labels.h"
#include "game/shell/jukebox.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {
namespace {

constexpr std::string_view kYellow = "#FED64C", kBlue = "#0099FF", kRed = "#FF5040";
constexpr int kFastestRoll = 200'000;  // points by which the total on the screen may change in a frame

int LevelOvertime() { return LevelAsset::current ? LevelAsset::current->overtime : 30; }

void Show(const Ref<ui::sprite::Label>& label, bool shown = true) {
    if (label) label->Hide(!shown);
}

}  // namespace

// ---- Life

UITrick* UITrick::Instance() {
    if (!instance_) instance_ = Find::First<UITrick>();
    return instance_.Get();
}
bool UITrick::Visible() { return Instance() && Instance()->Visibility(); }
void UITrick::SetVisible(bool visible) {
    if (UITrick* display = Instance()) display->SetVisibility(visible);
}

void UITrick::OnAwake() {
    scoreCurrentOriginalPosition_ = scoreCurrent->GetTransform().LocalPosition();
    scoreCurrentOriginalScale_ = scoreCurrent->GetTransform().LocalScale();
    flyingScale_ = scoreCurrentAnimated->GetTransform().LocalScale();
    Menu::OnAwake();
    instance_ = this;
    for (const auto& label : {statType, stat, multiplier, multiplierX, trick, scoreCurrentAnimated}) Show(label, false);
    if (gauge) gauge->SetActive(false);
    ResetTrickArray();
}
void UITrick::OnStart() {
    if (started_) return;
    Menu::OnStart();
    if (!gadget) return Destroy(&GetObject());
    for (auto* placement : GetAll<ui::sprite::Placement>(Where::Below, Inactive::Include)) placement->Apply();
}
void UITrick::OnUpdateLanguage() { Translate(*this, {{"of", "TOTAL"}, {"overtime", "OVERTIME"}}); }
void UITrick::OnDestroy() {
    Menu::OnDestroy();
    UnbindTrickMachine();
    if (instance_.Get() == this) instance_ = nullptr;
}

void UITrick::Initialise(TruckRoot& truck) {
    UnbindTrickMachine();
    player_ = &truck;
    TrickMachine& machine = *truck.trickController;
    const auto bind = [this]<class... A>(Event<A...>& event, void (UITrick::*handler)(A...)) {
        bound_.push_back(event.Add([this, handler](A... arguments) { (this->*handler)(arguments...); }));
    };
    bind(machine.onChangedPhase, &UITrick::OnChangedPhase);
    bind(machine.overtime, &UITrick::Overtime);
    bind(machine.endOvertime, &UITrick::EndOvertime);
    bind(machine.onTricking, &UITrick::OnTricking);
    bind(machine.onCancel, &UITrick::OnCancel);
    bind(machine.onStuck, &UITrick::OnStuck);
}
void UITrick::UnbindTrickMachine() { bound_.clear(); }
TrickMachine* UITrick::trickMachine() const { return player_ ? player_->trickController.get() : nullptr; }

// ---- The score

int UITrick::bestComboScore() const { return trickMachine() ? trickMachine()->bestComboScore : 0; }
int UITrick::Banked() const { return useComboScore ? trickMachine()->bestComboScore : trickMachine()->total; }

void UITrick::ForceUpdate() {
    if (!scoreTotal || !trickMachine()) return;
    totalScoreCounter_ = currentTotal_ = Banked();
    scoreTotal->Set(trickMachine()->total ? Grouped(trickMachine()->total) : "0");
}

// A window may be narrower than the panel: it shrinks then, and stays at the upper edge.
void UITrick::FitScreen() {
    constexpr float kWidth = 1.94f;  // width of the panel, with a margin
    const float size = ScaleToFit(kWidth);
    if (std::exchange(fitted_, size) == size) return;
    GetTransform().SetLocalScale({size, size, 1});
    GetTransform().SetLocalPosition({0, 1 - size, GetTransform().LocalPosition().z});
}

void UITrick::OnUpdate() {
    FitScreen();
    const TrickMachine* machine = trickMachine();
    if (!machine) return;
    if (!HoldsMessage()) ShowCombo(*machine);
    if (scoreCurrentAnimated->Hidden()) currentTotal_ = Banked();  // scripts can add to the total without a combo
    if (totalScoreCounter_ != currentTotal_) RollTotal();
    if (machine->multiplier < 2) MoveFlame();

    // A trick that brought no points is neither banked nor lost, so its name disappears once the truck stands still.
    constexpr double kRead = 2;  // seconds
    const bool stands = machine->onGroundWheels >= 3 && machine->Speed() < 1;
    if (named_ >= 0 && !trick->Hidden() && machine->score == 0 && stands && Time::Now() - namedAt_ > kRead) {
        Cancelled();
        currentMultiplier_ = 0;  // so that the next multiplier is written even if it is the same
    }
}

void UITrick::ShowCombo(const TrickMachine& machine) {
    if (std::exchange(currentMultiplier_, machine.multiplier) != machine.multiplier) {
        multiplier->Set(std::to_string(currentMultiplier_));
        ui::FinishTweens(*multiplier);
        PlaceMultiplier();
        MoveFlame();
    }
    if (std::exchange(currentScoreCounter_, machine.score) != machine.score)
        scoreCurrent->Set(Grouped(currentScoreCounter_));
}

void UITrick::RollTotal() {
    totalScoreCounter_ += std::clamp(currentTotal_ - totalScoreCounter_, -kFastestRoll, kFastestRoll);
    scoreTotal->Set(Grouped(useComboScore ? bestComboScore() : totalScoreCounter_));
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
    ForceUpdate();  // so that a photo doesn't catch the number while it is counting
    scoreTotal->GetObject().SetActive(true);
    Show(scoreTotal);
    scoreCurrent->GetTransform().SetLocalPosition(scoreCurrentOriginalPosition_);
    scoreCurrent->GetTransform().SetLocalScale(scoreCurrentOriginalScale_);
}

// ---- A combo: it grows, and is banked or lost

static std::string unit;  // the translated unit of the figure that is shown

void UITrick::OnChangedPhase(TruckRoot&, Trick& now, TrickPhase, TrickPhase to, bool) {
    if (to == TrickPhase::Tricking && !HoldsMessage()) {
        Show(stat);
        Show(statType);
        ShowFigure(now);
    }
    if (to == TrickPhase::Activated && !HoldsMessage()) Announce(now);
}
void UITrick::Announce(const Trick& now) {
    DisplayTrick(kYellow, NameOf(now));
    for (const auto& label : {stat, statType, multiplierX, multiplier}) Show(label);
    PlaceMultiplier();
    if (scoreOvertime->Hidden() && scoreCurrentAnimated->Hidden()) Show(scoreCurrent);
    named_ = now.index, namedAt_ = Time::Now();
    unit = Language::GetTranslation(LanguageKey(now.statType));
    ShowFigure(now);
}
// A trick that outlasts its combo begins the next one.
void UITrick::OnTricking(TruckRoot&, Trick& now, float points) {
    if (points > 0 && (trick->Hidden() || named_ < 0) && !HoldsMessage()) Announce(now);
    else ShowFigure(now);
}

// Several tricks run at the same time: the figure belongs to the one whose name is read.
void UITrick::ShowFigure(const Trick& now) {
    if (now.index != named_) return;
    stat->Set(now.stat);
    statType->Set(now.Unit().empty() ? "" : unit);
}

void UITrick::DisplayTrick(std::string_view colour, const LanguageKey& name) {
    Transform& score = scoreCurrent->GetTransform();
    ui::FinishTweens(score);  // the end of a lost combo would write over the name
    Show(trick);
    trick->Set(Language::GetTranslation(LanguageKey::Format("<color={0}>{1}", colour, name)));
    score.SetLocalPosition(scoreCurrentOriginalPosition_);
    score.SetLocalScale(scoreCurrentOriginalScale_);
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
    for (const auto& label : {multiplier, multiplierX}) Show(label, false);  // until the next combo begins

    Transform& flying = scoreCurrentAnimated->GetTransform();
    ui::StopTweens(flying);
    flying.SetPosition(scoreCurrent->GetTransform().Position());
    flying.SetLocalScale(flyingScale_);
    scoreCurrentAnimated->Set(Grouped(times * score));
    if (currentTotal_ == bestComboScore()) {
        HideAnimatedScore();
    } else {
        constexpr float kArrives = 0.2f;  // so small that its digits aren't mistaken for those of the total
        ui::ScaleTo(flying, flyingScale_ * kArrives, {.seconds = 1, .ease = ui::Ease::Linear, .delay = 0.5f});
        const Vec3 total = scoreTotal->GetTransform().Position();
        ui::MoveTo(flying, flying.Parent() ? flying.Parent()->PointToLocal(total) : total,
                   {.seconds = 1, .ease = ui::Ease::Linear, .delay = 0.5f}, [this] { HideAnimatedScore(); });
    }
    currentScoreCounter_ = 0;
    ResetTrickArray();
}
void UITrick::HideAnimatedScore() {
    Show(scoreCurrentAnimated, false);
    if (scoreOvertime->Hidden() && Time::Scale() != 0) Show(scoreCurrent);
    if (trickMachine()) currentTotal_ = Banked();
}

void UITrick::OnCancel() {
    const ui::TweenOptions half{.seconds = 0.5f};
    const Vec3 size = Vec3::One() * 0.085f;
    const bool hadPoints = currentScoreCounter_ > 0;
    for (const auto& label : {scoreCurrent, multiplier, multiplierX, trick, stat, statType}) {
        ui::FinishTweens(*label);
        if (label == scoreCurrent)
            ui::Shake(label->GetTransform(), size, half, [this, hadPoints] { Cancelled(), TellLoss(hadPoints); });
        else ui::Shake(label->GetTransform(), size, half);
    }
    currentScoreCounter_ = currentMultiplier_ = 0;  // the labels still show what was lost
    secondsLost_ = 0, tellsLoss_ = true;
    if (hadPoints) named_ = -1, namedAt_ = Time::Now();
    ResetTrickArray();
}
void UITrick::Cancelled() {
    scoreCurrent->Set("0");
    multiplier->Set("");
    for (const auto& label : {multiplierX, multiplier, stat, statType, trick}) Show(label, false);
    ResetTrickArray();
}

// A player who was put back on the wheels would otherwise wonder where the points went.
void UITrick::TellLoss(bool hadPoints) {
    tellsLoss_ = false;
    if (!hadPoints) return TellCost(secondsLost_);
    DisplayTrick(kRed, secondsLost_ > 0
                           ? LanguageKey("trick_combo_lost_seconds", "COMBO LOST! -{0} SECONDS").With(secondsLost_)
                           : LanguageKey("trick_combo_lost", "COMBO LOST!"));
    HideMessageAfter(2);
}
// A message stands where tricks have their names, and must still be read.
bool UITrick::HoldsMessage() const {
    // Seconds that it stays, with the shake of a lost combo, before the name of a trick may replace it
    constexpr double kRead = 1.5;
    return named_ < 0 && !trick->Hidden() && Time::Now() - namedAt_ < kRead;
}
void UITrick::HideMessageAfter(double seconds) {
    messageEnds_ = Time::Now() + seconds;
    Call(&UITrick::HideMessage, seconds);
}
void UITrick::HideMessage() {
    if (named_ < 0 && Time::Reached(messageEnds_)) Show(trick, false);  // else it is that of an earlier message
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
    constexpr float kSeen = 0.06f;  // with less fuel, the flame can't be seen
    if (gauge) gauge->SetActive(trickMachine()->overtimeFuel > kSeen);
    Vec3 at = flame->GetTransform().LocalPosition();
    at.x = fuelStart + fuelTotal * Clamp01(trickMachine()->overtimeFuel);
    flame->GetTransform().SetLocalPosition(at);
}

void UITrick::Overtime() {
    if (!flame) return;
    MoveFlame();
    SetMaterial(*flame, blueflameMaterial.Get());
    DisplayTrick(kBlue, {"trick_overtime", "OVERTIME!"});
    named_ = -1, namedAt_ = Time::Now();
    for (const auto& label : {stat, statType}) Show(label, false);  // of the trick whose name stood here
    Jukebox::Play("OVERTIME");
    Jukebox::Swell(float(LevelOvertime()));
    TaggedEvents::Invoke("FireworkTrigger", "Overtime");
    Show(scoreOvertime);
    Show(scoreCurrent, false);
    HideMessageAfter(1.5);
    Call(&UITrick::HideOverTime, 1.5);
    if (UITimerCountDown* clock = UITimerCountDown::Instance()) {
        clock->SetBlue();
        clock->Add(LevelOvertime());
    }
    onOvertime.Raise();
}
void UITrick::HideOverTime() {
    Show(scoreOvertime, false);
    Show(scoreCurrent);
}

void UITrick::EndOvertime() {
    if (!flame) return;
    onEndOvertime.Raise();
    MoveFlame();
    if (UITimerCountDown* clock = UITimerCountDown::Instance()) {
        const int before = clock->TargetTime();
        clock->SetWhite();
        clock->Subtract(LevelOvertime(), 5);
        if (!clock->Stopped() && !clock->Paused()) TellCost(before - clock->TargetTime());
    }
    SetMaterial(*flame, flameMaterial.Get());
    Jukebox::NextTrack();
    Jukebox::SetVolume(Jukebox::kEventVolume);
}

// If overtime ended with a combo, the word about that tells it.
void UITrick::TellCost(int seconds) {
    secondsLost_ = seconds;
    if (seconds <= 0 || tellsLoss_) return;
    DisplayTrick(kRed, LanguageKey("trick_overtime_over", "OVERTIME OVER! -{0} SECONDS").With(seconds));
    named_ = -1, namedAt_ = Time::Now();
    for (const auto& label : {stat, statType}) Show(label, false);
    HideMessageAfter(2);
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
    t.Field("gauge", &UITrick::gauge);
    t.Field("timer", &UITrick::timer);
    t.Field("blueflameMaterial", &UITrick::blueflameMaterial);
    t.Field("flameMaterial", &UITrick::flameMaterial);
    t.Field("useComboScore", &UITrick::useComboScore);
    t.Field("fuel_total", &UITrick::fuelTotal);
    t.Field("fuel_start", &UITrick::fuelStart);
}

}  // namespace game
