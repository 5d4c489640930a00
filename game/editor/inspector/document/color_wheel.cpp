#include "game/editor/inspector/document/color_wheel.h"

#include <cmath>
#include <numbers>

#include "engine/types/type.h"
#include "engine/ui/batch.h"

using namespace engine;

namespace game {
namespace {

constexpr float kInner = 0.4f, kOuter = 0.5f, kHalfSquare = 0.25f;  // shares of the wheel's side
constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr uint32_t kRingSteps = 72, kSquareSteps = 12;

Vec2 OnRing(float hue, float radius) { return Vec2{std::cos(hue * kTurn), -std::sin(hue * kTurn)} * radius; }
Vec2 InSquare(float saturation, float value) { return Vec2{2 * saturation - 1, 1 - 2 * value} * kHalfSquare; }

doc::Element& AddMarker(doc::Element& wheel, doc::Word kind) {
    doc::Element& marker = *wheel.AddNew();
    marker.Class("colorwheel__marker");
    marker.Class(kind);
    marker.picks = false;
    return marker;
}

}  // namespace

ColorWheel::ColorWheel()
    : hueMarker_(AddMarker(*this, "colorwheel__marker--hue")), svMarker_(AddMarker(*this, "colorwheel__marker--sv")) {
    Class("colorwheel");
    On<doc::PointerDown>([this](doc::PointerDown& press) { OnPress(press); });
    On<doc::PointerMove>([this](doc::PointerMove& move) {
        if (drag_ != DragTarget::None && Holds(move.pointer)) ApplyDrag(move);
    });
    On<doc::PointerUp>([this](doc::PointerUp& release) { Release(release.pointer); });
    On<doc::CaptureLost>([this](doc::CaptureLost&) { drag_ = DragTarget::None; });
    focusable = true;
    On<doc::Step>([this](doc::Step& step) { OnStep(step); });
    On<doc::Submit>([this](doc::Submit&) {
        if (!LeaveSquare()) Class("colorwheel--square", inSquare_ = true);
    });
    On<doc::FocusOut>([this](doc::FocusOut&) { LeaveSquare(); });
    On<doc::GeometryChanged>([this](doc::GeometryChanged&) { Refresh(); });
}

float ColorWheel::Side() const { return std::min(ContentRect().width, ContentRect().height); }
Vec2 ColorWheel::Normalised(Vec2 local) const { return Side() > 0 ? (local - ContentRect().Centre()) / Side() : Vec2(); }
Vec2 ColorWheel::Local(Vec2 normalised) const { return ContentRect().Centre() + normalised * Side(); }

void ColorWheel::OnPress(doc::PointerDown& press) {
    const Vec2 at = Normalised(press.local);
    if (Length(at) >= kInner && Length(at) <= kOuter) drag_ = DragTarget::Ring;
    else if (std::abs(at.x) <= kHalfSquare && std::abs(at.y) <= kHalfSquare) drag_ = DragTarget::Square;
    else return;
    Capture(press.pointer);
    ApplyDrag(press);
}

void ColorWheel::ApplyDrag(doc::PointerEvent& event) {
    event.Stop();
    const Vec2 at = Normalised(event.local);
    if (drag_ == DragTarget::Ring) {
        const float turns = std::atan2(-at.y, at.x) / kTurn;
        h_ = Clamp01(turns - std::floor(turns));
    } else s_ = Clamp01((at.x + kHalfSquare) * 2), v_ = Clamp01((kHalfSquare - at.y) * 2);
    Refresh();
    changed.Raise(Value());
}

void ColorWheel::OnStep(doc::Step& step) {
    constexpr float kTurnStep = 1 / 36.f, kSquareStep = 1 / 20.f;
    if (!inSquare_ && step.direction.x == 0) return;  // lets the step go on to the control above or below
    step.Stop();
    if (inSquare_) {
        s_ = Clamp01(s_ + step.direction.x * kSquareStep);
        v_ = Clamp01(v_ - step.direction.y * kSquareStep);
    } else {
        const float turns = h_ - step.direction.x * kTurnStep;  // clockwise
        h_ = turns - std::floor(turns);
    }
    Refresh();
    changed.Raise(Value());
}

bool ColorWheel::LeaveSquare() {
    Class("colorwheel--square", false);
    return std::exchange(inSquare_, false);
}

void ColorWheel::SetValueWithoutNotify(Colour colour) {
    constexpr float kNone = 0.0001f;
    const Vec3 hsv = colour.Hsv();
    v_ = hsv.z;
    if (hsv.z > kNone) s_ = hsv.y;
    if (hsv.z > kNone && hsv.y > kNone) h_ = hsv.x;
    Refresh();
}

void ColorWheel::Refresh() {
    Repaint();
    if (!(Side() > 0)) return;
    const Vec2 hue = Local(OnRing(h_, (kInner + kOuter) / 2)), shade = Local(InSquare(s_, v_));
    hueMarker_.Inline().Left(hue.x).Top(hue.y);
    svMarker_.Inline().Left(shade.x).Top(shade.y);
}

void ColorWheel::DrawContent(ui::Batch& batch) const {
    if (!(Side() >= 2)) return;
    std::vector<ui::Vertex> vertices;
    std::vector<uint32_t> indices;
    const auto add = [&](Vec2 at, float h, float s, float v) {
        vertices.push_back({Local(at), {}, Colour32(Colour::FromHsv(h, s, v))});
    };

    for (uint32_t k = 0; k <= kRingSteps; k++) {
        const float hue = float(k % kRingSteps) / kRingSteps;
        for (const float radius : {kInner, kOuter}) add(OnRing(hue, radius), hue, 1, 1);
        if (k < kRingSteps) indices.insert(indices.end(), {2 * k, 2 * k + 2, 2 * k + 1, 2 * k + 1, 2 * k + 2, 2 * k + 3});
    }
    for (uint32_t row = 0; row <= kSquareSteps; row++)
        for (uint32_t column = 0; column <= kSquareSteps; column++) {
            const uint32_t here = uint32_t(vertices.size()), below = here + kSquareSteps + 1;
            const float saturation = float(column) / kSquareSteps, value = 1 - float(row) / kSquareSteps;
            add(InSquare(saturation, value), h_, saturation, value);
            if (row < kSquareSteps && column < kSquareSteps)
                indices.insert(indices.end(), {here, here + 1, below, here + 1, below + 1, below});
        }
    batch.Triangles(vertices, indices);
}

void ColorWheel::Describe(Type<ColorWheel>& t) { t.Name("ColorWheel").Base<Element>(); }

}  // namespace game
