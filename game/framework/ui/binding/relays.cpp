#include "game/framework/ui/binding/relays.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void OptionalStringDispatch::DispatchString(const std::string& value) {
    updateAvailability.Raise(!value.empty());
    updateContent.Raise(value);
}

void ColorDispatch::Dispatch(bool value) {
    const Colour32 colour = value ? positive : negative;
    dispatch.Raise(colour);
    dispatch32.Raise(colour);
}

void ArithmeticEvent::Evaluate(std::partial_ordering order) {
    // In the order of the enumeration
    const bool holds[] = {order == 0, order != 0, order < 0, order <= 0, order > 0, order >= 0};
    (std::size_t(operation) < std::size(holds) && holds[int(operation)] ? pass : fail).Raise();
}

void InvokeOnStart::OnStart() {
    onStart.Raise(&GetObject());
    Destroy(this);
}

void Destroyable::Destroy() {
    if (!IsDestroyed()) engine::Destroy(&GetObject());
}

// ---- Names in scenes and templates

void ConditionalEventDispatch::Describe(Type<ConditionalEventDispatch>& t) {
    t.Name("VYRFramework.ConditionalEventDispatch").Base<Behaviour>();
    t.Field("m_actionsOnTrue", &ConditionalEventDispatch::actionsOnTrue);
    t.Field("m_actionsOnFalse", &ConditionalEventDispatch::actionsOnFalse);
    t.Method("InvokeForCondition", &ConditionalEventDispatch::InvokeForCondition);
}
void InverseEngineActionBool::Describe(Type<InverseEngineActionBool>& t) {
    t.Name("VYRFramework.InverseEngineActionBool").Base<Behaviour>();
    t.Field("m_action", &InverseEngineActionBool::action);
    t.Method("InvokeWithInverseValue", &InverseEngineActionBool::InvokeWithInverseValue);
}
void CheckObjectNullState::Describe(Type<CheckObjectNullState>& t) {
    t.Name("VYRFramework.CheckObjectNullState").Base<Behaviour>();
    t.Field("m_dispatch", &CheckObjectNullState::dispatch);
    t.Method("Dispatch", &CheckObjectNullState::Dispatch);
}
void OptionalStringDispatch::Describe(Type<OptionalStringDispatch>& t) {
    t.Name("VYRFramework.OptionalStringDispatch").Base<Behaviour>();
    t.Field("m_updateAvailability", &OptionalStringDispatch::updateAvailability);
    t.Field("m_updateContent", &OptionalStringDispatch::updateContent);
    t.Method("DispatchString", &OptionalStringDispatch::DispatchString);
}
void ToStringDispatch::Describe(Type<ToStringDispatch>& t) {
    t.Name("VYRFramework.ToStringDispatch").Base<Behaviour>();
    t.Field("m_event", &ToStringDispatch::event);
    t.Method("DispatchToString", &ToStringDispatch::DispatchToString);
}
void ColorDispatch::Describe(Type<ColorDispatch>& t) {
    t.Name("VYRFramework.ColorDispatch").Base<Behaviour>();
    t.Field("m_positive", &ColorDispatch::positive);
    t.Field("m_negative", &ColorDispatch::negative);
    t.Field("m_dispatch", &ColorDispatch::dispatch);
    t.Field("m_dispatch32", &ColorDispatch::dispatch32);
    t.Method("Dispatch", &ColorDispatch::Dispatch);
}
void Describe(Type<ArithmeticEvent::Operator>& t) {
    using enum ArithmeticEvent::Operator;
    t.Name("VYRFramework.ArithmeticEvent+Operator").Value("Equal", Equal).Value("NotEqual", NotEqual);
    t.Value("LessThan", LessThan).Value("LessThanOrEqual", LessThanOrEqual);
    t.Value("GreaterThan", GreaterThan).Value("GreaterThanOrEqual", GreaterThanOrEqual);
}
void ArithmeticEvent::Describe(Type<ArithmeticEvent>& t) {
    t.Name("VYRFramework.ArithmeticEvent").Base<Behaviour>();
    t.Field("m_operator", &ArithmeticEvent::operation);
    t.Field("m_value", &ArithmeticEvent::value);
    t.Field("m_dateTimeTicks", &ArithmeticEvent::dateTimeTicks);
    t.Field("m_pass", &ArithmeticEvent::pass);
    t.Field("m_fail", &ArithmeticEvent::fail);
    t.Method("EvaluateInt32", &ArithmeticEvent::EvaluateInt32);
    t.Method("EvaluateSingle", &ArithmeticEvent::EvaluateSingle);
    t.Method("EvaluateDouble", &ArithmeticEvent::EvaluateDouble);
    t.Method("EvaluateDateTime", &ArithmeticEvent::EvaluateDateTime);
}
void InvokeOnEnable::Describe(Type<InvokeOnEnable>& t) {
    t.Name("VYRFramework.InvokeOnEnable").Base<Behaviour>();
    t.Field("m_onEnable", &InvokeOnEnable::onEnable);
    t.Field("m_onDisable", &InvokeOnEnable::onDisable);
}
void InvokeOnStart::Describe(Type<InvokeOnStart>& t) {
    t.Name("VYRFramework.InvokeOnStart").Base<Behaviour>();
    t.Field("m_onStart", &InvokeOnStart::onStart);
}
void ObjectActiveStateEvent::Describe(Type<ObjectActiveStateEvent>& t) {
    t.Name("VYRFramework.ObjectActiveStateEvent").Base<Behaviour>();
    t.Field("m_onActiveStateChanged", &ObjectActiveStateEvent::onActiveStateChanged);
}
void Destroyable::Describe(Type<Destroyable>& t) {
    t.Name("VYRFramework.Destroyable").Base<Behaviour>();
    t.Method("Destroy", &Destroyable::Destroy);
}
void AnimationCurveObject::Describe(Type<AnimationCurveObject>& t) {
    t.Name("VYRFramework.AnimationCurveObject").Base<DataAsset>();
    t.Field("animationCurve", &AnimationCurveObject::animationCurve);
}

}  // namespace game
