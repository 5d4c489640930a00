#pragma once

#include <map>
#include <optional>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/event.h"
#include "engine/ui/canvas/layout.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// A row of dots, as under pages, of which one is selected. Children that are buttons count as its first bubbles.
class BubbleSelect : public canvas::HorizontalGroup {
public:
    struct BubbleStyling {  // what an override leaves out comes from the default
        engine::Ref<engine::Sprite> inactive = {}, active = {}, hover = {}, pressed = {};
        std::optional<engine::Colour> tint = {};

        static void Describe(engine::Type<BubbleStyling>&);
    };

    BubbleStyling defaultBubbleStyling;
    float width = 100, height = 100;
    engine::Event<int> onBubbleClicked;

    int SelectedIndex() const { return selectedIndex_; }
    void SetSelected(int index);  // the selected bubble can't be clicked, and shows `active`
    void ClickBubble(int index);
    void SetBubbleCount(int);
    void SetBubblesEnabled(bool);

    void SetBubbleStyling(int index, const BubbleStyling&);  // throws where there is an override already
    void RemoveBubbleStyling(int index);
    void RemoveAllBubbleStyling();
    void UpdateStyling();

    void OnAwake() override;
    static void Describe(engine::Type<BubbleSelect>&);

protected:
    virtual void ApplyStyling(canvas::Button& bubble, const BubbleStyling&);

private:
    void Adopt(canvas::Button&);
    void Style(int index);

    std::vector<engine::Ref<canvas::Button>> bubbles_;
    std::map<int, BubbleStyling> overrideStyles_;
    int itemCount_ = 1, selectedIndex_ = 0;
};

// With bubbles that can be hit more easily than their pictures suggest. The canvas needs a ButtonCollider2DRaycaster.
class BubbleSelectCollider2D final : public BubbleSelect {
public:
    float colliderPaddingHorizontal = 0, colliderPaddingVertical = 0;
    bool findClosest = true;

    static void Describe(engine::Type<BubbleSelectCollider2D>&);

private:
    void ApplyStyling(canvas::Button& bubble, const BubbleStyling&) override;
};

}  // namespace game
