#include "game/editor/brushes/editor_brush_tool.h"

#include "engine/core/random.h"
#include "engine/types/type.h"
#include "game/editor/gizmos/draw.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/util/vectors.h"

using namespace engine;

namespace game {
namespace {

// the rays that look for the ground: where they begin above it, and their length
constexpr float kCastHeight = 50, kCastLength = 200;

Vec2 PointerPosition() {
    const Touch* finger = FindFinger(0);
    return finger ? finger->position : Input::MousePosition();
}

}  // namespace

void EditorBrushTool::OnAwake() {
    Camera::afterDraw.Add(this, &EditorBrushTool::DrawCursor);
    UndoManager::OnBeforeUndoRedo.Add(this, &EditorBrushTool::Interrupt);
}

void EditorBrushTool::OnEnable() {
    if (!mouseToken_.IsActive()) mouseToken_ = PointerToken::Create(PointerDescription::MouseLeft);
    if (!touchToken_.IsActive()) touchToken_ = PointerToken::Create(PointerDescription::Touch0);
}

void EditorBrushTool::OnDisable() {
    EndStroke(true);
    mouseToken_.UnlockInput();
    touchToken_.UnlockInput();
}

void EditorBrushTool::OnUpdate() {
    const Touch* finger = FindFinger(0);
    const bool pressed = finger ? finger->phase == TouchPhase::Began : Input::Pressed(Key::MouseLeft);
    const bool held = finger ? !HasLifted(*finger) : Input::Held(Key::MouseLeft);
    if (pressed && !IsStroking() && !IsOverUi(PointerPosition())) BeginStroke();
    if (!held) EndStroke(false);
    else if (IsStroking()) ContinueStroke();
}

std::optional<Hit> EditorBrushTool::TryGetCursor() const {
    return raycaster ? raycaster->TryRaycast(ViewCamera::Active(), PointerPosition()) : std::nullopt;
}

void EditorBrushTool::BeginStroke() {
    lastDab_.reset();
    strokePoints_.clear();
    undoScope_ = std::make_unique<UndoManager::AggregationScope>(UndoManager::BeginAggregationScope());
    onStrokeStart.Raise();
    OnStrokeBegin();
}

void EditorBrushTool::ContinueStroke() {
    const std::optional<Hit> cursor = TryGetCursor();
    if (!cursor || (lastDab_ && Distance(cursor->point, *lastDab_) < dabTravel)) return;
    lastDab_ = cursor->point;
    Dab(cursor->point);
}

void EditorBrushTool::EndStroke(bool cancelled) {
    if (!IsStroking()) return;
    OnStrokeEnd(cancelled);
    undoScope_->Dispose();
    undoScope_.reset();
    onStrokeEnd.Raise();
}

void EditorBrushTool::Dab(Vec3 centre) {
    Random& random = Random::Shared();
    for (int i = 0; i < samplesPerDab; i++) {
        const Vec2 spot = random.InCircle();
        const auto hit =
            Physics::Raycast({centre + Vec3{spot.x * radius, kCastHeight, spot.y * radius}, -Vec3::Up()}, kCastLength);
        if (!hit || hit->normal.y < std::cos(slopeLimit * kRadians)) continue;
        if (std::ranges::any_of(strokePoints_,
                                [&](Vec3 painted) { return Length(RemoveY(painted - hit->point)) < spacing; }))
            continue;

        const BrushSample sample{*hit, Length(spot), random.Range(0, std::numeric_limits<int>::max())};
        if (!Accept(sample)) continue;
        strokePoints_.push_back(hit->point);
        Paint(sample);
    }
}

void EditorBrushTool::DrawCursor(Camera& camera) {
    if (!ActiveAndEnabled() || &camera != ViewCamera::Active() || IsOverUi(PointerPosition())) return;
    const std::optional<Hit> cursor = TryGetCursor();
    if (!cursor) return;
    const Vec3 centre = cursor->point + Vec3::Up() * 0.2f;  // a little above the ground, so that it is visible
    Draw::color = {1, 1, 1, 0.2f};
    Draw::FilledDisc3D(centre, radius, Vec3::Up(), 48);
    Draw::color = Colour::White();
    Draw::Circle3D(centre, radius, Vec3::Up());
}

void EditorBrushTool::Describe(Type<EditorBrushTool>& t) {
    t.Name("VYRGames.RuntimeEditor.Brushes.EditorBrushTool").Base<Behaviour>();
    t.Field("m_raycaster", &EditorBrushTool::raycaster);
    t.Field("m_radius", &EditorBrushTool::radius);
    t.Field("m_samplesPerDab", &EditorBrushTool::samplesPerDab);
    t.Field("m_dabTravel", &EditorBrushTool::dabTravel);
    t.Field("m_spacing", &EditorBrushTool::spacing);
    t.Field("m_slopeLimit", &EditorBrushTool::slopeLimit);
    t.Field("m_onStrokeStart", &EditorBrushTool::onStrokeStart);
    t.Field("m_onStrokeEnd", &EditorBrushTool::onStrokeEnd);
    t.Method("SetRadius", &EditorBrushTool::SetRadius);
}

}  // namespace game
