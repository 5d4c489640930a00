#include "game/screens/designer/paint/image_2d_paint_controller.h"

#include <algorithm>

#include "engine/render/texture.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {

Image2DPaintController::Image2DPaintController(Element& viewer, int textureSize)
    : viewer_(viewer.weak_from_this()), mask_(textureSize) {
    texture_ = &Texture::Create("paint overlay", mask_.Size(), mask_.Size());
    texture_->SetWrapping(Wrap::Clamp);
    overlay_ = std::make_shared<Element>();
    overlay_->SetName("paint-overlay");
    overlay_->SetClasses("paint-overlay hidden");
    overlay_->picks = false;
    overlay_->Inline().BackgroundImage(Picture(texture_.Get()));
    if (viewer.Parent()) viewer.Parent()->Add(overlay_);
    listeners_ = {viewer.On<PointerDown>([this](PointerDown& e) { Begin(e); }),
                  viewer.On<PointerMove>([this](PointerMove& e) { Move(e); }), viewer.On<PointerUp>([this](PointerUp& e) {
                      if (e.pointer == pointer_) End(UvAt(e));
                  }),
                  viewer.On<CaptureLost>([this](CaptureLost& e) {
                      if (e.pointer == pointer_) End({});
                  })};
    Upload();
}

Image2DPaintController::~Image2DPaintController() {
    if (const auto viewer = viewer_.lock())
        for (const Listener listener : listeners_) viewer->Off(listener);
    overlay_->Remove();
    Destroy(texture_.Get());
}

// ---- Tools

void Image2DPaintController::SetActive(bool active) {
    active_ = active;
    overlay_->Class("hidden", !active);
    if (active || pointer_ < 0) return;
    drawn_.reset();
    lineStart_.reset();
    const int pointer = std::exchange(pointer_, -1);
    if (const auto viewer = viewer_.lock(); viewer && viewer->Holds(pointer)) viewer->Release(pointer);
}

void Image2DPaintController::SetTool(std::string_view tool) {
    tool_ = tool == "eraser" ? BrushType::Erase : tool == "line" ? BrushType::Line : BrushType::Draw;
}
void Image2DPaintController::SetBrushSizeFromSlider(float value, float low, float high) {
    radius_ = 0.005f + 0.095f * (low == high ? 0 : Clamp01((value - low) / (high - low)));
}
void Image2DPaintController::SetBrushRadiusUV(float radius) { radius_ = std::clamp(radius, 0.005f, 0.25f); }
void Image2DPaintController::SetAspect(float aspect) {
    if (aspect > 0) aspect_ = aspect;
}
void Image2DPaintController::SetMarkColor(Colour32 mark) { mark_ = mark; }

Colour32 Image2DPaintController::ContrastMarkFor(const Texture* picture) {
    if (!picture) return MarkRed;
    try {
        float red = 0, green = 0;
        for (int i = 0; i < 256; i++) {
            const Colour at = picture->Sample({float(i % 16) / 16, float(i / 16) / 16});
            if (std::max({at.r, at.g, at.b}) < 20 / 255.f) continue;
            red += at.r;
            green += at.g;
        }
        return red > green ? MarkGreen : MarkRed;
    } catch (const NotReadable&) {
        return MarkRed;
    }
}

// ---- Gestures

std::optional<Vec2> Image2DPaintController::UvAt(const PointerEvent& e) const {
    const auto viewer = viewer_.lock();
    if (!viewer) return {};
    const Rect all = input_.width > 0 && input_.height > 0 ? input_ : viewer->ContentRect();
    if (!(std::min(all.width, all.height) > 0)) return {};
    const Vec2 at = viewer->FromPanel(e.at);
    return Vec2{(at.x - all.x) / all.width, 1 - (at.y - all.y) / all.height};
}

MaskCanvas::Brush Image2DPaintController::BrushFor(const MaskStroke& stroke) const {
    return {.radius = stroke.radius, .erases = stroke.type == "erase", .aspect = aspect_};
}

void Image2DPaintController::Begin(PointerEvent& e) {
    const auto uv = UvAt(e);
    if (!active_ || !uv || pointer_ >= 0) return;
    pointer_ = e.pointer;
    viewer_.lock()->Capture(pointer_);
    redone_.clear();
    if (tool_ == BrushType::Line) {
        lineStart_ = uv;
        return;
    }
    const bool erases = tool_ == BrushType::Erase;
    drawn_ = {.points = {*uv}, .radius = erases ? EraserRadiusUV : radius_, .type = erases ? "erase" : "draw"};
    mask_.Dab(*uv, BrushFor(*drawn_));
    Upload();
    e.Stop();
}

