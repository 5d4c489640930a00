#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/types/value.h"
#include "engine/ui/tween.h"
#include "game/editor/inspector/names.h"

// Optional arguments for the functions of InspectorControlFactory. Callbacks belong to the object whose row is built: they
// only run for this object, even if others share the row, and never after it was destroyed.
namespace game {

class InspectorButton;
class InspectorImageButton;

struct RowOptions {
    std::function<void()> onValueChange = {};  // called whenever the row has changed the value
    bool disallowMultiEdit = false;            // true: each selected object gets a row of its own
};

struct RangeOptions {
    bool showValue = true;  // false: the ends of the slider say MIN and MAX instead
    bool changeKnobColorOnDefaultValue = false;
    int defaultValue = 0;
    int interval = 5;  // for a time: seconds for each step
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
    engine::Colour defaultColor = {};  // transparent black: the default colour of the member's mark is taken, or else white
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
    std::string valueLabel = {};  // a unit, shown behind the value
    std::function<void()> onValueChange = {};
    std::function<bool()> onShowButton = {};  // whether the button is shown; without this function it is hidden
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
