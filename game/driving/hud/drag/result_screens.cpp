#include "game/driving/hud/drag/result_screens.h"

#include "engine/render/material.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "game/driving/hud/drag/accept_loss.h"
#include "game/driving/hud/drag/result_fields.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/framework/ui/labels.h"

using namespace engine;

namespace game {

// ---- One race

void UIEndDragRace::OnAwake() {
    Menu::OnAwake();
    accept->input = [this](const ui::sprite::Input& input) {
        if (input.gesture == ui::sprite::Gesture::Tap) TryAgain();
    };
    decline->input = [this](const ui::sprite::Input& input) {
        if (input.gesture == ui::sprite::Gesture::Tap) NoThanks();
    };
}

void UIEndDragRace::OfferRetry(bool mayRetry) {
    offer->SetActive(mayRetry);
    tap->SetActive(!mayRetry);
    screenButton->works = !mayRetry;
}

void UIEndDragRace::TryAgain() {
    GetObject().SetActive(false);
    if (const auto retry = retryStage) retry();  // a copy, since the call may destroy this screen
}

void UIEndDragRace::NoThanks() {
    if (question_) return;
    question_ = AskToAcceptLoss(Life(), [this] { OfferRetry(false); }, [this] { TryAgain(); });
}

void UIEndDragRace::OnUpdateLanguage() {
    Translate(*this, {{"tap", TapToContinue()},
                      {"reaction_name", "REACT"},
                      {"split1_name", "SPLIT 1"},
                      {"split2_name", "SPLIT 2"},
                      {"split3_name", "SPLIT 3"},
                      {"offer/accept/label", "TRY AGAIN"},
                      {"offer/decline/label", "NO THANKS"}});
}

void UIEndDragRace::Describe(Type<UIEndDragRace>& t) {
    using T = UIEndDragRace;
    t.Name("UIEndDragRace").Base<Menu>();
    DescribeHeatLabels(t);
    t.Field("largeRed", &T::largeRed);
    t.Field("largeGreen", &T::largeGreen);
    t.Field("screenButton", &T::screenButton);
    t.Field("offer", &T::offer);
    t.Field("accept", &T::accept);
    t.Field("decline", &T::decline);
    t.Field("tap", &T::tap);
}

// ---- Qualifying

void UIEndDragListItem::Describe(Type<UIEndDragListItem>& t) {
    t.Name("UIEndDragListItem").Base<Behaviour>();
    DescribeTableRow(t);
}

void UIEndDragQualify::OnUpdateLanguage() {
    Translate(*this, {{"tap", TapToContinue()}, {"qualified", "QUALIFIED!"}, {"didnotqualify", "DID NOT QUALIFY!"}});
}

void UIEndDragQualify::Describe(Type<UIEndDragQualify>& t) {
    using T = UIEndDragQualify;
    t.Name("UIEndDragQualify").Base<Menu>();
    DescribeQualifyingTable(t);
    t.Field("scrollList", &T::scrollList);
    t.Field("red", &T::red);
    t.Field("green", &T::green);
    t.Field("gray", &T::gray);
}

// ---- The bracket

void UIEndRoundItem::Describe(Type<UIEndRoundItem>& t) {
    t.Name("UIEndRoundItem").Base<Behaviour>();
    t.Field("text", &UIEndRoundItem::text);
}

void UIEndDragRound::OnUpdateLanguage() {
    Translate(*this, {{"tap", TapToContinue()}, {"lost", "KNOCKED-OUT"}});
    if (won->Text().empty()) Translate(*won, "NEXT ROUND");  // if there is a text, the mode has named the round
}

void UIEndDragRound::Describe(Type<UIEndDragRound>& t) {
    t.Name("UIEndDragRound").Base<Menu>();
    DescribeBracket(t);
}

// ---- Prizes

void UIEndDragFinish::OnStart() {
    if (std::exchange(started_, true)) return;
    newCash->Hide(true);
    newCashName->Hide(true);
}

void UIEndDragFinish::Add(int cash, std::string_view name) {
    OnStart();
    newCash->Set(FormatNumber(cash, "$#,##0"));
    newCashName->Set(name);
    for (const auto& label : {newCash, newCashName}) {
        label->Hide(false);
        PopUp(*label, 0.7f);
    }
}

void UIEndDragFinish::Describe(Type<UIEndDragFinish>& t) {
    t.Name("UIEndDragFinish").Base<Menu>();
    t.Field("lostMessage", &UIEndDragFinish::lostMessage);
    t.Field("newCash", &UIEndDragFinish::newCash);
    t.Field("newCashName", &UIEndDragFinish::newCashName);
}

}  // namespace game
