#include "game/driving/hud/end_screen.h"

#include <algorithm>
#include <utility>

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/tween.h"
#include "game/driving/hud/counters.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/ui/labels.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

void UIEndScreen::OnAwake() { instance_ = this; }  // it is not among the menus that are known by name

void UIEndScreen::OnUpdateLanguage() {
    Translate(*this, {{"sponsor_name", "SPONSOR CASH"},
                      {"winnings_name", "WINNINGS"},
                      {"repair_cost_name", "DAMAGE"},
                      {"tap", TapToContinue()}});
}

void UIEndScreen::Expect(const Winnings& winnings) {
    winnings_ = winnings;
    cash->Get<UICash>()->onItsWay = WinningsMoney() + SponsorMoney();
}

void UIEndScreen::ShowWinnings(float damage) {
    winningsCash->SetCash(WinningsMoney(), 1);
    sponsorCash->SetCash(winnings_.sponsor.amount, winnings_.sponsor.times);
    repairs->Set(std::to_string(RoundToInt(damage * 100)) + "%");
    SoundManager::StartCashTick();
    winningsCash->cashFinished = [this] { MoveWinnings(); };
    sponsorCash->cashFinished = [this] { MoveSponsor(); };
}

void UIEndScreen::OnCheckRacePosition(int raceposition) {
    pos = raceposition;
    GameModeMachine::onWinEvent = raceposition == 1;
    tap->SetActive(true);
    screenButton->works = true;
}

// ---- The money: it counts up, then flies to the player's cash

void UIEndScreen::Finish() {
    sponsorCash->Finish();
    winningsCash->Finish();
}

void UIEndScreen::MoveWinnings() {
    SoundManager::StopCashTick();
    Fly(winningsAnimated.Get(), WinningsMoney());
}
void UIEndScreen::MoveSponsor() { Fly(sponsorAnimated.Get(), SponsorMoney()); }

void UIEndScreen::Fly(Label* label, int amount) {
    cash->Get<UICash>()->onItsWay -= amount;
    if (!label) return;
    label->Set(FormatNumber(amount, "$#,##0"));
    label->Hide(false);
    // It shrinks on its way, so that nobody reads its digits as part of the sum that it flies to
    constexpr float kArrives = 0.2f;
    const ui::TweenOptions flight{.seconds = 0.5f, .ease = ui::Ease::Linear};
    ui::ScaleTo(label->GetTransform(), label->GetTransform().LocalScale() * kArrives, flight);
    ui::MoveTo(label->GetTransform(), cash->GetTransform().LocalPosition(), flight, [label] { label->Hide(true); });
}

void UIEndScreen::OnDestroy() {
    Menu::OnDestroy();
    SoundManager::StopCashTick();
}

// ---- What templates set

void UIEndPosition::Describe(Type<UIEndPosition>& t) {
    t.Name("UIEndPosition").Base<Behaviour>();
    t.Field("position", &UIEndPosition::position);
    t.Field("score", &UIEndPosition::score);
    t.Field("points", &UIEndPosition::points);
    t.Field("cash", &UIEndPosition::cash);
}
void UIEndPositions::Describe(Type<UIEndPositions>& t) {
    t.Name("UIEndPositions").Base<Behaviour>();
    t.Field("item", &UIEndPositions::item);
    t.Field("first", &UIEndPositions::first);
}
void UIEndScreen::Describe(Type<UIEndScreen>& t) {
    t.Name("UIEndScreen").Base<Menu>();
    t.Field("tap", &UIEndScreen::tap);
    t.Field("repairs", &UIEndScreen::repairs);
    t.Field("cash", &UIEndScreen::cash);
    t.Field("sponsor_animated", &UIEndScreen::sponsorAnimated);
    t.Field("winnings_animated", &UIEndScreen::winningsAnimated);
    t.Field("sponsor_cash", &UIEndScreen::sponsorCash);
    t.Field("winnings_cash", &UIEndScreen::winningsCash);
    t.Field("screenButton", &UIEndScreen::screenButton);
    t.Field("positions", &UIEndScreen::positions);
}

}  // namespace game
