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
    label_ = EitherLabel::Beside(*this);
    p_ = GetTransform().Position();
    cashAnimated_ = ProfileCash();
    Draw();
}

void UICash::Draw() {
    lastUpdate_ = cashAnimated_;
    label_.Set(FormatNumber(cashAnimated_, "$#,##0;($#,##0)"));
}

void UICash::OnLateUpdate() {
    Menu::OnLateUpdate();
    if (cashAnimated_ != lastUpdate_) Draw();
    const int cash = ProfileCash() - onItsWay;
    if (cashAnimated_ == cash) {
        if (std::exchange(changed_, false)) lerp_ = 0;
        return;
    }
    if (!std::exchange(changed_, true)) initialAmount_ = cashAnimated_;
    cashAnimated_ = int(std::min<int64_t>(int64_t(Between(initialAmount_, cash, lerp_)) + 1, cash));
    lerp_ += Time::Delta() * 0.5f;
    if (lerp_ >= 1) cashAnimated_ = cash;
}

void UICash::Error() { ShakeAt(GetTransform(), p_); }
void UICash::Describe(Type<UICash>& t) { t.Name("UICash").Base<Menu>(); }

// ---- Any amount

void UICashCustom::OnAwake() {
    label_ = EitherLabel::Beside(*this);
    p_ = GetTransform().Position();
    label_.Set("$0");
}

void UICashCustom::SetCash(int amount, int multi) {
    target_ = amount;
    multiplier_ = multi;
}
void UICashCustom::Finish() {
    if (cashAnimated_ == target_) return;
    cashAnimated_ = target_;
    OnUpdate();
}

void UICashCustom::OnUpdate() {
    if (std::exchange(lastUpdate_, cashAnimated_) != cashAnimated_) {
        const std::string amount = FormatNumber(cashAnimated_, "$#,##0");
        label_.Set(multiplier_ > 1 ? std::to_string(multiplier_) + "x " + amount : amount);
    }
    if (cashAnimated_ != target_) {
        if (!std::exchange(changed_, true)) initialAmount_ = cashAnimated_;
        cashAnimated_ = Between(initialAmount_, target_, lerp_);
        lerp_ += Time::Delta();
        return;
    }
    changed_ = false;
    if (cashFinished && !std::exchange(raised_, true)) std::exchange(cashFinished, nullptr)();
}

void UICashCustom::Error() { ShakeAt(GetTransform(), p_); }
void UICashCustom::Describe(Type<UICashCustom>& t) { t.Name("UICashCustom").Base<Behaviour>(); }

}  // namespace game
