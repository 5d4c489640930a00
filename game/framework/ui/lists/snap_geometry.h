#pragma once

#include <optional>

namespace engine {
template <class T> class Type;
}

namespace game {

enum class SnapAnchor { Left, Right, Top, Bottom, Center };  // where in the view the selected item comes to rest
void Describe(engine::Type<SnapAnchor>&);

// The numbers of a line of equal items that is longer than its view. Positions are those of a scroll view: from 0 to 1, and
// 1 is right or top. Slots count only the items that take room.
struct SnapGeometry {
    float content = 0, view = 0;  // lengths of the whole line and of its visible part
    int slots = 0;
    bool isAcross = true;
    SnapAnchor anchor = SnapAnchor::Center;
    int lowest = 0, highest = 0;  // the range of slots in which the list may come to rest
    bool keepsToMiddle = false;   // a line that goes down shows items before the selected one too

    float Hidden() const { return content - view; }  // the length of the way from position 0 to 1
    float Interval() const;                          // how far the scroll position changes from one item to the next
    float AddedInterval() const;                     // the least position of rest
    int ViewportCapacity() const;                    // how many whole items fit into the view, less one

    float PositionOf(int slot) const;

    // Near the ends several slots rest at the same position: `preferred` wins among them. With `from`, only those count
    // that lie on the way from there, if any does.
    int NearestSlot(float position, int preferred, std::optional<float> from = {}) const;
};

}  // namespace game
