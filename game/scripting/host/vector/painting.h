#pragma once

#include "engine/ui/painter.h"
#include "game/scripting/host/vector/svg_document.h"

namespace game {

struct VectorLook {
    engine::Colour current = engine::Colour::White();  // the colour for "currentColor"
    engine::Colour tint = engine::Colour::White();     // every colour is multiplied by this
    std::optional<double> strokeWidth{};               // width of every stroke, in units of the document
};

// `view` maps the document to the painter's units. Both end when the painter's effort is used up.
void PaintShape(engine::ui::Painter&, const SvgShape&, const Affine& view, const VectorLook&);
void PaintDocument(engine::ui::Painter&, const SvgDocument&, const Affine& view, const VectorLook&);

// How a document lies in a box: "none" stretches it, "xMinYMax" and the like fit it, and with " slice" they fill the box.
// Empty: it fits, in the middle.
Affine ViewOf(const SvgDocument&, const engine::Rect& box, std::string_view preserveAspectRatio);

engine::Colour ColourOf(uint32_t rgba);

}  // namespace game
