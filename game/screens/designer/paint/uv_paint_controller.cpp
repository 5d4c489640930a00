#include "game/screens/designer/paint/uv_paint_controller.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <iterator>
#include <numbers>
#include <utility>

#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/render_texture.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh_uv.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/event_system.h"

using namespace engine;

namespace game {

static const LayerSet kPaintLayer{"Ignore Raycast"};  // a layer that no other query looks at
static const Property kMask{"_PaintMask"}, kMaskColour{"_PaintMaskColor"}, kOverlay{"_PaintMaskTex"}, kPaint{"_MainTex"};

// ---- The model

// A colour that can be seen well on a picture: the opposite of its average.
static Colour ContrastOf(const Texture* paint) {
    constexpr Colour kRed{1, 0, 0};
    if (!paint) return kRed;
    const Temporary copy({32, 32});  // copied, since painted trucks have their texture on the graphics card only
    Graphics::Copy(*paint, &*copy);
    const DrawInto into(&*copy);
    const Image small = Graphics::Read({0, 0, 32, 32});
    Vec3 sum;
    int counted = 0;
    for (std::size_t i = 0; i + 3 < small.bytes.size(); i += 4) {
        const Vec3 at{float(int(small.bytes[i])), float(int(small.bytes[i + 1])), float(int(small.bytes[i + 2]))};
        if (std::max({at.x, at.y, at.z}) < 20) continue;
        sum = sum + at * (1 / 255.f);
        counted++;
    }
    if (!counted) return kRed;
    const Vec3 hsv = Colour(sum.x / float(counted), sum.y / float(counted), sum.z / float(counted)).Hsv();
    return Colour::FromHsv(std::fmod(hsv.x + 0.5f, 1.f), std::max(hsv.y, 0.9f), 1);
}

UVPaintController::UVPaintController(Renderer& target, Material& shown, int maskSize)
    : target_(&target), shown_(&shown), mask_(maskSize) {
    const auto* filter = target.GetObject().Get<MeshFilter>();
    if (!filter || !filter->SharedMesh())
        throw InvalidOperation("[UVPaintController] No mesh on '" + target.GetObject().Name() + "'.");
    uvAMetre_ = UvAMetre(filter->SharedMesh()->Data());
    SceneObject& solid = SceneObject::Create("_PaintCollider", &target.GetTransform());
    solid.SetLayer(engine::Layers::Index("Ignore Raycast"));
    auto& collider = solid.Add<MeshCollider>();
    collider.SetSharedMesh(filter->SharedMesh());
    collider_ = &collider;

    texture_ = &Texture::Create("paint mask", mask_.Size(), mask_.Size(), Format::R8);
    texture_->SetWrapping(Wrap::Clamp);
    formerMask_ = const_cast<Texture*>(shown.Get<const Texture*>(kMask));
    shown.Set(kMaskColour, ContrastOf(shown.Get<const Texture*>(kPaint)).WithAlpha(0.7f));
}

UVPaintController::~UVPaintController() {
    HidePreview();
    if (collider_) Destroy(&collider_->GetObject());
    Destroy(texture_.Get());
}

std::optional<Hit> UVPaintController::HitAt(const Ray& ray, float length) const {
    Hit room[32];
    for (const Hit& hit : Physics::RaycastAll(ray, length, room, {.layers = kPaintLayer.Mask()}))
        if (hit.collider == collider_.Get() && hit.triangle >= 0) return hit;
    return {};
}
std::optional<Hit> UVPaintController::HitAt(Vec2 screen) const {
    if (!camera || !collider_ || !target_) return {};
    const Ray ray = camera->RayAt(screen);
    const auto hit = HitAt(ray, kInfinity);
    return hit && !IsInside(*hit, ray) ? hit : std::nullopt;
}

// Whether a ray has gone through a window and met the inside of the far side. Windows have no paint.
bool UVPaintController::IsInside(const Hit& hit, const Ray& ray) const {
    const MeshData& mesh = target_->GetObject().Get<MeshFilter>()->SharedMesh()->Data();
    Vec3 outwards;
    for (std::size_t corner = 0; corner < 3; corner++) {
        const std::size_t index = 3 * std::size_t(hit.triangle) + corner;
        const std::size_t vertex = index < mesh.indices.size() ? mesh.indices[index] : mesh.normals.size();
        if (vertex < mesh.normals.size()) outwards = outwards + mesh.normals[vertex];
    }
    return Dot(target_->GetTransform().DirectionToWorld(outwards), ray.direction) > 0;
}

// A tap on a window means the panel around the window.
std::optional<Hit> UVPaintController::HitAtOrAround(Vec2 screen) const {
    auto hit = HitAt(screen);
    if (hit || !camera || !collider_ || !HitAt(camera->RayAt(screen), kInfinity)) return hit;
    constexpr int kRings = 12, kWays = 8;
    const float apart = 0.01f * float(Screen::Height());
    for (int ring = 1; ring <= kRings && !hit; ring++)
        for (int way = 0; way < kWays && !hit; way++) {
            const float angle = 2 * std::numbers::pi_v<float> * float(way) / kWays;
            hit = HitAt(screen + Vec2{std::cos(angle), std::sin(angle)} * (float(ring) * apart));
        }
    return hit;
}

// The place on the other side of the truck, found by a ray from a mirrored camera.
std::optional<Vec2> UVPaintController::MirroredUv(const Hit& hit) const {
    if (!mirrored_ || !camera || !target_) return {};
    const Vec3 across = target_->GetTransform().Right(), middle = target_->WorldBounds().centre;
    const auto mirrored = [&](Vec3 point) { return point - across * (2 * Dot(point - middle, across)); };
    const Vec3 from = mirrored(camera->GetTransform().Position()), way = mirrored(hit.point) - from;
    if (Length(way) < 0.0001f) return {};
    const auto other = HitAt(Ray{from, way}, 1.5f * Length(way));
    return other ? std::optional(other->uv) : std::nullopt;
}

bool UVPaintController::Paintable(Vec2 uv, const Side& side) const {
    if (!panels_.Known()) return true;
    const int label = panels_.At(uv);
    return label && (!side.panel || PanelMap::IsOn(label, side.panel));
}

// ---- Gestures

void UVPaintController::SetBrushRadius(float radius) { radius_ = std::clamp(radius, MinBrushRadius, MaxBrushRadius); }

MaskCanvas::Brush UVPaintController::Brush() const {
    const bool erases = brush_ == BrushType::Erase;
    return {.radius = radius_, .tip = erases ? BrushShape::Round : shape_, .erases = erases};
}

bool UVPaintController::ProcessInput() {
    const auto touches = Input::Touches();
    if (touches.empty()) return End();
    const Touch& touch = touches.front();
    if (touch.phase == TouchPhase::Began) {
        if (ui::EventSystem::IsOverAny(touch.position)) return false;
        gesture_ = true;
        const auto hit = HitAt(touch.position);
        startedOnModel_ = hit.has_value();
        if (!hit) return false;
        Begin(*hit);
        return Paint(*hit);
    }
    if (!startedOnModel_) return false;
    const auto hit = HitAt(touch.position);
    return hit && Paint(*hit);
}

void UVPaintController::Begin(const Hit& hit) {
    own_ = mirror_ = {};
    own_.panel = panels_.At(hit.uv);
    const auto other = MirroredUv(hit);
    if (other) mirror_.panel = panels_.At(*other);
    if (brush_ == BrushType::Line) {
        own_.lineStart = own_.lineEnd = hit.uv;
        mirror_.lineStart = mirror_.lineEnd = other;
    }
    const MaskCanvas::Brush brush = Brush();
    own_.stroke = {.radius = radius_,
                   .type = brush.erases ? "erase" : "draw",
                   .brush = brush.tip == BrushShape::Square ? "square" : "round",
                   .tool = brush_ == BrushType::Line ? "line" : ""};
    mirror_.stroke = own_.stroke;
    mirror_.stroke.isMirror = true;
}

// A panel may lie on the texture in several pieces. A line from one to another would cross what lies between them, so the
// stroke ends there, and a new one begins.
void UVPaintController::Extend(Side& side, Vec2 uv, float moved) {
    constexpr float kSlack = 0.012f, kStretched = 2.5f;
    if (side.last && Length(uv - *side.last) > kSlack + kStretched * uvAMetre_ * moved) {
        MaskStroke next = side.stroke;
        next.points.clear();
        next.goesOn = true;
        side.done.push_back(std::exchange(side.stroke, std::move(next)));
        side.last.reset();
    }
    mask_.Line(side.last.value_or(uv), uv, Brush());
    side.stroke.points.push_back(uv);
    side.last = uv;
}

bool UVPaintController::Paint(const Hit& hit) {
    if (!Paintable(hit.uv, own_)) return !own_.last;
    if (own_.last && Length(hit.uv - *own_.last) < 1 / float(mask_.Size())) return false;
    const auto other = MirroredUv(hit);
    const bool mirrors = other && Paintable(*other, mirror_);
    if (brush_ == BrushType::Line) {
        own_.last = own_.lineEnd = hit.uv;
        if (mirror_.lineStart) mirror_.lineEnd = mirrors ? other : std::nullopt;
        Replay();
        for (const Side* side : {&own_, &mirror_})
            if (side->lineStart && side->lineEnd) mask_.Line(*side->lineStart, *side->lineEnd, Brush());
    } else {
        const float moved = Length(hit.point - lastPoint_);
        Extend(own_, hit.uv, moved);
        if (mirrors) Extend(mirror_, *other, moved);
        else mirror_.last.reset();
        lastPoint_ = hit.point;
    }
    Refresh();
    return true;
}

static std::vector<Vec2> LinePoints(Vec2 from, Vec2 to, float apart) {
    const int count = std::max(1, int(std::ceil(Length(to - from) / apart)));
    std::vector<Vec2> points;
    for (int i = 0; i <= count; i++) points.push_back(from + (to - from) * (float(i) / float(count)));
    return points;
}

bool UVPaintController::End() {
    if (!std::exchange(gesture_, false)) return false;
    startedOnModel_ = false;
    const std::size_t before = strokes_.size();
    const bool isLine = own_.lineStart.has_value();
    for (Side* side : {&own_, &mirror_}) {
        MaskStroke& stroke = side->stroke;
        if (isLine && side->lineStart && side->lineEnd &&
            Length(*side->lineEnd - *side->lineStart) > 1 / float(mask_.Size()))
            stroke.points = LinePoints(*side->lineStart, *side->lineEnd, std::max(0.5f * radius_, 1 / float(mask_.Size())));
        std::ranges::move(side->done, std::back_inserter(strokes_));
        if (!stroke.points.empty()) strokes_.push_back(stroke);
    }
    if (isLine) Replay();
    else if (brush_ == BrushType::Draw)
        for (const Side* side : {&own_, &mirror_}) {
            if (!side->done.empty()) continue;  // its outline could not be drawn on the texture, so there is nothing to fill
            MaskStroke fill = CloseLoop(mask_, side->stroke.points, side->stroke.radius);
            fill.isMirror = side == &mirror_;
            if (!fill.points.empty()) strokes_.push_back(std::move(fill));
        }
    own_ = mirror_ = {};
    Refresh();
    return strokes_.size() != before;
}

// ---- Panels

void UVPaintController::FillPanel(Vec2 seed) {
    const int panel = panels_.At(seed), size = mask_.Size();
    if (!panel) return;
    mask_.FillWhere([&](int x, int y) {
        const int label = panels_.At(x * panels_.Width() / size, y * panels_.Height() / size);
        return PanelMap::IsOn(label, panel);
    });
}

bool UVPaintController::TryPaintPanelAtScreen(Vec2 screen) {
    const auto hit = HitAtOrAround(screen);
    const int panel = hit ? panels_.At(hit->uv) : 0;
    if (!panel) return false;
    lastPanel_ = panel;
    const auto again = std::ranges::find_if(strokes_, [&](const MaskStroke& stroke) {
        return stroke.type == "panel" && PanelMap::IsOn(panels_.At(stroke.points.front()), panel);
    });
    if (again != strokes_.end()) {
        strokes_.erase(again);
        Replay();
    } else {
        FillPanel(hit->uv);
        strokes_.push_back({.points = {hit->uv}, .type = "panel"});
    }
    Refresh();
    return true;
}

std::vector<Parse::Data> UVPaintController::GetPanelSeedsJson() const {
    std::vector<Parse::Data> seeds;
    for (const MaskStroke& stroke : strokes_)
        if (stroke.type == "panel")
            seeds.push_back(std::vector<Parse::Data>{stroke.points.front().x, stroke.points.front().y});
    return seeds;
}

// ---- The recorded strokes

void UVPaintController::Replay() {
    mask_.Clear();
    for (const MaskStroke& stroke : strokes_) {
        if (stroke.type == "panel") FillPanel(stroke.points.front());
        else if (stroke.type == "fill") mask_.FillOutline(stroke.points);
        else {
            const MaskCanvas::Brush brush{.radius = stroke.radius,
                                          .tip = stroke.brush == "square" ? BrushShape::Square : BrushShape::Round,
                                          .erases = stroke.type == "erase"};
            mask_.Dab(stroke.points.front(), brush);
            for (std::size_t i = 1; i < stroke.points.size(); i++) mask_.Line(stroke.points[i - 1], stroke.points[i], brush);
        }
    }
}

// Undoes a whole gesture: the stroke, its mirror image, and the fills of both, which were recorded in this order.
void UVPaintController::Undo() {
    if (strokes_.empty()) return;
    const auto belongs = [](const MaskStroke& s) { return s.isMirror || s.goesOn || s.type == "fill"; };
    while (strokes_.size() > 1 && belongs(strokes_.back())) strokes_.pop_back();
    strokes_.pop_back();
    Replay();
    Refresh();
}

void UVPaintController::ClearMask() {
    strokes_.clear();
    mask_.Clear();
    own_ = mirror_ = {};
    if (previewed_) Refresh();
}

// ---- The preview

void UVPaintController::Refresh() {
    if (!shown_) return;
    Image& image = texture_->Edit();
    std::memcpy(image.bytes.data(), mask_.Texels().data(), image.bytes.size());
    texture_->Upload();
    const Texture* const mask = texture_.Get();
    shown_->Set(kMask, mask);
    shown_->Set(kOverlay, overlay_);
    shown_->SetKeyword("_PAINTMASK", !overlay_);
    shown_->SetKeyword("_PAINTMASK_OVERLAY", overlay_ != nullptr);
    previewed_ = true;
}

void UVPaintController::SetOverlayTexture(const Texture* overlay) {
    overlay_ = overlay;
    if (previewed_) Refresh();
}

void UVPaintController::HidePreview() {
    if (!std::exchange(previewed_, false) || !shown_) return;
    const Texture *const former = formerMask_.Get(), *const none = nullptr;
    shown_->Set(kMask, former);
    shown_->Set(kOverlay, none);
    shown_->SetKeyword("_PAINTMASK", false);
    shown_->SetKeyword("_PAINTMASK_OVERLAY", false);
}

}  // namespace game
