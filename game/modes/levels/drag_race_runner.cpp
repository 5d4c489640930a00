#include "game/modes/levels/drag_race_runner.h"

#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/contact.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/localization/clock_texts.h"
#include "game/modes/levels/dragrace_data.h"
#include "game/online/levels/published_level.h"
#include "game/replay/ghost/replay_ghost.h"
#include "game/replay/session/replay_session.h"

using namespace engine;

namespace game {
namespace {

constexpr float kLeadInterval = 0.3f;
constexpr float kGentlestOpponent = 0.85f, kHardestOpponent = 1.3f;  // shares of its power

struct LaneChoice final : GameModeRunnerBase::IGameModeRunnerParameters {
    explicit LaneChoice(Ref<RacingLineData> lane) : lane(std::move(lane)) {}
    Ref<RacingLineData> lane;
};

// On a body of a truck: tells of the loose props that it meets.
class PropHitReporter final : public Behaviour {
public:
    std::function<void(const Body&)> report;

    void OnCollisionEnter(const Collision& hit) override {
        if (hit.otherBody && !hit.otherBody->Kinematic() && hit.otherBody->Get<RuntimeEntityBase>(Where::Above))
            report(*hit.otherBody);
    }
    static void Describe(Type<PropHitReporter>& t) { t.Name("KRB.RuntimeEditor.PropHitReporter").Base<Behaviour>(); }
};

}  // namespace

std::vector<GameModeRunnerBase::PlayMode> DragRaceGameModeRunner::GetPlayModes() const {
    std::vector<PlayMode> modes;
    for (const auto& lane : Get<DragraceData>()->m_racingDatas)
        modes.push_back({GamemodeTag(), LanguageKey("run_drag_lane", "{0}: Lane {1}").With(ModeName(), lane->LineNumber),
                         Mode().GameModeEnabled() && lane->DragLineCreated(), std::make_shared<LaneChoice>(lane)});
    return modes;
}

void DragRaceGameModeRunner::OnInitialize() {
    const auto* choice = dynamic_cast<const LaneChoice*>(parameters.get());
    lane_ = choice ? choice->lane.Get() : Get<DragraceData>()->SetSpawnPoint();
    if (!lane_ || !lane_->RacingLine()) throw Error("The drag race of this level has no racing line.");
}

void DragRaceGameModeRunner::OnSetUp() {
    if (publishedLevel && !publishedLevel->Id().empty()) Rivals::Prefetch({{}, publishedLevel->Id(), RecordedMode()});
    playerTime = opponentTime = std::nullopt;
    propsHit_.clear();
    lane_->RacingLine()->ResetRun();
    if (lane_->pairedRacingLine->RacingLine()) AddOpponent(*lane_->pairedRacingLine);

    display_ = &CreateDisplay<UIDrag>("ui_drag");
    display_->Reset();
    display_->SetVisibility(false);
    if (!Get<DragraceData>()->CollisionPenaltyToggle) return;
    for (Body* body : truck->GetAll<Body>(Where::Below))
        body->GetObject().Add<PropHitReporter>().report = [this](const Body& prop) { OnPropHit(prop); };
}

void DragRaceGameModeRunner::AddOpponent(RacingLineData& lane) {
    constexpr float kLeast = RacingLineData::MIN_DIFFICULTY, kMost = RacingLineData::MAX_DIFFICULTY;
    const float hardness = (lane_->GetDifficulty(lane.TrackLength()) - kLeast) / (kMost - kLeast);
    opponent_ = CreateOpponents({&lane.GetTransform()}, Lerp(kGentlestOpponent, kHardestOpponent, hardness)).at(0);
    lane.RacingLine()->ResetRun();
    const auto computer = std::make_shared<InputAIStateMachine>();
    opponent_->AddController(computer);
    computer->Initialise(*opponent_, *lane.RacingLine(), *lane_->RacingLine(), lane.TrackLength());
}

void DragRaceGameModeRunner::OnGo() {
    RacingLine& line = *lane_->RacingLine();
    driver->Initialise(*truck, line, lane_->TrackLength());
    display_->splitMenu->SetVisibility(true);
    display_->gadgetMenu->SetVisibility(true);
    display_->ShowGadget();
    display_->dragSplits->Begin(Time::Now());
    display_->dragSplits->allowSplitUpdate = true;
    KRBRacingLine::CheckpointSetup(
        line, *truck, [this, &line](int node) { OnPlayerGate(line.nodes[std::size_t(node)]); }, float(Time::Now()));
    if (!opponent_) return;

    RacingLine& other = *lane_->pairedRacingLine->RacingLine();
    opponent_->inputController->isInit = true;
    const auto reached = [this, &other](int node) {
        if (!other.nodes[std::size_t(node)].isFinishLine) return;
        opponentTime = display_->dragSplits->TimeSinceStart();
        opponent_->AIStateController()->OnCompleteRace();
    };
    KRBRacingLine::CheckpointSetup(other, *opponent_, reached, float(Time::Now()));
}

void DragRaceGameModeRunner::OnRecording() {
    ReplaySession::SetClock([panel = display_->dragSplits] { return panel ? panel->RaceTime() : NAN; }, false);
    ReplayGhost::SetClock([panel = display_->dragSplits] { return panel ? panel->TimeSinceStart() : NAN; });
}

void DragRaceGameModeRunner::OnPhysics() {
    if (CurrentPhase() == Phase::Running) display_->dragSplits->ManualFixedUpdate();
}

void DragRaceGameModeRunner::OnPlayerGate(const TrackNode& node) {
    display_->dragSplits->CheckpointReached(node);
    if (node.isFinishLine) playerTime = display_->dragSplits->RaceTime();
}

void DragRaceGameModeRunner::OnPropHit(const Body& prop) {
    if (CurrentPhase() != Phase::Running || playerTime || std::ranges::count(propsHit_, &prop)) return;
    propsHit_.push_back(&prop);
    display_->dragSplits->timePenalty += Get<DragraceData>()->m_collisionPenaltySeconds;
    display_->DisplayPenalty("+" + TimeHelperS::SmmmDot(display_->dragSplits->timePenalty));
}

void DragRaceGameModeRunner::OnRun() {
    // While a penalty runs out, the other may still win.
    if (playerTime && (!opponent_ || opponentTime || display_->dragSplits->TimeSinceStart() > *playerTime)) return Judge();
    if (!opponent_ || !Time::Reached(nextLead_)) return;
    nextLead_ = Time::Now() + kLeadInterval;
    truck->ManualSlowUpdate();
    display_->dragSplits->Positions(driver->trackPercentage, opponent_->inputController->trackPercentage,
                                    lane_->TrackLength());
    display_->dragSplits->UpdateLead();
}

void DragRaceGameModeRunner::Judge() {
    const std::string time = TimeHelperS::MSSmm(*playerTime);
    const int ms = int(*playerTime * 1000);  // cut off, as on the display
    const bool lost = opponentTime && *opponentTime < *playerTime;
    ReplaySession::SetResult(opponent_ ? 1 + lost : 0, opponent_ ? 2 : 1, *playerTime, false);
    if (lost)
        return Finish(
            {"run_lost", "YOU LOSE"},
            LanguageKey("run_drag_times", "Time: {0}\nOpponent: {1}").With(time, TimeHelperS::MSSmm(*opponentTime)), ms);
    if (opponent_) lane_->IncreaseSetDifficulty();
    Finish(opponent_ ? LanguageKey("run_won", "YOU WIN") : LanguageKey("run_finished", "FINISHED"),
           LanguageKey("run_drag_time", "Time: {0}").With(time), ms);
}

void DragRaceGameModeRunner::Respawn() {
    const auto& point = lane_->RacingLine()->GetClosestRespawnPoint(truck->GetTransform().Position());
    truck->Respawn(point.position, Quat::Look(point.forward), false);
}

void DragRaceGameModeRunner::OnTearDown() {
    KRBRacingLine::CheckpointBehaviour::DestroyAll();
    if (opponent_) opponent_->inputController->DeInitialise(*opponent_);
    opponent_ = nullptr;
}

void DragRaceGameModeRunner::Describe(Type<DragRaceGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.DragRaceGameModeRunner").Base<GameModeRunnerBase>();
}

}  // namespace game
