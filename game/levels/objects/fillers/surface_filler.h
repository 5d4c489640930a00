#pragma once

#include "engine/core/colour.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/placement/placement.h"
#include "game/editor/viewport/selection_set.h"

namespace engine {
class Material;
class Mesh;
class MeshCollider;
class MeshFilter;
class Renderer;
}  // namespace engine

namespace game {

// Fills the gap that it is put into. It looks around at the top and at the foot of the cylinder that its scale gives it, and
// becomes the hull of what it sees. In the editor it follows whatever moves, comes or goes there.
class SurfaceFillerData : public BaseInspectableData, public ISelectionCallbackReceiver, public IObjectPlacementResolver {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;
    static constexpr int RAYS_TO_SHOOT = 50;

    float overlap = 0.5f;               // metres that it reaches into what it sees
    std::vector<Vec3> points;           // in its own space. They are saved, but each load works them out again
    bool generationSuccessful = false;  // false: nothing fits there. An invisible disc then lets the player click on it
    Ref<engine::MeshFilter> meshFilter;
    Ref<engine::MeshCollider> meshCollider;  // may be missing
    Ref<engine::Renderer> meshRenderer;
    Ref<engine::Material> originalMaterial;

    void SetSelected(bool) override;
    void Place(engine::SceneObject&, const engine::Hit&,
               Vec3 offset) override;  // places it so that its top is at the hit point

    void OnAwake() override;
    void OnLateUpdate() override;
    void OnDestroy() override;
    void OnDataLoadCompleted(bool) override { Rebuild(); }
    static void Describe(engine::Type<SurfaceFillerData>&);

protected:
    bool isDirty_ = false;

private:
    virtual float BottomTaper() const { return 0; }  // its foot reaches 5 m further for each unit
    virtual engine::Colour SelectionVisualizationColor() const { return {0, 0.5f, 1}; }

    void OnEnableStateChanged(bool enabled) override { enabled ? RegisterGizmo() : UnregisterGizmo(); }
    void OnEntityMoved(EntityRef, const EntityTransformChangedEventArgs&);
    void OnEntityCameOrWent(EntityRef) { isDirty_ = true; }
    void OnDrawGizmo() override;

    float Radius() const;
    Vec3 Top() const;
    Vec3 Bottom() const;
    void Rebuild();
    void FindSurfacePoints();
    void CreateSurface();

    Ref<engine::Mesh> mesh_;
    std::vector<std::pair<Vec3, Vec3>> lines_;  // the rays that hit
    bool isSelected_ = false, isBeingPlaced_ = false;
};

}  // namespace game
