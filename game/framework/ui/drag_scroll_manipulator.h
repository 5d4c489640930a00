#pragma once

namespace engine::ui::doc {
class ScrollView;
}

namespace game {

// Lets a finger or the mouse drag the content of a scroll view up and down, also by the buttons in it: once it has gone
// `threshold` units, the press is the view's and no longer theirs.
struct DragScrollManipulator {
    float threshold = 6;
    float elasticResistance = 0.4f;  // how far content gives way to a pull beyond its end; 0: it stops there
    float bottomPadding = 48;        // below content that is too long for its view, unless that stops at its end

    void AddTo(engine::ui::doc::ScrollView&) const;  // for as long as the view lives
};

}  // namespace game
