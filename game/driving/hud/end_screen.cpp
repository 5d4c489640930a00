#include "game/driving/hud/end_screen.h"

#include <utility>

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/tween.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/driving/hud/counters.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {
namespace {

constexpr int kWinningsTimes = 12, kSponsorTimes = 6;
constexpr std::pair<const char*, const char*> kTexts[] = {
    // child, key
    {"sponsor_name", "SPONSOR CASH"},
    {"winnings_name", "WINNINGS"},
    {"repair_cost_name", "DAMAGE"},
    {"tap", "TAP TO CONTINUE"},
};

}  // namespace

void UIEndScreen::OnAwake() { instance = this; }  // it is not among the menus that are known by name
void UIEndScreen::OnEnable() { winningsMultiplier->GetObject().SetActive(false); }

void UIEndScreen::OnUpdateLanguage() {
    for (const auto& [child, key] : kTexts)
        if (const Transform* found = GetTransform().Find(child))
            if (auto* label = found->Get<Label>()) label->Set(Language::GetTranslation(LanguageKey(key)));
}

void UIEndScreen::ShowWinnings(int money, int sponsor, float damage, std::string gamemode) {
    _gamemode = std::move(gamemode);
    winnings_money = money * kWinningsTimes;
    winnings_cash->SetCash(winnings_money, 1);
    winningsMultiplier->Set("2x");
    winningsMultiplier->GetObject().SetActive(true);
    sponsor_money = sponsor * kSponsorTimes;
    sponsor_cash->SetCash(sponsor, kSponsorTimes);
    repairs->Set(std::to_string(RoundToInt(damage * 100)) + "%");
    winningsDue = sponsorDue = true;
    winnings_cash->cashFinished = [this] { MoveWinnings(); };
    sponsor_cash->cashFinished = [this] { MoveSponsor(); };
}

void UIEndScreen::OnCheckRacePosition(int raceposition) {
    pos = raceposition;
    GameModeMachine::onWinEvent = raceposition == 1;
    tap->SetActive(true);
    screenButton->works = true;
}

// ---- The money: counted, on its way, paid

void UIEndScreen::Finish() {
    sponsor_cash->Finish();
    winnings_cash->Finish();
}

void UIEndScreen::MoveWinnings() { Fly(*winnings_animated, winnings_money, &UIEndScreen::AddCashWinnings); }
void UIEndScreen::MoveSponsor() { Fly(*sponsor_animated, sponsor_money, &UIEndScreen::AddCashSponsor); }
void UIEndScreen::Fly(Label& label, int amount, void (UIEndScreen::*arrived)()) {
    label.Set(FormatNumber(amount, "$#,##0"));
    label.Hide(false);
    ui::MoveTo(label.GetTransform(), cash->GetTransform().LocalPosition(), {.seconds = 0.5f, .ease = ui::Ease::Linear},
               [this, &label, arrived] {
                   label.Hide(true);
                   (this->*arrived)();
               });
}

void UIEndScreen::AddCashWinnings() {
    if (std::exchange(winningsDue, false)) Database::EarnCash(winnings_money, "single_event_" + _gamemode);
}
void UIEndScreen::AddCashSponsor() {
    if (std::exchange(sponsorDue, false)) Database::EarnCash(sponsor_money, "singleEvent");
}

// Whoever leaves before the money has arrived gets it too.
void UIEndScreen::OnDestroy() {
    Menu::OnDestroy();
    if (!Database::profile) return;
    AddCashWinnings();
    AddCashSponsor();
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
    t.Field("winningsMultiplier", &UIEndScreen::winningsMultiplier);
    t.Field("repairs", &UIEndScreen::repairs);
    t.Field("cash", &UIEndScreen::cash);
    t.Field("sponsor_animated", &UIEndScreen::sponsor_animated);
    t.Field("winnings_animated", &UIEndScreen::winnings_animated);
    t.Field("sponsor_cash", &UIEndScreen::sponsor_cash);
    t.Field("winnings_cash", &UIEndScreen::winnings_cash);
    t.Field("screenButton", &UIEndScreen::screenButton);
    t.Field("positions", &UIEndScreen::positions);
}

}  // namespace game
