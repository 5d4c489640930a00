#include "game/screens/collection/buying_cards.h"

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/sprite/label.h"
#include "game/framework/ui/labels.h"
#include "game/framework/ui/menu_keys.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

static constexpr std::string_view kPartModels = "upgrade_part";

// ---- A price

void UIBuy::OnStart() {
    Menu::OnStart();
    p_ = GetTransform().Position();
    buy->input = [this](const sprite::Input& input) {
        if (input.gesture == sprite::Gesture::Release || input.gesture == sprite::Gesture::Tap) onBuy.Raise();
    };
}

void UIBuy::SetCost(int value) {
    realCost_ = value;
    cost->Set(CashText(value));
}
void UIBuy::SetCostName(std::string_view english) { Translate(*costName, english); }
void UIBuy::Error() { ShakeAt(GetTransform(), p_); }

// ---- Upgrades

void UIGarageBuyButton::OnAwake() { back->clicked.Add(this, &UIGarageBuyButton::BackDelegate); }

void UIGarageBuyButton::BackDelegate() {
    Generator::Objects::ClearAllFromType(kPartModels);
    GetObject().SetActive(false);
}

void UIGarageBuyButton_old::OnAwake() {
    Menu::OnAwake();
    back->input = [this](const sprite::Input& input) {
        if (input.gesture == sprite::Gesture::Tap) OnEscapeKey();
    };
}

void UIGarageBuyButton_old::OnEscapeKey() {
    Generator::Objects::ClearAllFromType(kPartModels);
    SetVisibility(false);
}

// ---- What templates set

template <class Card> static void DescribeCard(Type<Card>& t) {
    t.Field("part", &Card::part);
    t.Field("power", &Card::power);
    t.Field("ingame", &Card::ingame);
    t.Field("back", &Card::back);
    t.Field("buy", &Card::buy);
    t.Field("loadedObject", &Card::loadedObject);
    t.Field("objectPosition", &Card::objectPosition);
    t.Field("loadedHorsePower", &Card::loadedHorsePower);
}

void UIBuy::Describe(Type<UIBuy>& t) {
    t.Name("UIBuy").Base<Menu>();
    t.Field("cost", &UIBuy::cost);
    t.Field("costName", &UIBuy::costName);
    t.Field("buy", &UIBuy::buy);
}

void UIBuyMenu::Describe(Type<UIBuyMenu>& t) {
    t.Name("UIBuyMenu").Base<Menu>();
    t.Field("button", &UIBuyMenu::button);
}

void UIGarageBuyButton::Describe(Type<UIGarageBuyButton>& t) {
    t.Name("UIGarageBuyButton").Base<Behaviour>();
    DescribeCard(t);
    t.Field("currentPWR", &UIGarageBuyButton::currentPWR);
    t.Field("upgradedPWR", &UIGarageBuyButton::upgradedPWR);
}

void UIGarageBuyButton_old::Describe(Type<UIGarageBuyButton_old>& t) {
    t.Name("UIGarageBuyButton_old").Base<Menu>();
    DescribeCard(t);
    t.Field("objectScale", &UIGarageBuyButton_old::objectScale);
}

}  // namespace game
