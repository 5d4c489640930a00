#include "game/editor/brushes/editor_brush_tool.h"

#include "engine/core/random.h"
#include "engine/types/type.h"
#include "game/editor/gizmos/draw.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/util/vectors.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Brushes {
namespace {

constexpr float kCastHeight = 50, kCastLength = 200;  // of the rays that look for the ground

Vec2 PointerPosition() {
    const Touch* finger = FindFinger(0);
    return finger ? finger->position : Input::MousePosition();
}

}  // namespace

void EditorBrushTool::OnAwake() {
    Camera::AfterDraw.Add(this, &EditorBrushTool::DrawCursor);
    UndoManager::OnBeforeUndoRedo.Add(this, &EditorBrushTool::Interrupt);
}

void EditorBrushTool::OnEnable() {
    if (!m_mouseToken.IsActive()) m_mouseToken = PointerToken::Create(PointerDescription::MouseLeft);
    if (!m_touchToken.IsActive()) m_touchToken = PointerToken::Create(PointerDescription::Touch0);
}

void EditorBrushTool::OnDisable() {
    EndStroke(true);
    m_mouseToken.UnlockInput();
    m_touchToken.UnlockInput();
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
    return m_raycaster ? m_raycaster->TryRaycast(ViewCamera::Active(), PointerPosition()) : std::nullopt;
}

void EditorBrushTool::BeginStroke() {
    m_lastDab.reset();
    m_strokePoints.clear();
    m_undoScope = std::make_unique<UndoManager::AggregationScope>(UndoManager::BeginAggregationScope());
    m_onStrokeStart.Raise();
    OnStrokeBegin();
}

void EditorBrushTool::ContinueStroke() {
    const std::optional<Hit> cursor = TryGetCursor();
    if (!cursor || (m_lastDab && Distance(cursor->point, *m_lastDab) < m_dabTravel)) return;
    m_lastDab = cursor->point;
    Dab(cursor->point);
}

void EditorBrushTool::EndStroke(bool cancelled) {
    if (!IsStroking()) return;
    OnStrokeEnd(cancelled);
    m_undoScope->Dispose();
    m_undoScope.reset();
    m_onStrokeEnd.Raise();
}

void EditorBrushTool::Dab(Vec3 centre) {
    Random& random = Random::Shared();
    for (int i = 0; i < m_samplesPerDab; i++) {
        const Vec2 spot = random.InCircle();
        const auto hit =
            Physics::Raycast({centre + Vec3{spot.x * m_radius, kCastHeight, spot.y * m_radius}, -Vec3::Up()}, kCastLength);
        if (!hit || hit->normal.y < std::cos(m_slopeLimit * kRadians)) continue;
        if (std::ranges::any_of(m_strokePoints,
                                [&](Vec3 painted) { return Length(RemoveY(painted - hit->point)) < m_spacing; }))
            continue;

        const BrushSample sample{*hit, Length(spot), random.Range(0, std::numeric_limits<int>::max())};
        if (!Accept(sample)) continue;
        m_strokePoints.push_back(hit->point);
        Paint(sample);
    }
}

void EditorBrushTool::DrawCursor(Camera& camera) {
    if (!ActiveAndEnabled() || &camera != ViewCamera::Active() || IsOverUi(PointerPosition())) return;
    const std::optional<Hit> cursor = TryGetCursor();
    if (!cursor) return;
    const Vec3 centre = cursor->point + Vec3::Up() * 0.2f;  // clear of the ground
    RuntimeGizmos::Draw::color = {1, 1, 1, 0.2f};
    RuntimeGizmos::Draw::FilledDisc3D(centre, m_radius, Vec3::Up(), 48);
    RuntimeGizmos::Draw::color = Colour::White();
    RuntimeGizmos::Draw::Circle3D(centre, m_radius, Vec3::Up());
}

void EditorBrushTool::Describe(Type<EditorBrushTool>& t) {
    t.Name("VYRGames.RuntimeEditor.Brushes.EditorBrushTool").Base<Behaviour>();
    t.Field("m_raycaster", &EditorBrushTool::m_raycaster);
    t.Field("m_radius", &EditorBrushTool::m_radius);
    t.Field("m_samplesPerDab", &EditorBrushTool::m_samplesPerDab);
    t.Field("m_dabTravel", &EditorBrushTool::m_dabTravel);
    t.Field("m_spacing", &EditorBrushTool::m_spacing);
    t.Field("m_slopeLimit", &EditorBrushTool::m_slopeLimit);
    t.Field("m_onStrokeStart", &EditorBrushTool::m_onStrokeStart);
    t.Field("m_onStrokeEnd", &EditorBrushTool::m_onStrokeEnd);
    t.Method("SetRadius", &EditorBrushTool::SetRadius);
}

}  // namespace VYRGames::RuntimeEditor::Brushes
