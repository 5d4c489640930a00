#pragma once

#include "engine/render/camera.h"
#include "engine/scene/wired_event.h"
#include "game/editor/undo/undo_manager.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/scene_raycaster.h"

namespace game {

struct BrushSample {
    engine::Hit hit;
    float falloff;  // 0 in the middle of the dab, 1 at its rim
    int seed;
};

// While it is enabled it has the pointer, and a press outside the interface is a stroke: a row of dabs, each a few random
// points on the ground. A stroke is one undo step.
class EditorBrushTool : public engine::Behaviour {
public:
    engine::Ref<SceneRaycaster> raycaster;
    float radius = 6;
    int samplesPerDab = 6;
    float dabTravel = 1.5f;  // metres from one dab to the next
    float spacing = 2;       // metres that lie at least between any two points of a stroke, as seen from above
    float slopeLimit = 60;   // degrees
    engine::WiredEvent<> onStrokeStart, onStrokeEnd;

    void SetRadius(float radius) { this->radius = std::max(radius, 0.1f); }
    void SetSamplesPerDab(int samples) { samplesPerDab = std::max(samples, 1); }
    void SetSpacing(float spacing) { this->spacing = std::max(spacing, 0.f); }
    void SetSlopeLimit(float degrees) { slopeLimit = std::clamp(degrees, 0.f, 90.f); }

    bool IsStroking() const { return undoScope_ != nullptr; }
    std::optional<engine::Hit> TryGetCursor() const;

    void OnAwake() override;
    void OnEnable() override;
    void OnUpdate() override;
    void OnDisable() override;

    static void Describe(engine::Type<EditorBrushTool>&);

protected:
    virtual void OnStrokeBegin() {}
    virtual bool Accept(const BrushSample&) const { return true; }
    virtual void Paint(const BrushSample&) = 0;
    virtual void OnStrokeEnd(bool cancelled) {}

private:
    void BeginStroke();
    void ContinueStroke();
    void EndStroke(bool cancelled);
    void Interrupt() { EndStroke(true); }
    void Dab(engine::Vec3 centre);
    void DrawCursor(engine::Camera&);

    PointerToken mouseToken_, touchToken_;
    std::unique_ptr<UndoManager::AggregationScope> undoScope_;
    std::vector<engine::Vec3> strokePoints_;
    std::optional<engine::Vec3> lastDab_;
};

}  // namespace game
