#include "game/modes/levels/floor_is_lava_runner.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/part.h"
#include "game/driving/hud/signs.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/language.h"
#include "game/levels/gamemodes/point_to_point_data.h"
#include "game/levels/objects/course/lava.h"
#include "game/run/player_truck.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

static constexpr double kStuckSeconds = 1.2;  // so that the player sees what happened
static constexpr Colour kEarned{1, 0.77f, 0.24f, 1};

std::vector<GameModeRunnerBase::PlayMode> FloorIsLavaGameModeRunner::GetPlayModes() const {
    return {{GamemodeTag(), ModeName(), Mode().GameModeEnabled() && Get<FloorIsLavaData>()->AllowPointToPoint()}};
}

const Transform& FloorIsLavaGameModeRunner::StartPlace() const {
    return Get<FloorIsLavaData>()->startPosition->GetTransform();
}

void FloorIsLavaGameModeRunner::OnSetUp() {
    const FloorIsLavaData& course = *Get<FloorIsLavaData>();
    course.lava->SetEnabled(false);  // it rises from the start on
    checkpoint_ = nullptr;
    clean_ = true;
    stars_ = 0;

    display_ = &CreateDisplay<UIPointToPoint>("ui_point_to_point");
    display_->objective1Text->Set(Language::GetTranslation({"run_goal_finish", "Reach the finish"}));
    display_->objective2Text->Set(Language::GetTranslation(
        LanguageKey("run_goal_time", "Within {0}").With(TimeHelperS::MMSS(float(course.TwoStarsTimeLimit())))));
    display_->objective3Text->Set(Language::GetTranslation({"run_goal_clean", "Without a restart"}));
    PrepareClock(*display_->timer, course.TimeLimit(),
                 [this] { Finish({"run_time_up", "TIME UP"}, {"run_not_finished", "You did not reach the finish."}); });
}

void FloorIsLavaGameModeRunner::OnGo() {
    startedAt_ = Time::Now();
    Get<FloorIsLavaData>()->lava->SetEnabled(true);
    triggers_.push_back(FinishTrigger::OnHit.Add([this](Collider& by) {
        if (IsPlayer(by)) OnFinishLine();
    }));
    triggers_.push_back(CheckpointTrigger::OnHit.Add([this](Transform& checkpoint, Collider& by) {
        if (IsPlayer(by)) checkpoint_ = &checkpoint;
    }));
    triggers_.push_back(RestartTrigger::OnHit.Add([this](RestartTriggerBehaviour what) {
        if (CurrentPhase() == Phase::Running && sendingBack_.Done()) sendingBack_ = SendBack(what);
    }));
}

bool FloorIsLavaGameModeRunner::IsPlayer(const Collider& collider) const {
    return CurrentPhase() == Phase::Running && sendingBack_.Done() && TruckOf(collider) == truck.Get();
}

Task<> FloorIsLavaGameModeRunner::SendBack(RestartTriggerBehaviour what) {
    driver->AllowInput = false;
    if (what != RestartTriggerBehaviour::Nothing) co_await GameSeconds(kStuckSeconds);
    if (CurrentPhase() != Phase::Running) co_return;
    Respawn();
    driver->AllowInput = true;
    co_await GameSeconds(0.2);  // contacts of the old place are still being reported
}

void FloorIsLavaGameModeRunner::Respawn() {
    clean_ = false;
    const Transform& place = checkpoint_ ? *checkpoint_ : StartPlace();
    truck->MoveToGround(place.Position(), Heading(place));
}

void FloorIsLavaGameModeRunner::OnFinishLine() {
    const float seconds = float(Time::Now() - startedAt_);
    const bool inTime = seconds <= float(Get<FloorIsLavaData>()->TwoStarsTimeLimit());
    for (const auto& [star, earned] :
         {std::pair(display_->star1, true), {display_->star2, inTime}, {display_->star3, clean_}})
        if (earned) star->SetColour(kEarned), stars_++;
    Finish({"run_finished", "FINISHED"},
           LanguageKey("run_lava_result", "Time: {0}\nStars: {1} of 3").With(TimeHelperS::MSSmm(seconds), stars_),
           int(seconds * 1000));
}

void FloorIsLavaGameModeRunner::OnTearDown() {
    triggers_.clear();
    sendingBack_.Stop();
}

void FloorIsLavaGameModeRunner::Describe(Type<FloorIsLavaGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.FloorIsLavaGameModeRunner").Base<GameModeRunnerBase>();
}

}  // namespace game
