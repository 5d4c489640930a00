#include "game/framework/ui/binding/relays.h"

#include "engine/types/type.h"

using namespace engine;

namespace VYRFramework {

void OptionalStringDispatch::DispatchString(const std::string& value) {
    m_updateAvailability.Raise(!value.empty());
    m_updateContent.Raise(value);
}

void ColorDispatch::Dispatch(bool value) {
    const Colour32 colour = value ? m_positive : m_negative;
    m_dispatch.Raise(colour);
    m_dispatch32.Raise(colour);
}

void ArithmeticEvent::Evaluate(std::partial_ordering order) {
    const bool holds[] = {order == 0, order != 0, order < 0, order <= 0, order > 0, order >= 0};  // by the enumeration
    (std::size_t(m_operator) < std::size(holds) && holds[int(m_operator)] ? m_pass : m_fail).Raise();
}

void InvokeOnStart::OnStart() {
    m_onStart.Raise(&GetObject());
    Destroy(this);
}

void Destroyable::Destroy() {
    if (!IsDestroyed()) engine::Destroy(&GetObject());
}

// ---- Names

void ConditionalEventDispatch::Describe(Type<ConditionalEventDispatch>& t) {
    t.Name("VYRFramework.ConditionalEventDispatch").Base<Behaviour>();
    t.Field("m_actionsOnTrue", &ConditionalEventDispatch::m_actionsOnTrue);
    t.Field("m_actionsOnFalse", &ConditionalEventDispatch::m_actionsOnFalse);
    t.Method("InvokeForCondition", &ConditionalEventDispatch::InvokeForCondition);
}
void InverseEngineActionBool::Describe(Type<InverseEngineActionBool>& t) {
    t.Name("VYRFramework.InverseEngineActionBool").Base<Behaviour>();
    t.Field("m_action", &InverseEngineActionBool::m_action);
    t.Method("InvokeWithInverseValue", &InverseEngineActionBool::InvokeWithInverseValue);
}
void CheckObjectNullState::Describe(Type<CheckObjectNullState>& t) {
    t.Name("VYRFramework.CheckObjectNullState").Base<Behaviour>();
    t.Field("m_dispatch", &CheckObjectNullState::m_dispatch);
    t.Method("Dispatch", &CheckObjectNullState::Dispatch);
}
void OptionalStringDispatch::Describe(Type<OptionalStringDispatch>& t) {
    t.Name("VYRFramework.OptionalStringDispatch").Base<Behaviour>();
    t.Field("m_updateAvailability", &OptionalStringDispatch::m_updateAvailability);
    t.Field("m_updateContent", &OptionalStringDispatch::m_updateContent);
    t.Method("DispatchString", &OptionalStringDispatch::DispatchString);
}
void ToStringDispatch::Describe(Type<ToStringDispatch>& t) {
    t.Name("VYRFramework.ToStringDispatch").Base<Behaviour>();
    t.Field("m_event", &ToStringDispatch::m_event);
    t.Method("DispatchToString", &ToStringDispatch::DispatchToString);
}
void ColorDispatch::Describe(Type<ColorDispatch>& t) {
    t.Name("VYRFramework.ColorDispatch").Base<Behaviour>();
    t.Field("m_positive", &ColorDispatch::m_positive);
    t.Field("m_negative", &ColorDispatch::m_negative);
    t.Field("m_dispatch", &ColorDispatch::m_dispatch);
    t.Field("m_dispatch32", &ColorDispatch::m_dispatch32);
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
    t.Field("m_operator", &ArithmeticEvent::m_operator);
    t.Field("m_value", &ArithmeticEvent::m_value);
    t.Field("m_dateTimeTicks", &ArithmeticEvent::m_dateTimeTicks);
    t.Field("m_pass", &ArithmeticEvent::m_pass);
    t.Field("m_fail", &ArithmeticEvent::m_fail);
    t.Method("EvaluateInt32", &ArithmeticEvent::EvaluateInt32);
    t.Method("EvaluateSingle", &ArithmeticEvent::EvaluateSingle);
    t.Method("EvaluateDouble", &ArithmeticEvent::EvaluateDouble);
    t.Method("EvaluateDateTime", &ArithmeticEvent::EvaluateDateTime);
}
void InvokeOnEnable::Describe(Type<InvokeOnEnable>& t) {
    t.Name("VYRFramework.InvokeOnEnable").Base<Behaviour>();
    t.Field("m_onEnable", &InvokeOnEnable::m_onEnable);
    t.Field("m_onDisable", &InvokeOnEnable::m_onDisable);
}
void InvokeOnStart::Describe(Type<InvokeOnStart>& t) {
    t.Name("VYRFramework.InvokeOnStart").Base<Behaviour>();
    t.Field("m_onStart", &InvokeOnStart::m_onStart);
}
void ObjectActiveStateEvent::Describe(Type<ObjectActiveStateEvent>& t) {
    t.Name("VYRFramework.ObjectActiveStateEvent").Base<Behaviour>();
    t.Field("m_onActiveStateChanged", &ObjectActiveStateEvent::m_onActiveStateChanged);
}
void Destroyable::Describe(Type<Destroyable>& t) {
    t.Name("VYRFramework.Destroyable").Base<Behaviour>();
    t.Method("Destroy", &Destroyable::Destroy);
}
void AnimationCurveObject::Describe(Type<AnimationCurveObject>& t) {
    t.Name("VYRFramework.AnimationCurveObject").Base<DataAsset>();
    t.Field("animationCurve", &AnimationCurveObject::animationCurve);
}

}  // namespace VYRFramework
