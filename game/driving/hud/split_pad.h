#pragma once

#include <string>

#include "engine/core/event.h"
#include "engine/ui/doc/element.h"

namespace game {

// One touch area with two halves: -1 while the left one is held, 1 for the right one, else 0.
class SplitPad final : public engine::ui::doc::Element {
public:
    SplitPad();

    std::string leftChild, rightChild;  // names of the elements that show the halves
    float deadZone = 0;                 // half the width of the strip between them
    bool inputEnabled = true;           // false: new touches and moves are ignored

    engine::Event<int> valueChanged;
    int Value() const { return value_; }
    int Split(engine::Vec2 local) const;  // the value that a touch at this place would give
    void Release();

    static void Describe(engine::Type<SplitPad>&);

private:
    void Apply(int now);

    int value_ = 0, pointerId_ = -1;
};

}  // namespace game
