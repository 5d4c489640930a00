#include "game/run/drag/heat.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/contact.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/store/trucks.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/digits.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/language.h"
#include "game/levels/objects/drag_strip.h"
#include "game/replay/ghost/replay_ghost.h"
#include "game/replay/session/replay_session.h"
#include "game/run/drag/finish_camera.h"
#include "game/run/drag/invented_runs.h"
#include "game/run/player_truck.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

// Seconds.
static constexpr float kWaitForOpponent = 5, kRollOut = 2, kAfterRespawn = 0.8f, kLeadInterval = 0.3f;

static void SetSplitSign(Vec3 gate, bool passed) {
    DragSplitsEntity* nearest = nullptr;
    float least = 25;
    for (DragSplitsEntity* sign : Find::All<DragSplitsEntity>())
        if (const float away = Distance(sign->GetTransform().Position(), gate); away < least) least = away, nearest = sign;
    if (nearest) passed ? nearest->Passed() : nearest->NotYetPassed();
}

// Sits on a body of a truck, and reports loose props that it hits.
class PropHitReporter final : public Behaviour {
public:
    std::function<void(const Body&)> report;

    void OnCollisionEnter(const Collision& hit) override {
        if (report && hit.otherBody && !hit.otherBody->Kinematic() && hit.otherBody->Get<RuntimeEntityBase>(Where::Above))
            report(*hit.otherBody);
    }
    static void Describe(Type<PropHitReporter>& t) { t.Name("KRB.RuntimeEditor.PropHitReporter").Base<Behaviour>(); }
};

static RunPlace PlaceOf(const Heat::Setting& setting, const TruckAsset& competitor) {
    RunPlace place = setting.place;
    place.start = setting.player.start;
    place.opponents = {{setting.competitor.start, &competitor}};
    return place;
}

// The heat watches the time itself, since a driver who has just crossed the line at the end still waits for the opponent.
static RunRules WithoutLimit(RunRules rules) {
    rules.seconds = 0;
    return rules;
}

// ---- Before the start

Heat::Heat(Setting given, Fixture::Pair pair)
    : competitorOne(*Database::Truck(pair.one.truck)),
      competitorTwo(*Database::Truck(pair.two.truck)),
      setting_(std::move(given)),
      pair_(pair),
      run_(*this, WithoutLimit(setting_.rules), PlaceOf(setting_, competitorTwo), setting_.truck),
      competitorReaction_(Random::Shared().Range(0.05f, 0.25f)) {}

Heat::~Heat() {
    for (const auto& reporter : reporters_)  // removed, since the truck stays for the next race
        if (reporter) reporter->report = nullptr, Destroy(reporter.Get());
    CheckpointBehaviour::DestroyAll();
    for (const auto& truck : run_.Opponents())
        if (truck) truck->inputController->DeInitialise(*truck);
}

void Heat::OnReady(Run& run) {
    RacingLine &line = *setting_.player.line, &other = *setting_.competitor.line;
    line.ResetRun();
    other.ResetRun();
    for (const TrackNode& node : line.nodes)
        if (node.isSplit) SetSplitSign(node.position, false);

    TruckRoot& competitor = *run.Opponents()[0];
    const auto computer = std::make_shared<InputAIStateMachine>();
    competitor.AddController(computer);
    computer->Initialise(competitor, other, line, setting_.competitor.length);

    display_ = &run.CreateDisplay<UIDrag>("ui_drag");
    display_->Reset();
    display_->dragSplits->bestTime->SetText(TimeHelperS::SSmmmDot(setting_.bestTime));
    display_->versus->SetVisibility(bool(setting_.place.flight));
    ShowNames();
    if (setting_.penalty > 0) WatchForProps();
    run.Truck().damageController->RemoveDamage(50);  // else a wheel could come off because of an earlier race
}

// The flight ends ahead of the trucks, so whoever starts on the right is seen on the left. Each name stands under its truck.
void Heat::ShowNames() {
    const RunPlace::Pose &own = setting_.player.start, &other = setting_.competitor.start;
    const bool startsOnRight = Dot(own.position - other.position, own.rotation * Vec3::Right()) > 0;
    display_->versus->SetNames(competitorOne.displayName, competitorTwo.displayName, !startsOnRight);
}

void Heat::WatchForProps() {
    const auto hit = [this](const Body& prop) {
        if (!run_.Running() || resultAt_ || std::ranges::count(propsHit_, &prop)) return;
        propsHit_.push_back(&prop);
        display_->dragSplits->timePenalty += setting_.penalty;
        display_->DisplayPenalty(Language::GetTranslation(
            setting_.penalty == 1 ? LanguageKey("drag_hit", "HIT! +1 SECOND")
                                  : LanguageKey("drag_hit_seconds", "HIT! +{0} SECONDS").With(setting_.penalty)));
    };
    for (Body* body : run_.Truck().GetAll<Body>(Where::Below)) {
        reporters_.push_back(&body->GetObject().Add<PropHitReporter>());
        reporters_.back()->report = hit;
    }
}

