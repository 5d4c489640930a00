#pragma once

#include "game/editor/brushes/prop_brushes.h"
#include "game/editor/inspector/controls/preset_popup.h"
#include "game/editor/viewport/object_selector.h"

namespace game {

// Lets the player choose the preset of a scatter brush. The brush rests while the list is open.
class ScatterBrushPicker final : public engine::Behaviour {
public:
    static constexpr const char* PopupAssetKey = "RuntimeEditor/Inspector/ListOptionPopupMenu";

    engine::Ref<PropScatterBrush> brush;  // none: the brush on the same object

    void OpenPicker();  // if the picker is open, this closes it
    void ClosePicker();
    void OnPresetChosen(const std::string& key);

    void OnDisable() override { ClosePicker(); }

    static void Describe(engine::Type<ScatterBrushPicker>&);

private:
    engine::Ref<TabbedPresetOptionPopup> popup_;
    ObjectSelector::SelectionLockToken selectionLock_;
};

}  // namespace game
