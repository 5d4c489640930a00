#include "game/modes/levels/simple_runners.h"

#include <fmt/format.h>

#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/hud/signs.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/localization/composite_format.h"
#include "game/levels/gamemodes/simple_modes.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

static const LanguageKey kTimeUp{"run_time_up", "TIME UP"};

const Transform& FreeroamGameModeRunner::StartPlace() const { return *Get<FreeroamData>()->spawn; }

void FreeroamGameModeRunner::OnSetUp() {
    CreateTrickDisplay().timer->SetVisibility(false);
    truck->trickController->OverTimeAllowed = false;
}

void FreeroamGameModeRunner::Describe(Type<FreeroamGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.FreeroamGameModeRunner").Base<GameModeRunnerBase>();
}

const Transform& FreestyleGameModeRunner::StartPlace() const { return *Get<FreestyleData>()->spawns.front(); }

void FreestyleGameModeRunner::OnSetUp() {
    PrepareClock(*CreateTrickDisplay().timer, seconds, [this] { OnTimeUp(); });
}

void FreestyleGameModeRunner::OnTimeUp() {
    TrickMachine& tricks = *truck->trickController;
    tricks.StickTrick();
    tricks.Disable();
    Finish(kTimeUp, LanguageKey("run_freestyle_result", "You scored {0} points.").With(FormatNumber(tricks.Total, "N0")),
           tricks.Total);
}

void FreestyleGameModeRunner::Describe(Type<FreestyleGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.FreestyleGameModeRunner").Base<GameModeRunnerBase>();
    t.Field("seconds", &FreestyleGameModeRunner::seconds);
}

const Transform& ChallengeGameModeRunner::StartPlace() const { return *Get<ChallengeData>()->spawn; }

void ChallengeGameModeRunner::OnSetUp() {
    const auto all = Find::All<ChallengeMeasureData>();
    zones_.assign(all.begin(), all.end());
    everywhere_ = zones_.size() == 1;
    if (!everywhere_) std::erase(zones_, Ref(Get<ChallengeMeasureData>()));
    for (const auto& zone : zones_) zone->ResetMeasurement();

    display_ = &CreateDisplay<UIPointToPoint>("ui_point_to_point");
    for (const auto& unused : {display_->objective2Text, display_->objective3Text})
        unused->GetTransform().Parent()->GetObject().SetActive(false);
    PrepareClock(*display_->timer, Get<ChallengeData>()->Duration(),
                 [this] { Finish(kTimeUp, LanguageKey::Raw(ResultText()), RoundToInt(Result())); });
    ShowResult();
}

void ChallengeGameModeRunner::OnRun() {
    for (const auto& zone : zones_)
        if (zone && (everywhere_ || zone->IsPlayerInside(truck.Get())))
            zone->Sample(*truck, Get<ChallengeData>()->SelectedType());
    if (std::abs(Result() - shown_) >= 0.05f) ShowResult();
}

float ChallengeGameModeRunner::Result() const {
    const bool isSum = ChallengeMetrics::IsSum(Get<ChallengeData>()->SelectedType());
    float result = 0;
    for (const auto& zone : zones_)
        if (zone) result = isSum ? result + zone->Accumulated() : std::max(result, zone->Best());
    return result;
}

std::string ChallengeGameModeRunner::ResultText() const {
    const ChallengeType type = Get<ChallengeData>()->SelectedType();
    return fmt::format("{}: {} {}", ChallengeMetrics::Label(type), FormatNumber(Result(), "0.#"),
                       ChallengeMetrics::Units(type));
}

void ChallengeGameModeRunner::ShowResult() {
    shown_ = Result();
    display_->objective1Text->Set(ResultText());
}

void ChallengeGameModeRunner::Describe(Type<ChallengeGameModeRunner>& t) {
    t.Name("KRB.RuntimeEditor.ChallengeGameModeRunner").Base<GameModeRunnerBase>();
}

}  // namespace game
