#pragma once

#include <string>
#include <vector>

#include "game/framework/localization/localizer.h"
#include "game/framework/ui/input/navigation.h"
#include "game/framework/ui/widgets/button_extended.h"

// The rows of a menu of settings: up and down go from row to row, left and right change the value. UI/parts/canvas has
// them with the game's look.
namespace game {

// A button that takes the moves along its axis itself, instead of passing the focus on.
class ConduitPanel : public ButtonExtended, public INavigable {
public:
    enum class NavigationDirection { Horizontal, Vertical, Both };

    virtual NavigationDirection Direction() const = 0;
    void OnMove(canvas::MoveEvent&) override;

    static void Describe(engine::Type<ConduitPanel>&);
};

class OptionsMenuRowComponent : public ConduitPanel {
public:
    // colours of the target graphic
    engine::Colour normalColour = engine::Colour::White(), highlightedColour = engine::Colour::White();
    float disableTransparency = 0.5f;
    engine::Ref<canvas::Label> displayText, disabledText;
    engine::Ref<canvas::Button> leftArrowButton, rightArrowButton;  // clicked by pointers; keys don't need them
    engine::Ref<engine::SceneObject> arrowPanel;                    // hidden while the row is disabled
    engine::Ref<canvas::CanvasGroup> canvasGroup;

    void Enable() { ShowEnabled(true); }
    void Disable(const LanguageKey& disableText, ILocalizer&);  // greyed out, with the reason in place of the caption
    void SetInteractable(bool);
    void Destroy();

    NavigationDirection Direction() const override { return NavigationDirection::Horizontal; }
    void MoveLeft() override {}
    void MoveRight() override {}
    void MoveUp() override {}
    void MoveDown() override {}

    void OnAwake() override;
    void OnEnable() override;
    void OnSelect(canvas::EventData&) override;
    void OnDeselect(canvas::EventData&) override;
    void OnPointerEnter(canvas::PointerEvent&) override;
    void OnPointerExit(canvas::PointerEvent&) override;

    static void Describe(engine::Type<OptionsMenuRowComponent>&);

protected:
    virtual void Highlight(bool);
    static void Ink(const engine::Ref<canvas::Label>&, bool highlighted);

private:
    void ShowEnabled(bool);
    void ClickLeft() { MoveLeft(), Select(); }
    void ClickRight() { MoveRight(), Select(); }
};

class OptionsMenuRowButton final : public OptionsMenuRowComponent {
public:
    static void Describe(engine::Type<OptionsMenuRowButton>&);
};

class OptionsMenuRowDoubleButton final : public OptionsMenuRowComponent {
public:
    engine::Ref<canvas::Button> leftButton, rightButton;
    engine::Ref<canvas::Label> rightLabel;
    engine::WiredEvent<bool> onClick;  // true: the left button was clicked

    void OnAwake() override;
    void OnPointerClick(canvas::PointerEvent&) override;

    static void Describe(engine::Type<OptionsMenuRowDoubleButton>&);

private:
    void Highlight(bool) override;
    void RaiseLeft() { onClick.Raise(true); }
    void RaiseRight() { onClick.Raise(false); }
};

struct ListItem {
    std::string itemName;  // not translated
    int listIndex = 0;     // the value that the item stands for

    static void Describe(engine::Type<ListItem>&);
};

// Steps through its items, round and round. Unless its owner gives it a value, it begins at the position that any such row
// was left at.
class OptionsMenuRowList final : public OptionsMenuRowComponent {
public:
    engine::Ref<canvas::Label> listText;
    std::vector<ListItem> listItems;
    engine::WiredEvent<int> onValueChanged;  // with the item's listIndex

    void SetValue(int value, bool invoke);  // if no item has this value, the first is chosen
    void ForceUpdateText();

    void MoveLeft() override { Step(-1); }
    void MoveRight() override { Step(1); }
    void OnStart() override { ForceUpdateText(); }

    static void Describe(engine::Type<OptionsMenuRowList>&);

private:
    void Step(int by);
    void Commit(int position, bool invoke);

    int currentIndex_ = 0;
    bool isChosen_ = false;  // set when its owner or the player has chosen a value
};

class OptionsMenuRowSlider final : public OptionsMenuRowComponent {
public:
    float controllerMovementPercent = 0.1f;  // a step, as a share of the maximum
    engine::Ref<canvas::Slider> slider;
    engine::WiredEvent<float> onValueChanged;

    void SetSliderValue(float, bool invoke);

    void MoveLeft() override { Step(-1); }
    void MoveRight() override { Step(1); }
    void OnAwake() override;

    static void Describe(engine::Type<OptionsMenuRowSlider>&);

private:
    void Step(float by);
    void OnSlid(float);

    bool isQuiet_ = false;
};

class OptionsMenuRowToggle final : public OptionsMenuRowComponent {
public:
    engine::Ref<canvas::Image> offGraphic, onGraphic;
    engine::Ref<canvas::Label> offText, onText;
    engine::WiredEvent<bool> onToggle;

    bool Toggled() const { return isOn_; }
    void ToggleState(bool on, bool invoke);

    void MoveLeft() override { ToggleState(false, true); }
    void MoveRight() override { ToggleState(true, true); }
    void OnStart() override;

    static void Describe(engine::Type<OptionsMenuRowToggle>&);

private:
    void Flip() { ToggleState(!isOn_, true); }

    bool isOn_ = false;
};

}  // namespace game
