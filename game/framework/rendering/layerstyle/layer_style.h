#pragma once

#include "engine/render/render_texture.h"
#include "game/framework/rendering/layerstyle/options.h"

namespace game {

// Effects around and on the shape that the opacity of a picture makes, as an image editor's layers have them. ToBinary and
// FromBinary store a style, and also one of its effects alone.
struct LayerStyle {
    CloseShadowOptions closeShadow1, closeShadow2;
    OuterGlowOptions outerGlow;
    StrokeOptions stroke;
    BevelOptions bevel;
    InnerGlowOptions innerGlow;
    InnerShadowOptions innerShadow;
    FaceGradientOptions gradientFill;

    bool usePattern = false;
    FillBlendMode patternBlendMode = FillBlendMode::Normal;
    std::string patternTexture;  // a GUID or an address. If it isn't found, the pattern is left out
    int patternOpacity = 100;
    float patternScale = 100;

    FillBlendMode colorOverlayBlendMode = FillBlendMode::Normal;
    engine::Colour colorOverlayColor = engine::Colour::White();

    bool use() const;  // whether the style changes anything
    bool useColorOverlay() const;
    static bool DataEquals(const LayerStyle&, const LayerStyle&);  // pattern and overlay count only by `use`

    // The destination's format must be Data, and it must be made with `computed`. The source is stretched to its size.
    // Effects grow with its height, and with usedArea.y / usedArea.x.
    void Render(engine::Texture& source, engine::RenderTexture& destination, engine::Vec2 usedArea = {1, 1}) const;

    static void Describe(engine::Type<LayerStyle>&);
};

}  // namespace game
