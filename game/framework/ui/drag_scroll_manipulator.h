#pragma once

namespace engine::ui::doc {
class ScrollView;
}

namespace game {

// Lets a finger or the mouse drag the content of a scroll view up and down. That also works on the buttons in it: once the
// pointer has moved `threshold` units, the press scrolls, and no longer clicks the button.
struct DragScrollManipulator {
    float threshold = 6;
    float elasticResistance = 0.4f;  // how far content can be pulled beyond its end; 0: not at all
    float bottomPadding = 48;        // free space below long content. Not used when elasticResistance is 0

    void AddTo(engine::ui::doc::ScrollView&) const;  // works as long as the view exists
};

}  // namespace game
