#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/event.h"
#include "game/editor/inspector/row_options.h"
#include "game/framework/localization/language_key.h"

namespace game {

class GameObjectPropertyOptions;
class PresetPropertyOptions;

// Where a row goes: into a section of the editor's inspector, or into a document. One function can serve both forms of
// CreateControlsUI when it takes this.
struct RowParent {
    RowParent(engine::SceneObject& section) : section(&section) {}
    RowParent(doc::Element& element) : element(&element) {}

    engine::SceneObject* section = nullptr;
    doc::Element* element = nullptr;
};

// Builds the rows of a data component. Each takes the component, a language key for its label, and the name under which a
// member was described; an unknown name is logged and gives no row.
//
// In a section, selected objects share a row, and edits go to the editor's undo manager. In a document edits go to
// the history at the end of this file.
namespace InspectorControlFactory {

using Name = std::string_view;
using Tabs = std::vector<PresetPropertyOptions*>;  // the first holds the member's keys

// ---- For sections and documents

void ToggleProperty(IInspectable&, Name label, Name member, RowParent, const RowOptions& = {});
void RangeProperty(IInspectable&, Name label, Name member, float min, float max, RowParent, const RangeOptions& = {});
void RangeProperty(IInspectable&, Name label, Name member, Name minMaxGetter, RowParent,
                   const RangeOptions& = {});  // the getter gives a Vec2
void Vector2RangeProperty(IInspectable&, Name label, Name member, float min, float max, RowParent, const RowOptions& = {});
void ColorProperty(IInspectable&, Name label, Name member, RowParent, const ColorOptions& = {});  // Colour or Colour32
void PresetProperty(IInspectable&, Name label, Name member, PresetPropertyOptions*, RowParent, const PopupOptions& = {});
void TabbedPresetProperty(IInspectable&, Name label, Name member, const Tabs&, RowParent, const PopupOptions& = {});
// While online chat is off, StringProperty and TextProperty add no rows in the company of other players.
void StringProperty(IInspectable&, Name label, Name member, RowParent, const TextOptions& = {});
void Button(IInspectable&, Name method, const LanguageKey& text, RowParent, const ButtonOptions& = {});

// The member holds the chosen text; an int holds its index.
void DropdownProperty(IInspectable&, Name label, Name member, std::vector<std::string> choices, RowParent,
                      const RowOptions& = {});

// ---- For sections

using Section = engine::SceneObject;

void ToggleGroupProperty(IInspectable&, Name label, Name member, Name groupId, Section&,
                         const RowOptions& = {});  // exactly one toggle of the group is on
void TimeProperty(IInspectable&, Name label, Name member, float min, float max, Section&,
                  const RangeOptions& = {});  // the member is an int
void Vector3Property(IInspectable&, Name label, Name member, Section&, const RowOptions& = {});
void EnumProperty(IInspectable&, Name label, Name member, Section&, const RowOptions& = {});
void DropdownIndexProperty(IInspectable&, Name label, Name member, std::vector<std::string> shown, Section&,
                           const RowOptions& = {},
                           const std::vector<std::string>& held = {});  // what a text member holds for each, if not the same
void TextProperty(IInspectable&, Name label, Name member, Section&,
                  const TextOptions& = {});  // a StringProperty with more room
void LargeButton(IInspectable&, Name method, const LanguageKey& text, Section&, const ButtonOptions& = {});

// Each style is a template with a component of the same class: choosing it copies the saved members that the class declares.
void StyleProperty(IInspectable&, Name label, Name member, GameObjectPropertyOptions*, Section&, const PopupOptions& = {});

// Shows the value, beside a button that calls the method.
void DisplayButtonProperty(IInspectable&, Name label, Name member, Name method, Name buttonName, Section&,
                           const DisplayOptions& = {});

// Shows only the text; the member gives it its condition. Gives the row, or nullptr.
engine::SceneObject* StringLabelProperty(IInspectable&, const LanguageKey& text, Name member, Section&,
                                         engine::Colour = engine::Colour::White(), const RowOptions& = {});
engine::SceneObject* StringLabelProperty(IInspectable&, Name untranslated, Name member, Section&,
                                         engine::Colour = engine::Colour::White(), const RowOptions& = {});

// As many buttons as an int member or method says; each calls the method with its index.
void ButtonGrid(IInspectable&, Name label, Name countMember, Section&, Name clickMethod, const GridOptions& = {});

// A parent for rows that depend on another row. When it is switched off, they are faint and don't react.
canvas::CanvasGroup& SubContent(Section* parent = nullptr);
void ToggleSubContent(canvas::CanvasGroup&, bool enabled, Section* reparent = nullptr);

// ---- For screens that show rows in a document. An element above them needs the class "inspector-host": popups cover it.
// Their look is in the sheet UI/Inspector/rows.

inline constinit engine::Event<> EditHistoryChanged;

bool CanUndo();
bool CanRedo();
bool UndoEdit();  // true: an edit was undone, and the rows must be built anew
bool RedoEdit();
void ClearEditHistory();
bool CloseOpenPopup();   // false: no popup was open
bool StepBackInPopup();  // for the back key: closes the popup, unless it is using the keys itself. False: no popup was open

}  // namespace InspectorControlFactory
}  // namespace game