void Image2DPaintController::Move(const PointerEvent& e) {
    const auto uv = e.pointer == pointer_ ? UvAt(e) : std::nullopt;
    if (!uv) return;
    if (lineStart_) {
        Replay();
        mask_.Line(*lineStart_, *uv, {.radius = radius_, .aspect = aspect_});
    } else if (drawn_) {
        const Vec2 last = drawn_->points.back();
        if (engine::Length(*uv - last) < 1 / float(mask_.Size())) return;
        mask_.Line(last, *uv, BrushFor(*drawn_));
        drawn_->points.push_back(*uv);
    }
    Upload();
}

void Image2DPaintController::End(std::optional<Vec2> uv) {
    const int pointer = std::exchange(pointer_, -1);
    if (const auto viewer = viewer_.lock(); viewer && viewer->Holds(pointer)) viewer->Release(pointer);
    if (lineStart_) {
        if (uv && engine::Length(*uv - *lineStart_) > 0.001f)
            strokes_.push_back({.points = {*lineStart_, *uv}, .radius = radius_});
        lineStart_.reset();
        Replay();
    } else if (drawn_) {
        strokes_.push_back(*drawn_);
        if (drawn_->type == "draw")
            if (MaskStroke fill = CloseLoop(mask_, drawn_->points, drawn_->radius); !fill.points.empty())
                strokes_.push_back(std::move(fill));
        drawn_.reset();
    }
    Upload();
}

// ---- The recorded strokes

void Image2DPaintController::Undo() {
    if (strokes_.empty()) return;
    const auto take = [&] {
        redone_.push_back(std::move(strokes_.back()));
        strokes_.pop_back();
    };
    const bool wasFill = strokes_.back().type == "fill";
    take();
    if (wasFill && !strokes_.empty() && strokes_.back().type == "draw") take();
    Replay();
    Upload();
}

void Image2DPaintController::Redo() {
    if (redone_.empty()) return;
    const auto give = [&] {
        strokes_.push_back(std::move(redone_.back()));
        redone_.pop_back();
    };
    const bool wasDraw = redone_.back().type == "draw";
    give();
    if (wasDraw && !redone_.empty() && redone_.back().type == "fill") give();
    Replay();
    Upload();
}

void Image2DPaintController::Clear() {
    strokes_.clear();
    redone_.clear();
    mask_.Clear();
    Upload();
}

template <class F> void Image2DPaintController::Transform(F&& change) {
    for (auto* all : {&strokes_, &redone_}) std::ranges::for_each(*all, change);
    Replay();
    Upload();
}
void Image2DPaintController::RotateStrokes90CW() {
    const float before = std::exchange(aspect_, 1 / aspect_);
    Transform([before](MaskStroke& stroke) { TurnClockwise(stroke, before); });
}
void Image2DPaintController::FlipStrokesX() {
    Transform([](MaskStroke& stroke) {
        for (Vec2& p : stroke.points) p.x = 1 - p.x;
    });
}
void Image2DPaintController::FlipStrokesY() {
    Transform([](MaskStroke& stroke) {
        for (Vec2& p : stroke.points) p.y = 1 - p.y;
    });
}

void Image2DPaintController::Replay() {
    mask_.Clear();
    for (const MaskStroke& stroke : strokes_) {
        if (stroke.type == "fill") {
            mask_.FillOutline(stroke.points);
            continue;
        }
        for (std::size_t i = 0; i < stroke.points.size(); i++)
            mask_.Line(stroke.points[i ? i - 1 : 0], stroke.points[i], BrushFor(stroke));
    }
}

void Image2DPaintController::Upload() {
    Image& image = texture_->Edit();
    const std::byte mark[] = {std::byte(mark_.r), std::byte(mark_.g), std::byte(mark_.b), std::byte(mark_.a)};
    constexpr std::byte none[4] = {};
    const auto texels = mask_.Texels();
    for (std::size_t i = 0; i < texels.size(); i++) std::copy_n(texels[i] ? mark : none, 4, &image.bytes[i * 4]);
    texture_->Upload();
}

}  // namespace game
