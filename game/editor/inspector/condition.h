#pragma once

#include "game/editor/inspector/attributes.h"
#include "game/framework/ui/binding/observable_value.h"

namespace game {

// Whether the row of a member is shown, as its InspectableConditionalAttribute says. Without one: always.
class Condition {
public:
    Condition() = default;
    explicit Condition(const engine::Member& shown);  // a mark that names an unsuitable member is logged, and ignored

    bool Holds(const IInspectable&) const;
    // Only called for an ObservableBool, since other members don't report changes
    engine::Subscription Follow(IInspectable&, std::function<void(bool holds)>) const;

private:
    ObservableBool* ObservableOf(const IInspectable&) const;

    const engine::Member* member_ = nullptr;
    InspectableConditionType type_ = InspectableConditionType::Boolean;
};

}  // namespace game