void Heat::OnCountdown(Run& run) {
    display_->versus->SetVisibility(false);
    display_->splitMenu->SetVisibility(true);
    display_->gadgetMenu->SetVisibility(true);
    display_->ShowGadget();
    if (NeedsAdvice()) display_->Advise({"drag_wait", "WAIT FOR GREEN"});
    run.Driver()->Initialise(run.Truck(), *setting_.player.line, setting_.player.length);
    start_.emplace(run.Truck(), *run.Driver());
    display_->dragLights->AddLightChangedDelegate([&run](UILights::Side side, UILights::Lights lights) {
        if (side == UILights::Side::Right && lights == UILights::Lights::Go) run.GoAt(Time::Now());
    });
    display_->dragLights->Show(0.5f);
    display_->dragLights->Drag(2 + Random::Shared().Range(0.5f, 1.f));
}

// ---- The start

void Heat::OnGo(Run& run) {
    green_ = Time::Now();
    start_->Green(green_);
    display_->dragSplits->Begin(green_);
    display_->dragSplits->allowSplitUpdate = true;
    display_->dragLights->RemoveLightChangedDelegate();
    display_->dragLights->Hide(3);

    const auto referee = [this](RacingLine& line, TruckRoot& truck, void (Heat::*reached)(const TrackNode&)) {
        CheckpointSetup(
            line, truck, [this, &line, reached](int node) { (this->*reached)(line.nodes[std::size_t(node)]); },
            float(green_));
    };
    TruckRoot& competitor = *run.Opponents()[0];
    referee(*setting_.competitor.line, competitor, &Heat::CheckpointReachedCompetitor);
    referee(*setting_.player.line, run.Truck(), &Heat::CheckpointReachedPlayer);
    competitor.trickController->Enable();
    competitor.inputController->isInit = true;

    guide_.emplace(*setting_.player.line);
    if (NeedsAdvice()) {
        guide_->AlwaysShowArrow();
        display_->Advise(
            LanguageKey("drag_follow_arrow", "FOLLOW THE ARROW! YOU HAVE {0} SECONDS").With(setting_.rules.seconds), 4);
    }
    ReplaySession::SetClock([panel = display_->dragSplits] { return panel ? panel->RaceTime() : NAN; }, false);
    ReplayGhost::SetClock([panel = display_->dragSplits] { return panel ? panel->TimeSinceStart() : NAN; });
    if (setting_.onGo) setting_.onGo();
}

void Heat::ManualFixedUpdate() {
    if (!start_ || run_.CurrentPhase() == Run::Phase::Over) return;
    start_->Step(Time::Now(), *display_);
    if (run_.Running() && !resultAt_) display_->dragSplits->ManualFixedUpdate();
}

// ---- The race

void Heat::OnRun(Run& run) {
    if (resultAt_ ? Time::Reached(*resultAt_) : SecondsLeft() <= 0) return run.Finish();
    if (!resultAt_) TellTimeLeft();
    if (resultAt_ || !Time::Reached(nextLead_)) return;
    nextLead_ = Time::Now() + kLeadInterval;
    run.Truck().ManualSlowUpdate();
    ShowLead();
    guide_->WatchForMissedGate(run.Truck());
}

static float TimeOf(const RacingLine& line) {
    float seconds = 0;
    for (const int split : line.splits) seconds += line.nodes[std::size_t(split)].checkpointSplitSpan;
    return seconds;
}

// As long as nobody has finished, whoever has come farther leads. From then on it is the one who the result will say has won:
// how far the trucks have come was measured a moment ago, and they drive on beyond the line.
void Heat::ShowLead() {
    const RacingLine &own = *setting_.player.line, &other = *setting_.competitor.line;
    float way = run_.Driver()->trackPercentage;
    const float otherWay = run_.Opponents()[0]->inputController->trackPercentage;
    const bool isFirst = own.finished && (!other.finished || HeatResult::IsFirst(TimeOf(own) + Penalty(), TimeOf(other)));
    if (isFirst) way = std::max(way, std::nextafter(otherWay, kInfinity));
    else if (other.finished) way = std::min(way, std::nextafter(otherWay, 0.f));
    display_->dragSplits->Positions(way, otherWay, setting_.competitor.line->Path().Length());
    display_->dragSplits->UpdateLead();
}

void Heat::TellTimeLeft() {
    constexpr int kWarns = 15;
    const int left = int(std::ceil(SecondsLeft()));
    if (left > kWarns || std::exchange(secondsLeft_, left) == left) return;
    display_->Advise(left == 1 ? LanguageKey("drag_second_left", "1 SECOND LEFT")
                               : LanguageKey("drag_seconds_left", "{0} SECONDS LEFT").With(left),
                     1.2f);
}

