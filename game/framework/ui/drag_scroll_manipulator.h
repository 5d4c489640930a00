#pragma once

namespace engine::ui::doc {
class ScrollView;
}

namespace game {

// Lets a finger or the mouse drag the content of a scroll view up and down, also by the buttons in it: once it has gone
// `Threshold` units, the press is the view's and no longer theirs.
struct DragScrollManipulator {
    float threshold = 6;

    void AddTo(engine::ui::doc::ScrollView&) const;  // for as long as the view lives
};

}  // namespace game
