#pragma once

#include "engine/core/event.h"
#include "engine/ui/doc/element.h"
#include "game/editor/inspector/names.h"

namespace VYRGames::RuntimeEditor::Inspector {

// A ring of hues round a square of saturation and value. Both are dragged.
class ColorWheel final : public doc::Element {
public:
    ColorWheel();

    engine::Event<engine::Colour> Changed;  // by the player

    engine::Colour Value() const { return engine::Colour::FromHsv(_h, _s, _v); }
    void SetValueWithoutNotify(engine::Colour);  // grey keeps the hue, black the saturation too

    static void Describe(engine::Type<ColorWheel>&);

private:
    enum class DragTarget { None, Ring, Square };

    void DrawContent(engine::ui::Batch&) const override;
    float Side() const;                                 // of the largest square that fits
    engine::Vec2 Normalised(engine::Vec2 local) const;  // from the middle, in those sides; y down
    engine::Vec2 Local(engine::Vec2 normalised) const;
    void OnPress(doc::PointerDown&);
    void ApplyDrag(doc::PointerEvent&);
    void Refresh();

    DragTarget _drag = DragTarget::None;
    float _h = 0, _s = 1, _v = 1;
    doc::Element &_hueMarker, &_svMarker;
};

}  // namespace VYRGames::RuntimeEditor::Inspector