std::optional<RunPlace::Pose> Heat::RespawnPlace(Run& run) {
    const auto& point = setting_.player.line->GetClosestRespawnPoint(run.Truck().chassis->GetTransform().Position());
    return RunPlace::Pose{point.position, Quat::Look(point.forward)};
}

void Heat::OnRespawned(Run& run) {
    if (run.Running()) start_->Block(Time::Now(), kAfterRespawn);
}

void Heat::OnMenu(Run&, PauseMenuAction action) {
    const auto tell = setting_.onMenu;  // a copy, since the call may end this heat
    tell(action);
}

PauseLoss Heat::WouldLose(Run&, PauseMenuAction action) { return setting_.wouldLose(action); }

void Heat::ShowPanel(bool shown) {
    display_->gadgetMenu->SetVisibility(shown);
    if (!shown) display_->dragLights->Hide(0);
}

void Heat::CheckpointReachedPlayer(const TrackNode& node) {
    if (guide_) guide_->PointToNextGate();
    if (node.isSplit) SetSplitSign(node.position, true);
    if (!run_.Running() || resultAt_ || !node.IsTimed()) return;
    display_->DisplaySplit(node, TimeHelperS::SSmmmDot(node.checkpointReachTime - float(green_)));
    if (!node.isFinishLine) return;
    display_->StopAdvising();  // the seconds left no longer matter
    guide_.reset();
    WatchFinishOf(*run_.Opponents()[0], run_.Truck());
    ShowLead();
    PullUp();
    resultAt_ = Time::Now() + (setting_.competitor.line->finished ? kRollOut : kWaitForOpponent);
}

// Stops the truck by itself, since players no longer see it, and could drive it into the other one. The replay and the
// ghost's board still ask its driver how far it has come.
void Heat::PullUp() {
    const auto driver = std::make_shared<InputPullUp>();
    driver->dragRacingLine = setting_.player.line;
    driver->trackPercentage = run_.Driver()->trackPercentage;
    run_.Truck().AddController(driver);
}

void Heat::CheckpointReachedCompetitor(const TrackNode& node) {
    if (!node.isFinishLine) return;
    TruckRoot& competitor = *run_.Opponents()[0];
    competitor.inputController->blocked = true;
    competitor.AIStateController()->OnCompleteRace();
    if (!resultAt_) return;
    resultAt_ = Time::Now() + kRollOut;
    ShowLead();  // a penalty may have cost the player the first place
}

// ---- The result

// `driver`: null if the player gave up before the countdown
static HeatFacts::Lane Read(const RacingLine& line, const InputBase* driver, float reactionTime) {
    HeatFacts::Lane lane{
        .finished = line.finished, .reactionTime = reactionTime, .progress = driver ? driver->trackPercentage : 0};
    for (std::size_t i = 0; i < std::min(line.splits.size(), lane.splits.size()); i++)
        lane.splits[i] = line.nodes[std::size_t(line.splits[i])].checkpointSplitSpan;
    return lane;
}

void Heat::OnOver(Run& run, End how) {
    RacingLine& other = *setting_.competitor.line;
    const std::vector<float> estimates = other.CalculateSplitTimes();
    forfeit_ = how == End::GivenUp;
    HeatFacts facts{.player = Read(*setting_.player.line, run.Driver(), start_ ? start_->Reaction() : 0),
                    .competitor = Read(other, run.Opponents()[0]->inputController.get(), competitorReaction_),
                    .forfeit = forfeit_,
                    .invented = InventSplits(setting_.level, competitorTwo),
                    .estimatedTime = std::reduce(estimates.begin(), estimates.end())};
    if (facts.player.finished) facts.player.splits.back() += Penalty();
    result_.emplace(facts, setting_.level);
    result_->player.displayName = competitorOne.displayName;
    result_->competitor.displayName = competitorTwo.displayName;
    display_->SetVisibility(false);
    start_.reset();

    const bool timed = result_->player.outcome == HeatResult::Outcome::Timed;
    ReplaySession::SetResult(result_->Won() ? 1 : 2, 2, timed ? result_->player.total : 0, !timed);
    if (forfeit_) ReplaySession::FinishRun();  // a race that was given up counts as a race of the event, too
    run.OfferMenu();
    setting_.onOver();
}

static Fixture::Run RunOf(Fixture::Entrant entrant, const TruckRoot& truck, const HeatResult::Side& side, Splits ranked) {
    return {entrant, ranked, truck.trickController->total, side.reactionTime, side.outcome == HeatResult::Outcome::Timed};
}

std::pair<Fixture::Run, Fixture::Run> Heat::Runs() const {
    return {RunOf(pair_.one, run_.Truck(), result_->player, result_->PlayerRanked()),
            RunOf(pair_.two, *run_.Opponents()[0], result_->competitor, result_->CompetitorRanked())};
}

}  // namespace game
