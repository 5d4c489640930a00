#include "game/modes/levels/floor_is_lava_runner.h"

#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/part.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/effects/engine_fire.h"
#include "game/driving/hud/signs.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/language.h"
#include "game/levels/gamemodes/point_to_point_data.h"
#include "game/levels/objects/course/lava.h"
#include "game/levels/objects/moving/flipper.h"
#include "game/levels/objects/zones/holds.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

static constexpr double kStuckSeconds = 1.2;  // seconds to see what has happened
static constexpr Colour kEarned{1, 0.77f, 0.24f, 1};
static constexpr const char* kGoalNames[] = {"finish", "time", "noHit"};  // in the order of Goals

std::vector<GameModeRunnerBase::PlayMode> FloorIsLavaGameModeRunner::GetPlayModes() const {
    return {{GamemodeTag(), ModeName(), Mode().GameModeEnabled() && Get<FloorIsLavaData>()->AllowPointToPoint()}};
}

const Transform& FloorIsLavaGameModeRunner::StartPlace() const {
    return Get<FloorIsLavaData>()->startPosition->GetTransform();
}

RunRules FloorIsLavaGameModeRunner::Rules() const {
    RunRules rules = GameModeRunnerBase::Rules();
    rules.seconds = Get<FloorIsLavaData>()->TimeLimit();
    return rules;
}

void FloorIsLavaGameModeRunner::OnReady(Run& run) {
    const FloorIsLavaData& course = *Get<FloorIsLavaData>();
    course.lava->SetEnabled(false);  // the lava only rises after the start
    checkpoint_ = nullptr;
    clean_ = true;
    swallowed_ = false;
    stars_ = 0;

    display_ = &ShowDisplay<UIPointToPoint>(run, "ui_point_to_point");
    const auto showGoals = [this](LanguageId) {
        const auto goals = Goals();
        for (std::size_t i = 0;
             const auto& text : {display_->objective1Text, display_->objective2Text, display_->objective3Text})
            text->Set(Language::GetTranslation(goals[i++]));
    };
    showGoals(Language::CurrentLanguage());
    triggers_.push_back(Language::OnLanguageChanged.Add(showGoals));
    run.ShowClock(*display_->timer);
}

// Moving obstacles start from the same position in each try, so that drivers can learn when to pass them.
void FloorIsLavaGameModeRunner::OnCountdown(Run&) {
    for (auto* machine : Find::All<ObstacleFlipperController>()) machine->Reset();
}

void FloorIsLavaGameModeRunner::OnGo(Run& run) {
    GameModeRunnerBase::OnGo(run);
    display_->LeaveLights();
    Get<FloorIsLavaData>()->lava->SetEnabled(true);
    triggers_.push_back(FinishTrigger::onHit.Add([this, &run](Collider& by) {
        if (IsPlayer(by)) run.Finish();
    }));
    triggers_.push_back(CheckpointTrigger::onHit.Add([this](Transform& checkpoint, Collider& by) {
        if (IsPlayer(by)) checkpoint_ = &checkpoint;
    }));
    triggers_.push_back(RestartTrigger::onHit.Add([this, &run](RestartTriggerBehaviour what) {
        if (run.Running() && sendingBack_.Done()) sendingBack_ = SendBack(what);
    }));
}

bool FloorIsLavaGameModeRunner::IsPlayer(const Collider& collider) const {
    return run_->Running() && sendingBack_.Done() && TruckOf(collider) == &run_->Truck();
}

// Lets a truck stop within its own length, as in lava.
static std::vector<ZoneHold> Freeze(const TruckRoot& truck) {
    constexpr float kDrag = 15, kSpinDrag = 7;
    std::vector<ZoneHold> held;
    for (Body* body : truck.GetAll<Body>(Where::Below))
        if (!body->Kinematic()) held.push_back(WithDamping(*body, kDrag, kSpinDrag, body->GetObject().Layer()));
    return held;
}

