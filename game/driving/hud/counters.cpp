#include "game/driving/hud/counters.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/sprite/label.h"
#include "game/data/store/database.h"
#include "game/framework/localization/composite_format.h"

using namespace engine;

namespace game {
namespace {

int ProfileCash() { return Database::profile ? Database::profile->cash() : 0; }

int Between(int from, int to, float share) { return int(from + (double(to) - from) * Clamp01(share)); }

}  // namespace

// ---- The player's cash

void UICash::OnAwake() {
    Menu::OnAwake();
    label = EitherLabel::Beside(*this);
    p = GetTransform().Position();
    cashAnimated = ProfileCash();
    Draw();
}

void UICash::Draw() {
    lastUpdate = cashAnimated;
    label.Set(FormatNumber(cashAnimated, "$#,##0;($#,##0)"));
}

void UICash::OnLateUpdate() {
    Menu::OnLateUpdate();
    if (cashAnimated != lastUpdate) Draw();
    const int cash = ProfileCash();
    if (cashAnimated == cash) {
        if (std::exchange(changed, false)) lerp = 0;
        return;
    }
    if (!std::exchange(changed, true)) initialAmount = cashAnimated;
    cashAnimated = int(std::min<int64_t>(int64_t(Between(initialAmount, cash, lerp)) + 1, cash));
    lerp += Time::Delta() * 0.5f;
    if (lerp >= 1) cashAnimated = cash;
}

void UICash::Error() { ShakeAt(GetTransform(), p); }
void UICash::Describe(Type<UICash>& t) { t.Name("UICash").Base<Menu>(); }

// ---- Any amount

void UICashCustom::OnAwake() {
    label = EitherLabel::Beside(*this);
    p = GetTransform().Position();
    label.Set("$0");
}

void UICashCustom::SetCash(int amount, int multi) {
    target = amount;
    multiplier = multi;
}
void UICashCustom::OnAdDoubleFinish(int amount) {
    target = amount;
    if (target == cashAnimated) return;
    lerp = 0;
    changed = false;
}
void UICashCustom::Finish() {
    if (cashAnimated == target) return;
    cashAnimated = target;
    OnUpdate();
}

void UICashCustom::OnUpdate() {
    if (std::exchange(lastUpdate, cashAnimated) != cashAnimated) {
        const std::string amount = FormatNumber(cashAnimated, "$#,##0");
        label.Set(multiplier > 1 ? std::to_string(multiplier) + "x " + amount : amount);
    }
    if (cashAnimated != target) {
        if (!std::exchange(changed, true)) initialAmount = cashAnimated;
        cashAnimated = Between(initialAmount, target, lerp);
        lerp += Time::Delta();
        return;
    }
    changed = false;
    if (cashFinished && !std::exchange(raised, true)) std::exchange(cashFinished, nullptr)();
}

void UICashCustom::Error() { ShakeAt(GetTransform(), p); }
void UICashCustom::Describe(Type<UICashCustom>& t) { t.Name("UICashCustom").Base<Behaviour>(); }

// ---- A number

void UINumber::OnAwake() { p = GetTransform().Position(); }

void UINumber::SetNumber(int number) { numberAnimated = target = number; }

void UINumber::OnUpdate() {
    const int shown = int(numberAnimated);
    if (std::exchange(lastUpdate, shown) != shown) EitherLabel{numberSpriteText, numberText}.Set(std::to_string(shown));
    if (numberAnimated != target) {
        const double left = target - numberAnimated;
        if (!std::exchange(changed, true)) animateSpeed = std::fabs(left) * 5;
        numberAnimated += std::clamp(left, -animateSpeed * Time::Delta(), animateSpeed * Time::Delta());
        return;
    }
    changed = false;
    if (numberFinished && !std::exchange(raised, true)) numberFinished();
}

void UINumber::Error() { ShakeAt(GetTransform(), p); }
void UINumber::Describe(Type<UINumber>& t) {
    t.Name("UINumber").Base<Behaviour>();
    t.Field("numberSpriteText", &UINumber::numberSpriteText);
    t.Field("numberText", &UINumber::numberText);
}

}  // namespace game
