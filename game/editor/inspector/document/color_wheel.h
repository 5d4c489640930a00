#pragma once

#include "engine/core/event.h"
#include "engine/ui/doc/element.h"
#include "game/editor/inspector/names.h"

namespace game {

// A ring of hues round a square of saturation and value. Both are dragged. By keys, left and right turn the ring; Submit goes into
// the square, where all arrows move the mark, and out again.
class ColorWheel final : public doc::Element {
public:
    ColorWheel();

    engine::Event<engine::Colour> changed;  // raised when the player changes the colour

    engine::Colour Value() const { return engine::Colour::FromHsv(h_, s_, v_); }
    void SetValueWithoutNotify(engine::Colour);  // grey keeps the hue, black the saturation too

    bool LeaveSquare();  // false: the keys weren't in it

    static void Describe(engine::Type<ColorWheel>&);

private:
    enum class DragTarget { None, Ring, Square };

    void DrawContent(engine::ui::Batch&) const override;
    float Side() const;                                 // the side of the largest square that fits
    engine::Vec2 Normalised(engine::Vec2 local) const;  // place from the middle, in units of Side; y goes down
    engine::Vec2 Local(engine::Vec2 normalised) const;
    void OnPress(doc::PointerDown&);
    void OnStep(doc::Step&);
    void ApplyDrag(doc::PointerEvent&);
    void Refresh();

    DragTarget drag_ = DragTarget::None;
    bool inSquare_ = false;  // whether the keys move the mark in the square
    float h_ = 0, s_ = 1, v_ = 1;
    doc::Element &hueMarker_, &svMarker_;
};

}  // namespace game
