#pragma once

#include "game/editor/inspector/document/edit_history.h"
#include "game/editor/inspector/member_values.h"
#include "game/editor/inspector/presets/preset_display.h"

// The rows that InspectorControlFactory builds into documents.
namespace game::DocumentRows {

// What each kind of row needs.
struct Wanted {
    doc::Element& parent;
    std::string_view label;
    BoundMember bound;
};

void AddToggle(const Wanted&);
void AddRange(const Wanted&, NumberRange, const RangeOptions&);
void AddVector2(const Wanted&, NumberRange);
void AddChoice(const Wanted&, std::vector<std::string> choices);
void AddText(const Wanted&, const TextOptions&);
void AddColor(const Wanted&, const ColorOptions&);
void AddPreset(const Wanted&, PresetTabs, const PopupOptions&);
void AddButton(doc::Element& parent, IInspectable&, const engine::Member& method, const LanguageKey& text,
               const ButtonOptions&);

}  // namespace game::DocumentRows
