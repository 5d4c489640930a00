#pragma once

#include <optional>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/object.h"
#include "engine/core/shapes.h"
#include "engine/ui/doc/element.h"
#include "game/screens/designer/paint/mask_canvas.h"

namespace engine {
class Texture;
}

namespace game {

// The player marks parts of a picture in a document. The marks lie over the element that shows it.
class Image2DPaintController {
public:
    enum class BrushType { Draw, Erase, Line };
    using Vec2 = engine::Vec2;
    using Colour32 = engine::Colour32;
    using Element = engine::ui::doc::Element;

    static constexpr float EraserRadiusUV = 0.075f;
    static constexpr Colour32 MarkRed{255, 0, 0, 128}, MarkGreen{0, 255, 0, 128};

    Image2DPaintController(Element& viewer, int textureSize);
    Image2DPaintController(const Image2DPaintController&) = delete;
    ~Image2DPaintController();

    void SetActive(bool);
    void SetTool(std::string_view);  // "eraser" or "line"; anything else is a brush
    void SetBrushSizeFromSlider(float value, float low, float high);
    void SetBrushRadiusUV(float);
    void SetAspect(float);  // width by height of the picture, as it is shown
    // Where the viewer shows the picture; an empty rectangle: everywhere
    void SetInputRect(engine::Rect rect) { input_ = rect; }
    void SetMarkColor(Colour32);
    static Colour32 ContrastMarkFor(const engine::Texture*);  // a colour that can be seen on this picture

    void Undo();
    void Redo();
    void Clear();
    bool CanUndo() const { return !strokes_.empty(); }
    bool CanRedo() const { return !redone_.empty(); }
    bool HasPaint() const { return !strokes_.empty(); }

    // Call it when the picture itself is turned.
    void RotateStrokes90CW();
    void FlipStrokesX();
    void FlipStrokesY();

    std::vector<engine::Parse::Map> GetStrokesJson() const { return StrokesJson(strokes_); }
    const MaskCanvas& Mask() const { return mask_; }

private:
    using PointerEvent = engine::ui::doc::PointerEvent;

    std::optional<Vec2> UvAt(const PointerEvent&) const;
    MaskCanvas::Brush BrushFor(const MaskStroke&) const;
    void Begin(PointerEvent&);
    void Move(const PointerEvent&);
    void End(std::optional<Vec2> uv);
    template <class F> void Transform(F&& change);
    void Replay();
    void Upload();

    std::weak_ptr<Element> viewer_;
    engine::ui::doc::Ptr<Element> overlay_;
    std::vector<engine::ui::doc::Listener> listeners_;
    engine::Ref<engine::Texture> texture_;
    MaskCanvas mask_;
    std::vector<MaskStroke> strokes_, redone_;

    bool active_ = false;
    BrushType tool_ = BrushType::Draw;
    float radius_ = 0.02f, aspect_ = 1;
    engine::Rect input_;
    Colour32 mark_ = MarkRed;

    int pointer_ = -1;  // the pointer that draws at the moment; -1: none
    std::optional<MaskStroke> drawn_;
    std::optional<Vec2> lineStart_;
};

}  // namespace game
