#pragma once

#include <string>

#include "engine/assets/data_asset.h"
#include "engine/core/curve.h"
#include "engine/core/date_time.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/wired_event.h"

// For templates that react without code: wire an event to one of these components, which raises events of its own.
//     Canvas.Toggle changed->.:InverseEngineActionBool.InvokeWithInverseValue
//     InverseEngineActionBool m_action->warning:SetActive
namespace game {

class ConditionalEventDispatch final : public engine::Behaviour {
public:
    engine::WiredEvent<> actionsOnTrue, actionsOnFalse;

    void InvokeForCondition(bool value) { (value ? actionsOnTrue : actionsOnFalse).Raise(); }
    static void Describe(engine::Type<ConditionalEventDispatch>&);
};

class InverseEngineActionBool final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> action;

    void InvokeWithInverseValue(bool sourceValue) { action.Raise(!sourceValue); }
    static void Describe(engine::Type<InverseEngineActionBool>&);
};

class CheckObjectNullState final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> dispatch;  // raised with true if there is an object, even one that was destroyed

    void Dispatch(const engine::Value& o) { dispatch.Raise(!o.IsNone() || o.IsDestroyed()); }
    static void Describe(engine::Type<CheckObjectNullState>&);
};

class OptionalStringDispatch final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> updateAvailability;
    engine::WiredEvent<std::string> updateContent;

    void DispatchString(const std::string& value);
    static void Describe(engine::Type<OptionalStringDispatch>&);
};

class ToStringDispatch final : public engine::Behaviour {
public:
    engine::WiredEvent<std::string> event;

    void DispatchToString(const engine::Value& value) { event.Raise(value.Text()); }
    static void Describe(engine::Type<ToStringDispatch>&);
};

class ColorDispatch final : public engine::Behaviour {
public:
    engine::Colour32 positive, negative;
    engine::WiredEvent<engine::Colour> dispatch;
    engine::WiredEvent<engine::Colour32> dispatch32;

    void Dispatch(bool value);
    static void Describe(engine::Type<ColorDispatch>&);
};

// Compares the value that it gets, on the left, with its own.
class ArithmeticEvent final : public engine::Behaviour {
public:
    enum class Operator { Equal, NotEqual, LessThan, LessThanOrEqual, GreaterThan, GreaterThanOrEqual };

    Operator operation = Operator::Equal;
    double value = 0;
    int64_t dateTimeTicks = engine::DateTime::Now().ticks;
    engine::WiredEvent<> pass, fail;

    void EvaluateInt32(int value) { EvaluateDouble(value); }
    void EvaluateSingle(float value) { EvaluateDouble(double(value)); }
    void EvaluateDouble(double value) { Evaluate(value <=> this->value); }
    void EvaluateDateTime(engine::DateTime value) { Evaluate(value.ticks <=> dateTimeTicks); }

    static void Describe(engine::Type<ArithmeticEvent>&);

private:
    void Evaluate(std::partial_ordering);
};
void Describe(engine::Type<ArithmeticEvent::Operator>&);

class InvokeOnEnable final : public engine::Behaviour {
public:
    engine::WiredEvent<engine::SceneObject*> onEnable, onDisable;

    void OnEnable() override { onEnable.Raise(&GetObject()); }
    void OnDisable() override { onDisable.Raise(&GetObject()); }
    static void Describe(engine::Type<InvokeOnEnable>&);
};

class InvokeOnStart final : public engine::Behaviour {
public:
    engine::WiredEvent<engine::SceneObject*> onStart;

    void OnStart() override;  // raises the event, then destroys this component
    static void Describe(engine::Type<InvokeOnStart>&);
};

class ObjectActiveStateEvent final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> onActiveStateChanged;

    void OnEnable() override { onActiveStateChanged.Raise(true); }
    void OnDisable() override { onActiveStateChanged.Raise(false); }
    static void Describe(engine::Type<ObjectActiveStateEvent>&);
};

class Destroyable final : public engine::Behaviour {
public:
    void Destroy();  // destroys its object
    static void Describe(engine::Type<Destroyable>&);
};

// A curve that several templates share.
class AnimationCurveObject final : public engine::DataAsset {
public:
    engine::Curve animationCurve{
        {{0, -1, -0.03388872f, -0.03388872f}, {1, 1, 0.07902076f, 0.07902076f}, {2, 0, 0.07778361f, 0.07778361f}}};

    static void Describe(engine::Type<AnimationCurveObject>&);
};

}  // namespace game
