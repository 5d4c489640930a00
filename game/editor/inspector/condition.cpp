#include "game/editor/inspector/condition.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/types/type.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/inspector_helper.h"

using namespace engine;

namespace game {
void Describe(Type<ObservableBool>& t) { t.Name("VYRGames.ObservableBool"); }

Condition::Condition(const Member& shown) {
    const auto* const mark = shown.Mark<InspectableConditionalAttribute>();
    const Member* const member = mark ? InspectorHelper::GetMember(shown.Owner(), mark->name) : nullptr;
    if (!member) return;

    const TypeRecord& type = member->Type();
    const bool notNull = mark->condition == InspectableConditionType::NotNull;
    const bool fits = notNull ? type.GetKind() == Kind::Class || type.GetKind() == Kind::Interface
                              : &type == &RecordOf<bool>() || &type == &RecordOf<ObservableBool>();
    if (fits) member_ = member, type_ = mark->condition;
    else
        Log::Error(
            fmt::format("InspectorControl cannot set conditional activation; reflected member's return type is {} but "
                        "{} was expected.",
                        type.ShortName(), notNull ? "a reference type" : "Boolean or ObservableValue<Boolean>"));
}

ObservableBool* Condition::ObservableOf(const IInspectable& target) const {
    if (!member_ || &member_->Type() != &RecordOf<ObservableBool>()) return nullptr;
    return static_cast<ObservableBool*>(member_->Place(&target));
}

bool Condition::Holds(const IInspectable& target) const {
    if (!member_) return true;
    if (const ObservableBool* observable = ObservableOf(target)) return observable->Value();
    const Value value = member_->Get(&target);
    return type_ == InspectableConditionType::NotNull ? !value.IsNone() : value == Value(true);
}

Subscription Condition::Follow(IInspectable& target, std::function<void(bool)> changed) const {
    ObservableBool* const observable = ObservableOf(target);
    return observable ? observable->onValueChanged.Add(std::move(changed)) : Subscription();
}

}  // namespace game
