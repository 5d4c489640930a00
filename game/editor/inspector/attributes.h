#pragma once

#include <string_view>

#include "engine/core/colour.h"
#include "game/editor/inspector/names.h"

// Marks that tell the inspector how to show a data component, given in its Describe. Texts are literals.
//     t.Name("TintData").Base<BaseInspectableData>().With(InspectorOrderAttribute{-10}, InspectableGroupingAttribute{"Tint"});
//     t.Field("m_text", &Banner::text).With(Saveable{"text"}, InspectableConditionalAttribute{"m_isTextMode"});
namespace game {

// ---- On a class. Those of its bases don't count.

struct InspectorOrderAttribute {
    int order = 0;  // lower sections come first
};
struct InspectableGroupingAttribute {
    std::string_view key;  // the language key of the section's title
};
struct InspectableGroupingDynamicAttribute {
    std::string_view methodName;  // a described method that gives the title as a LanguageKey
};
// With several objects selected, each gets rows of its own. Counts for derived classes, too.
struct DisallowInspectMultipleObjectsAttribute {};

// ---- On a member, or on the method of a button.

enum class InspectableConditionType {
    Boolean,  // a bool, which is read once, or an ObservableBool, which is followed. Describe that as a Passing field
    NotNull,  // a Ref
};
struct InspectableConditionalAttribute {
    std::string_view name;  // of the described member that says whether the row is shown
    InspectableConditionType condition = InspectableConditionType::Boolean;
};

struct ColorControlOptionsAttribute {
    engine::Colour defaultColor = engine::Colour::White();
    bool allowTransparency = false;
};
struct PopupControlOptionsAttribute {
    bool hideItemNames = false;
};

}  // namespace game
