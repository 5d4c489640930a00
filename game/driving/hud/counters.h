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
    void Error();

    void OnAwake() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<UICash>&);

private:
    void Draw();

    EitherLabel label;
    engine::Vec3 p;  // where it stands
    int cashAnimated = 0, lastUpdate = 0, initialAmount = 0;
    float lerp = 0;
    bool changed = false;
};

// Any other amount of money: "6x $1,500".
class UICashCustom final : public engine::Behaviour {
public:
    std::function<void()> cashFinished;  // is called once, when the amount is reached

    int Cash() const { return target; }
    void SetCash(int cash) { target = cash; }  // counts there, for a second the first time
    void SetCash(int cash, int multi);
    void OnAdDoubleFinish(int cash);  // counts for a second again
    void Finish();                    // at once
    void Error();

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<UICashCustom>&);

private:
    EitherLabel label;
    engine::Vec3 p;
    int target = 0, cashAnimated = 0, lastUpdate = 0, initialAmount = 0, multiplier = 1;
    float lerp = 0;
    bool changed = false, raised = false;
};

// A plain number. A count takes a fifth of a second.
class UINumber final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::sprite::Label> numberSpriteText;
    engine::Ref<engine::ui::canvas::Label> numberText;
    std::function<void()> numberFinished;  // is called once

    int Number() const { return target; }
    void CountTo(int number) { target = number; }
    void SetNumber(int number);  // at once
    void Error();

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<UINumber>&);

private:
    engine::Vec3 p;
    int target = 0, lastUpdate = 0;
    double numberAnimated = 1;  // with its fraction: a frame may move it by less than one
    double animateSpeed = 0;    // a second
    bool changed = false, raised = false;
};

}  // namespace game
