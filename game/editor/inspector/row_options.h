#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/types/value.h"
#include "engine/ui/tween.h"
#include "game/editor/inspector/names.h"

// What the builders of InspectorControlFactory may be told beyond the necessary. Callbacks belong to the object whose row is
// built: they run only for that one, also when others share the row, and never after it was destroyed.
namespace game {

class InspectorButton;
class InspectorImageButton;

struct RowOptions {
    std::function<void()> onValueChange = {};  // after each value that the row wrote
    bool disallowMultiEdit = false;            // the object gets a row of its own
};

struct RangeOptions {
    bool showValue = true;  // else its ends say MIN and MAX
    bool changeKnobColorOnDefaultValue = false;
    int defaultValue = 0;
    int interval = 5;  // of a time: the seconds of a step
    std::function<void()> onValueChange = {};
    std::function<void(bool held)> onSliderSelectionChange = {};
    engine::ui::Ease easing = engine::ui::Ease::Linear;  // from the knob's place to the value; on canvases only
    bool disallowMultiEdit = false;
};

struct PopupOptions {
    std::function<void()> onValueChange = {};
    std::function<void(bool shown)> onShowHidePopup = {};
    bool disallowMultiEdit = false;
};

struct ColorOptions {
    engine::Colour defaultColor = {};  // transparent black: that of the member's mark, else white
    std::function<void()> onValueChange = {};
    std::function<void(bool shown)> onShowHidePopup = {};
    bool disallowMultiEdit = false;
    bool allowTransparency = false;
};

struct TextOptions {
    std::function<void()> onValueChange = {};
    std::function<void(bool selected)> onInputFieldSelectionChange = {};
    bool disallowMultiEdit = false;
};

struct DisplayOptions {
    std::string valueLabel = {};  // behind the value: a unit
    std::function<void()> onValueChange = {};
    std::function<bool()> onShowButton = {};  // without it the button is hidden
    engine::Sprite* buttonSprite = nullptr;
    bool disallowMultiEdit = false;
};

struct ButtonOptions {
    std::vector<engine::Value> args = {};  // objects share a button when these are equal
    std::function<bool(int index, const engine::Value&, const engine::Value&)> overrideComparer = {};
    std::function<void(InspectorButton&)> onGetButton = {};
    std::function<void(doc::Button&)> onGetDocumentButton = {};
    bool disallowMultiEdit = false;
};

struct GridOptions {
    std::function<void(InspectorImageButton&, int index)> onCreateButton = {};
    bool disallowMultiEdit = false;
};

}  // namespace game
