#pragma once

#include <vector>

#include "engine/ui/canvas/controls.h"
#include "game/framework/ui/canvas_names.h"

// Tabs, and what helps the engine's toggles.
namespace game {

// The selected tab keeps its width; the others shrink and hide their child "LabelOff". Tabs are children with a toggle and a
// layout element. It looks for them only once, when it wakes up.
class ResponsiveTabBar final : public engine::Behaviour {
public:
    float compactTabWidth = 130;

    void OnAwake() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<ResponsiveTabBar>&);

private:
    struct Tab {
        engine::Ref<canvas::Toggle> toggle;
        engine::Ref<canvas::LayoutElement> layout;
        engine::Ref<engine::SceneObject> labelOff;
        float fullPreferredWidth, fullMinWidth;
    };
    std::vector<Tab> tabs_;
};

// A tab that keeps its selected sprite after a press.
class SelectableTab final : public canvas::Selectable {
public:
    engine::Ref<engine::Sprite> selectedSprite;

    void OnPointerDown(canvas::PointerEvent&) override;
    void OnDeselect(canvas::EventData&) override;
    static void Describe(engine::Type<SelectableTab>&);

private:
    bool active_ = false;
};

// A toggle that shows its mark instead of its target graphic, not on top of it.
class ToggleSwap final : public canvas::Toggle {
public:
    void OnLateUpdate() override;
    static void Describe(engine::Type<ToggleSwap>&);

private:
    void Show(State, bool instant) override;

    bool shownOn_ = false;
};

// Can switch on again the toggle that reported last.
class ToggleTracker final : public engine::Behaviour {
public:
    engine::Ref<canvas::Toggle> defaultToggle;

    void NotifyToggleActivated(canvas::Toggle* toggle) { lastToggle_ = toggle; }
    void EnableLastToggle();

    static void Describe(engine::Type<ToggleTracker>&);

private:
    engine::Ref<canvas::Toggle> lastToggle_;
};

// Beside a toggle group: tells when its last toggle went off, and when one is on again.
class ToggleDetectAllOff final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> onAnyToggleOnStateChanged;

    void OnStart() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<ToggleDetectAllOff>&);

private:
    engine::Ref<canvas::ToggleGroup> group_;
    bool isAnyToggleOn_ = false;
};

}  // namespace game
