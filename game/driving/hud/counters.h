#pragma once

#include <functional>

#include "engine/core/maths.h"
#include "game/framework/ui/labels.h"
#include "game/framework/ui/menu.h"

namespace game {

// Amounts that count up to their new value, in the label on their object. Error() shakes it: not enough cash.

// The player's own cash: a rise rolls for two seconds, a fall shows at once.
class UICash final : public Menu {
public:
    int onItsWay = 0;  // the player has it, but it is not counted here yet

    void Error();

    void OnAwake() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<UICash>&);

private:
    void Draw();

    EitherLabel label_;
    engine::Vec3 p_;  // its position at rest, to which it returns after a shake
    int cashAnimated_ = 0, lastUpdate_ = 0, initialAmount_ = 0;
    float lerp_ = 0;
    bool changed_ = false;
};

// Any other amount of money: "6x $1,500".
class UICashCustom final : public engine::Behaviour {
public:
    std::function<void()> cashFinished;  // is called once, when the amount is reached

    int Cash() const { return target_; }
    void SetCash(int cash) { target_ = cash; }  // begins to count towards this amount. The first time, that takes a second
    void SetCash(int cash, int multi);
    void Finish();  // shows the final amount at once
    void Error();

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<UICashCustom>&);

private:
    EitherLabel label_;
    engine::Vec3 p_;
    int target_ = 0, cashAnimated_ = 0, lastUpdate_ = 0, initialAmount_ = 0, multiplier_ = 1;
    float lerp_ = 0;
    bool changed_ = false, raised_ = false;
};

}  // namespace game
