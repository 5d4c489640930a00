#include "game/RuntimeEditor/package_runtime_editor/inspector/control_factory.h"

#include "engine/scene/scene_object.h"
#include "engine/ui/canvas/canvas.h"

// Nothing shows rows yet, so none are built.
namespace VYRGames::RuntimeEditor::Inspector::InspectorControlFactory {

void ToggleProperty(IInspectable&, Name label, Name member, RowParent, const RowOptions&) {}
void RangeProperty(IInspectable&, Name label, Name member, float min, float max, RowParent, const RangeOptions&) {}
void RangeProperty(IInspectable&, Name label, Name member, Name minMaxGetter, RowParent, const RangeOptions&) {}
void Vector2RangeProperty(IInspectable&, Name label, Name member, float min, float max, RowParent, const RowOptions&) {}
void ColorProperty(IInspectable&, Name label, Name member, RowParent, const ColorOptions&) {}
void PresetProperty(IInspectable&, Name label, Name member, PresetPropertyOptions*, RowParent, const PopupOptions&) {}
void TabbedPresetProperty(IInspectable&, Name label, Name member, const Tabs&, RowParent, const PopupOptions&) {}
void StringProperty(IInspectable&, Name label, Name member, RowParent, const TextOptions&) {}
void Button(IInspectable&, Name method, const LanguageKey& text, RowParent, const ButtonOptions&) {}
void DropdownProperty(IInspectable&, Name label, Name member, std::vector<std::string> choices, RowParent,
                      const RowOptions&) {}
void ToggleGroupProperty(IInspectable&, Name label, Name member, Name groupId, Section&, const RowOptions&) {}
void TimeProperty(IInspectable&, Name label, Name member, float min, float max, Section&, const RangeOptions&) {}
void Vector3Property(IInspectable&, Name label, Name member, Section&, const RowOptions&) {}
void EnumProperty(IInspectable&, Name label, Name member, Section&, const RowOptions&) {}
void DropdownIndexProperty(IInspectable&, Name label, Name member, std::vector<std::string> shown, Section&,
                           const RowOptions&) {}
void TextProperty(IInspectable&, Name label, Name member, Section&, const TextOptions&) {}
void LargeButton(IInspectable&, Name method, const LanguageKey& text, Section&, const ButtonOptions&) {}
void StyleProperty(IInspectable&, Name label, Name member, GameObjectPropertyOptions*, Section&, const PopupOptions&) {}
void DisplayButtonProperty(IInspectable&, Name label, Name member, Name method, Name buttonName, Section&,
                           const DisplayOptions&) {}
engine::SceneObject* StringLabelProperty(IInspectable&, Name text, Name member, Section&, engine::Colour,
                                         const RowOptions&) {
    return nullptr;
}
void ButtonGrid(IInspectable&, Name label, Name countMember, Section&, Name clickMethod, const GridOptions&) {}
canvas::CanvasGroup& SubContent(Section* parent) {
    return engine::SceneObject::Create("SubContentUI", parent ? &parent->GetTransform() : nullptr)
        .Add<canvas::CanvasGroup>();
}
void ToggleSubContent(canvas::CanvasGroup&, bool enabled, Section* reparent) {}
bool CanUndo() { return false; }
bool CanRedo() { return false; }
bool UndoEdit() { return false; }
bool RedoEdit() { return false; }
void ClearEditHistory() {}
bool CloseOpenPopup() { return false; }

}  // namespace VYRGames::RuntimeEditor::Inspector::InspectorControlFactory
