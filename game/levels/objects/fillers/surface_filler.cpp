#include "game/levels/objects/fillers/surface_filler.h"

#include "engine/assets/assets.h"
#include "engine/physics/collider.h"
#include "engine/physics/hull.h"
#include "engine/physics/query.h"
#include "engine/render/material.h"
#include "game/editor/gizmos/draw.h"
#include "game/editor/inspector/help.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/fillers/fillers.h"

namespace game {

constexpr float TaperToMeters = 5;

static Vec3 Around(int step, int steps) {
    return Quat::AngleAxis(360.f * float(step) / float(steps), Vec3::Up()) * Vec3::Forward();
}

float SurfaceFillerData::Radius() const { return (GetTransform().LocalScale().x + GetTransform().LocalScale().z) / 4; }
Vec3 SurfaceFillerData::Top() const { return GetTransform().Position() + Vec3::Up() * GetTransform().LocalScale().y; }
Vec3 SurfaceFillerData::Bottom() const { return GetTransform().Position() + Vec3::Up() * 0.1f; }

// ---- When the filler looks for surfaces

void SurfaceFillerData::OnAwake() {
    mesh_ = &Mesh::Create("Filler");
    if (!originalMaterial && meshRenderer) originalMaterial = meshRenderer->SharedMaterial();
    RuntimeEditorEvents::OnEntityTransformChanging.Add(this, &SurfaceFillerData::OnEntityMoved);
    RuntimeEditorEvents::OnEntityTransformChanged.Add(this, &SurfaceFillerData::OnEntityMoved);
    RuntimeEditorEvents::OnEntityStarted.Add(this, &SurfaceFillerData::OnEntityCameOrWent);
    RuntimeEditorEvents::OnEntityDestroyed.Add(this, &SurfaceFillerData::OnEntityCameOrWent);
    if (!IsPlacingProp()) Rebuild();
}

void SurfaceFillerData::OnDestroy() {
    BaseInspectableData::OnDestroy();
    Destroy(mesh_.Get());
}

void SurfaceFillerData::Place(SceneObject& object, const Hit& hit, Vec3 offset) {
    isBeingPlaced_ = true;
    object.GetTransform().SetPosition(hit.point + offset - Vec3::Up() * object.GetTransform().LocalScale().y);
    Rebuild();
}

void SurfaceFillerData::SetSelected(bool selected) {
    isSelected_ = selected;
    isBeingPlaced_ = false;
}

void SurfaceFillerData::OnEntityMoved(EntityRef, const EntityTransformChangedEventArgs& move) {
    const Vec3 side{Radius(), 0, Radius()};
    const Bounds own = Bounds::Between(GetTransform().Position() - side, Top() + side);
    isDirty_ |= own.Overlaps(move.PreviousBounds()) || own.Overlaps(move.CurrentBounds());
}

void SurfaceFillerData::OnLateUpdate() {
    if (!IsEditing() || !(isDirty_ || GetTransform().Changed())) return;
    const Vec3 scale = GetTransform().LocalScale();
    if (Dot(scale, scale) >= 0.001f && !isBeingPlaced_) Rebuild();
}

void SurfaceFillerData::Rebuild() {
    if (!mesh_) return;
    FindSurfacePoints();
    CreateSurface();
    GetTransform().ClearChanged();
    isDirty_ = false;
}

// ---- Finding surfaces, and building the mesh

void SurfaceFillerData::FindSurfacePoints() {
    Transform& own = GetTransform();
    const float radius = Radius(), taper = BottomTaper() * TaperToMeters;
    own.SetLocalScale({2 * radius, own.LocalScale().y, 2 * radius});
    const Vec3 top = Top(), bottom = Bottom();
    points = {own.PointToLocal(top), own.PointToLocal(bottom)};
    lines_.clear();

    for (int i = 0; i < RAYS_TO_SHOOT; i++) {
        const Vec3 way = own.Rotation() * Around(i, RAYS_TO_SHOOT);
        const auto look = [&](Vec3 from) {
            const std::optional<Hit> hit = Physics::Raycast({from, way}, radius, {.except = &GetObject()});
            if (hit) lines_.emplace_back(from, hit->point);
            return hit;
        };
        const std::optional<Hit> high = look(top), low = look(bottom);
        if (!high && !low) continue;
        // If only one of the two rays met the wall, the wall is taken to be upright.
        const Vec3 upper = high ? high->point + way * overlap : Vec3{low->point.x, top.y, low->point.z};
        const Vec3 lower = low ? low->point + way * overlap : Vec3{high->point.x, bottom.y, high->point.z};
        points.insert(points.end(), {own.PointToLocal(upper), own.PointToLocal(lower + way * taper)});
    }
}

static MeshData Disc() {  // lies at the top of the filler's cylinder
    constexpr uint32_t kSides = 24;
    MeshData disc;
    disc.points = {Vec3::Up()};
    for (uint32_t i = 0; i < kSides; i++) {
        disc.points.push_back(Vec3::Up() + Around(int(i), kSides) / 2);
        disc.indices.insert(disc.indices.end(), {0, i + 1, (i + 1) % kSides + 1});
    }
    disc.normals.assign(disc.points.size(), Vec3::Up());
    disc.box = Bounds::Around(disc.points);
    return disc;
}

void SurfaceFillerData::CreateSurface() {
    MeshData hull = points.size() < 8 ? MeshData() : Physics::ConvexHull(points);
    generationSuccessful = !hull.indices.empty();
    mesh_->Edit(Channels::All) = generationSuccessful ? std::move(hull) : Disc();
    meshFilter->SetSharedMesh(mesh_.Get());
    // the disc only marks a failure, and must not be an invisible floor
    if (meshCollider) meshCollider->SetSharedMesh(generationSuccessful ? mesh_.Get() : nullptr);
    if (!meshRenderer) return;
    meshRenderer->SetSharedMaterial(generationSuccessful ? originalMaterial.Get()
                                                         : Assets::Load<Material>("LevelEditor/InvisibleSelection"));
    if (generationSuccessful) ApplyPropertyChanges();
}

// ---- In the editor

void SurfaceFillerData::OnDrawGizmo() {
    const bool inHand = isSelected_ || isBeingPlaced_;
    if (!inHand && generationSuccessful && !GapShaper::AnyGapShaperSelected()) return;
    const Vec3 top = Top(), bottom = Bottom();
    Draw::color = SelectionVisualizationColor().WithAlpha(inHand ? 1 : 0.5f);
    for (const Vec3 centre : {top, bottom}) Draw::Circle3D(centre, Radius(), Vec3::Up());
    for (int i = 0, posts = inHand ? 16 : 8; i < posts; i++)
        Draw::Line3D(top + Around(i, posts) * Radius(), bottom + Around(i, posts) * Radius());
    if (!inHand) return;
    for (const auto& [from, to] : lines_) Draw::Line3D(from, to);
    Draw::color = {1, 1, 1, 0.15f};
    Draw::FilledDisc3D(top, Radius(), Vec3::Up(), 32);
    Draw::color = Colour::White();
    if (isSelected_) Draw::Sphere(top, 0.5f, 1, 2);
}

void SurfaceFillerData::Describe(Type<SurfaceFillerData>& t) {
    t.Name("VYRGames.RuntimeEditor.SurfaceFillerData").Base<BaseInspectableData>();
    t.Field("m_overlap", &SurfaceFillerData::overlap)
        .With(Saveable{"overlap"}, InspectableHelpAttribute{"How far it reaches into what stands around it"});
    t.Field("points", &SurfaceFillerData::points).With(Saveable{"points"});
    t.Field("generationSuccessful", &SurfaceFillerData::generationSuccessful).With(Saveable{"generationSuccessful"});
    t.Field("meshFilter", &SurfaceFillerData::meshFilter);
    t.Field("meshCollider", &SurfaceFillerData::meshCollider);
    t.Field("meshRenderer", &SurfaceFillerData::meshRenderer);
    t.Field("m_originalMaterial", &SurfaceFillerData::originalMaterial);
}

}  // namespace game