static void Explode(const TruckRoot& truck) {
    const Vec3 middle = truck.chassis->GetTransform().Position(), up = Vec3::Up();
    EngineFire::Flare(middle, up);
    ScrapeFX::Sparks(middle, up, 30);
    BreakawayPart::PlayBreakFx(middle);
    for (Body* body : truck.GetAll<Body>(Where::Below))
        if (!body->Kinematic()) body->SetVelocity(body->Velocity() * 0.3f + up * 11);
    truck.chassis->SetSpin(truck.chassis->Spin() + truck.chassis->GetTransform().Forward() * 4);
}

Task<> FloorIsLavaGameModeRunner::SendBack(RestartTriggerBehaviour what) {
    run_->Hold(true);
    std::vector<ZoneHold> frozen;
    if (what == RestartTriggerBehaviour::Freeze) frozen = Freeze(run_->Truck());
    if (what == RestartTriggerBehaviour::Explode) Explode(run_->Truck());
    if (what != RestartTriggerBehaviour::Nothing) co_await GameSeconds(kStuckSeconds);
    frozen.clear();
    if (!run_->Running()) co_return;
    if (LavaCovers(BackTo())) {  // put back there, the truck could never get out
        swallowed_ = true;
        co_return run_->GiveUp();
    }
    run_->Hold(false);
    run_->Respawn();
    co_await GameSeconds(0.2);  // contacts of the old place are still being reported
}

const Transform& FloorIsLavaGameModeRunner::BackTo() const { return checkpoint_ ? *checkpoint_ : StartPlace(); }

bool FloorIsLavaGameModeRunner::LavaCovers(const Transform& place) const {
    const LavaData& floor = *Get<FloorIsLavaData>()->lava;
    return floor.lava && place.Position().y < floor.lava->Position().y;
}

std::optional<RunPlace::Pose> FloorIsLavaGameModeRunner::RespawnPlace(Run&) { return RunPlace::Pose::On(BackTo()); }

void FloorIsLavaGameModeRunner::OnRespawned(Run& run) {
    clean_ = false;
    if (const auto trigger = Get<FloorIsLavaData>()->lava->trigger)
        for (const Body* body : run.Truck().GetAll<Body>(Where::Below)) trigger->RestoreDamping(*body);
}

std::array<LanguageKey, 3> FloorIsLavaGameModeRunner::Goals() const {
    const float limit = float(Get<FloorIsLavaData>()->TwoStarsTimeLimit());
    return {LanguageKey("run_goal_finish", "Reach the finish"),
            LanguageKey("run_goal_time", "Within {0}").With(TimeHelperS::MMSS(limit)),
            LanguageKey("run_goal_clean", "Without a restart")};
}

GameModeRunnerBase::Result FloorIsLavaGameModeRunner::Judge(Run& run, End how) {
    Result result{{"run_time_up", "TIME UP"}, {"run_not_finished", "You did not reach the finish."}};
    if (swallowed_) result.title = {"run_swallowed", "THE LAVA GOT YOU"};
    const bool finished = how == End::Finished;
    const float seconds = float(run.Seconds());
    const bool inTime = seconds <= float(Get<FloorIsLavaData>()->TwoStarsTimeLimit());
    const std::pair<Ref<ui::sprite::Part>, bool> stars[] = {
        {display_->star1, finished}, {display_->star2, finished && inTime}, {display_->star3, finished && clean_}};
    for (std::size_t i = 0; const LanguageKey& goal : Goals()) {
        const auto& [star, earned] = stars[i++];
        if (earned) star->SetColour(kEarned), stars_++;
        result.objectives.push_back({goal, earned, kGoalNames[i - 1]});
    }
    if (!finished) return result;
    result.title = {"run_finished", "FINISHED"};
    result.message = LanguageKey("run_lava_result", "Time: {0}\nStars: {1} of 3").With(TimeHelperS::MSSmm(seconds), stars_);
    result.score = int(seconds * 1000);
    return result;
}

void FloorIsLavaGameModeRunner::OnTearDown() {
    triggers_.clear();
    sendingBack_.Stop();
}

void FloorIsLavaGameModeRunner::Describe(Type<FloorIsLavaGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.FloorIsLavaGameModeRunner").Base<GameModeRunnerBase>();
}

}  // namespace game
