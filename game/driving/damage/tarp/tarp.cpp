#include "game/driving/damage/tarp/tarp.h"

#include <algorithm>
#include <numeric>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/cloth.h"
#include "engine/physics/collider.h"
#include "engine/render/material.h"
#include "engine/render/skinned.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

static float ShareOf(int index, int count) { return count < 2 ? 0.5f : float(index) / float(count - 1); }

// A corner follows the nearest points of the grid: the nearer a point is, the more it counts.
static MeshData::Weights ComputeBoneWeight(Vec3 corner, std::span<const Vec3> grid, int bones) {
    std::vector<uint8_t> order(grid.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [&](uint8_t i) { return std::pair(Distance(grid[i], corner), i); });
    MeshData::Weights weights;
    float sum = 0;
    for (int k = 0; k < std::min({bones, 4, int(grid.size())}); k++) {
        weights.bones[k] = order[std::size_t(k)];
        sum += weights.shares[k] = 1 / (Distance(grid[weights.bones[k]], corner) + 0.0001f);
    }
    for (float& share : weights.shares) share /= sum > 0 ? sum : 1;
    return weights;
}

void Tarp::OnUpdate() {
    if (!smr_) return Build();
    if (!damageController_ && truckRoot_) {
        damageController_ = truckRoot_->Get<DamageController>(Where::Below);
        if (damageController_) damageController_->onRepaired.Add(this, &Tarp::OnTruckRepaired);
    }
    if (!fallen_ && !anchorsBound_ && (damageController_ || attachTarget) && Time::Reached(nextBinding_)) TryBindAnchors();
    if (!fallen_ && anchorsBound_) SampleAnchors();
    if (std::ranges::all_of(cloth_.points, &TarpCloth::Point::pinned)) PoseRestingBones();
    else if (Time::Delta() > 0 && smr_->Enabled()) Simulate();
}

void Tarp::OnDestroy() {
    ReleaseAllAnchors();
    if (smr_) Destroy(smr_->SharedMesh());
    if (boneRoot_) Destroy(&boneRoot_->GetObject());
}

// ---- Building

void Tarp::Build() {
    constexpr int kMostBones = 256;  // a mesh counts them in a byte
    const auto* filter = Get<MeshFilter>();
    if (!filter || !filter->SharedMesh() || gridCols <= 0 || gridCols * std::max(gridRows, 1) > kMostBones) return;
    const std::vector<Vec3> grid = ComputeGridLocalPoints(*filter->SharedMesh());
    if (grid.empty()) return;
    if (auto* cloth = Get<Cloth>()) cloth->SetEnabled(false);
    if (fallSurfaces.empty())
        for (Collider* collider : GetAll<Collider>(Where::Below, Inactive::Include)) fallSurfaces.push_back(collider);

    truckRoot_ = &GetTransform().Root().GetObject();
    MakeBones(grid);
    MakeSkin(grid);
    RememberHome(GetTransform());
    RememberHome(*boneRoot_);
    for (const Ref<Collider>& surface : fallSurfaces)
        if (surface) RememberHome(surface->GetTransform());
}

void Tarp::RememberHome(Transform& place) {
    homes_.push_back({&place, place.Parent(), place.LocalPosition(), place.LocalScale(), place.LocalRotation()});
}

std::vector<Vec3> Tarp::ComputeGridLocalPoints(const Mesh& mesh) const {
    const std::vector<Vec3>& corners = mesh.Data().points;
    const Bounds box = Bounds::Around(corners);
    std::vector<Vec3> grid;
    for (int row = 0; row < std::max(gridRows, 1) && !corners.empty(); row++)
        for (int column = 0; column < gridCols; column++) {
            const Vec2 at{Lerp(box.Min().x, box.Max().x, ShareOf(column, gridCols)),
                          Lerp(box.Min().z, box.Max().z, ShareOf(row, gridRows))};
            const Vec3 nearest = std::ranges::min(corners, {}, [&](Vec3 p) { return Distance(Vec2{p.x, p.z}, at); });
            grid.push_back({at.x, nearest.y, at.y});
        }
    return grid;
}

void Tarp::MakeBones(std::span<const Vec3> grid) {
    const Transform& place = GetTransform();
    boneRoot_ = &SceneObject::Create("TarpBones", place.Parent()).GetTransform();
    boneRoot_->SetLocalPose(place.LocalPosition(), place.LocalRotation());
    boneRoot_->SetLocalScale(place.LocalScale());
    std::vector<Vec3> inWorld;
    for (int i = 0; i < int(grid.size()); i++) {
        Transform& bone = SceneObject::Create("TarpP" + std::to_string(i), boneRoot_.Get()).GetTransform();
        bone.SetLocalPosition(grid[std::size_t(i)]);
        const float along = ShareOf(i / gridCols, gridRows), across = ShareOf(i % gridCols, gridCols);
        const float sag = 2 * std::min({along, 1 - along, across, 1 - across}) * restSink;
        bones_.push_back({&bone, grid[std::size_t(i)] - Vec3::Up() * sag, {}});
        inWorld.push_back(bone.Position());
    }
    cloth_.Build(inWorld, gridCols, useBendConstraints);
}

void Tarp::MakeSkin(std::span<const Vec3> grid) {
    const Mesh& flat = *Get<MeshFilter>()->SharedMesh();
    MeshData skin = flat.Data();
    for (const Vec3 corner : skin.points) skin.weights.push_back(ComputeBoneWeight(corner, grid, bonesPerVertex));
    std::vector<Ref<Transform>> bones;
    for (const Bone& bone : bones_) {
        bones.push_back(bone.transform);
        skin.bindPoses.push_back(bone.transform->WorldToLocal() * GetTransform().LocalToWorld());
    }
    smr_ = &GetObject().Add<SkinnedMeshRenderer>();
    smr_->SetSharedMesh(&Mesh::Create(flat.Name() + "_Cloth", std::move(skin)));
    smr_->SetBones(std::move(bones));
    smr_->SetRootBone(boneRoot_.Get());
    smr_->SetEnabled(true);
    if (auto* rigid = Get<MeshRenderer>()) {
        const List<Material*> materials = rigid->SharedMaterials();
        smr_->SetSharedMaterials({materials.data(), materials.size()});
        smr_->SetOverrides(rigid->Overrides());
        Destroy(rigid);
    }
    Destroy(Get<MeshFilter>());
}

// ---- What holds it

void Tarp::TryBindAnchors() {
    nextBinding_ = Time::Now() + 0.5;  // each try searches all of the body for each point
    std::vector<std::size_t> overHoles;
    for (std::size_t i = 0; i < bones_.size(); i++) {
        const Vec3 point = boneRoot_->PointToWorld(bones_[i].restLocal);
        std::optional<DamageController::Anchored> found;
        if (attachTarget) {
            const auto squared = attachTarget->TryNearestVertexDistanceSqr(point);
            if (squared && *squared > maxAnchorDistance * maxAnchorDistance) {
                if (attachTarget->IsOverDestroyedRegion(point, maxAnchorDistance)) overHoles.push_back(i);
                continue;
            }
            if (squared)
                found = {attachTarget.Get(),
                         attachTarget->RegisterAnchor(point, anchorVertexSamples, anchorReleaseDistance)};
        } else {
            found = damageController_->TryRegisterAnchor(point, anchorVertexSamples, anchorReleaseDistance);
        }
        if (!found) return ReleaseAllAnchors();
        const auto pose = found->target->TryGetAnchor(found->anchor);
        anchors_.push_back({found->target, found->anchor, i, boneRoot_->PointToLocal(pose ? pose->worldPosition : point)});
    }
    anchorsBound_ = true;
    for (std::size_t i : overHoles) cloth_.points[i].pinned = false;
    ReleaseUnsupportedSpans();
    if (anchors_.empty() && !overHoles.empty()) ForceDrop();
}

void Tarp::SampleAnchors() {
    bool anyLetGo = false;
    for (AnchorPin& pin : anchors_) {
        const auto pose = pin.Holds() ? pin.target->TryGetAnchor(pin.handle) : std::nullopt;
        if (!pose) continue;
        Bone& bone = bones_[pin.pointIndex];
        pin.released = pose->released || Length(pose->localDrift) >= anchorReleaseDistance;
        bone.dentDrift =
            pin.released ? Vec3() : (boneRoot_->PointToLocal(pose->worldPosition) - pin.anchorRestLocal) * dentFollow;
        if (!pin.released) continue;
        anyLetGo = true;
        for (std::size_t i = 0; i < bones_.size(); i++)
            if (Distance(bones_[i].restLocal, bone.restLocal) <= unpinRadius) cloth_.points[i].pinned = false;
    }
    if (anyLetGo) ReleaseUnsupportedSpans();
    // An anchor whose point a neighbour has pulled loose holds nothing either.
    const auto carries = [&](const AnchorPin& pin) { return pin.Holds() && cloth_.points[pin.pointIndex].pinned; };
    if (!anchors_.empty() && std::ranges::none_of(anchors_, carries)) ForceDrop();
}

// In a row with anchors, a point without an anchor stays up only between two anchors that hold.
void Tarp::ReleaseUnsupportedSpans() {
    const auto columns = std::size_t(gridCols);
    for (std::size_t i = 0; i < bones_.size(); i++) {
        bool inRow = false, own = false, before = false, after = false;
        for (const AnchorPin& pin : anchors_) {
            if (pin.pointIndex / columns != i / columns) continue;
            inRow = true;
            own |= pin.pointIndex == i;
            (pin.pointIndex < i ? before : after) |= pin.Holds();
        }
        if (inRow && !own && !(before && after)) cloth_.points[i].pinned = false;
    }
}

void Tarp::ReleaseAllAnchors() {
    for (const AnchorPin& pin : std::exchange(anchors_, {}))
        if (pin.target) pin.target->ReleaseAnchor(pin.handle);
    anchorsBound_ = false;
}

void Tarp::ForceDrop() {
    if (!smr_ || std::exchange(fallen_, true)) return;
    onDropped.Raise();
    ReleaseAllAnchors();
    for (TarpCloth::Point& point : cloth_.points) point.pinned = false;
    if (const Body* truck = Get<Body>(Where::Above); truck && truck->Kinematic()) return smr_->SetEnabled(false);

    // Surfaces below the tarp's object on which it slides stay on the truck.
    for (const Ref<Collider>& surface : fallSurfaces)
        if (surface && GetTransform().Parent() && &surface->GetObject() != &GetObject())
            surface->GetTransform().SetParent(GetTransform().Parent(), Keep::World);
    boneRoot_->SetParent(&GetTransform(), Keep::World);
    GetTransform().SetParent(nullptr, Keep::World);
    auto* const owner = truckRoot_ ? truckRoot_->Get<TruckRoot>(Where::Below) : nullptr;
    if (owner && !std::ranges::count(owner->ownedObjects, Ref(&GetObject()))) owner->ownedObjects.push_back(&GetObject());
}

void Tarp::OnTruckRepaired() {
    const bool whole = std::ranges::all_of(cloth_.points, &TarpCloth::Point::pinned);
    if (whole && anchorsBound_ && std::ranges::all_of(anchors_, &AnchorPin::Holds)) return;
    for (const Home& home : homes_) {
        if (!fallen_ || !home.transform || !home.parent) continue;
        home.transform->SetParent(home.parent.Get(), Keep::Local);
        home.transform->SetLocalPose(home.position, home.rotation);
        home.transform->SetLocalScale(home.scale);
    }
    for (TarpCloth::Point& point : cloth_.points) point.pinned = true;
    for (Bone& bone : bones_) bone.dentDrift = {};
    ReleaseAllAnchors();
    nextBinding_ = 0;
    fallen_ = false;
    smr_->SetEnabled(true);
    PoseRestingBones();
}

// ---- Moving

void Tarp::PoseRestingBones() {
    resting_ = true;
    for (const Bone& bone : bones_)
        if (const Vec3 place = bone.restLocal + bone.dentDrift; Distance(bone.transform->LocalPosition(), place) > 1e-4f)
            bone.transform->SetLocalPosition(place);
}

void Tarp::Simulate() {
    constexpr float kJump = 5;  // metres in a frame: the truck was put elsewhere, and the cloth goes along
    bool wakes = std::exchange(resting_, false);
    for (std::size_t i = 0; i < bones_.size(); i++)
        wakes |= Distance(bones_[i].transform->Position(), cloth_.points[i].pos) > kJump;
    for (std::size_t i = 0; i < bones_.size(); i++) {
        TarpCloth::Point& point = cloth_.points[i];
        if (wakes) point = {bones_[i].transform->Position(), bones_[i].transform->Position(), point.pinned};
        if (point.pinned) point.pos = boneRoot_->PointToWorld(bones_[i].restLocal + bones_[i].dentDrift);
    }
    const bool slack = std::ranges::none_of(cloth_.points, &TarpCloth::Point::pinned);
    cloth_.SimulateVerlet({.seconds = std::min(Time::Delta(), 1 / 30.f),
                           .gravity = gravity,
                           .damping = slack ? dropSlackDamping : damping,
                           .sleep = slack ? 0 : sleepThreshold,
                           .iterations = constraintIterations});
    cloth_.ResolveContacts({.surfaces = fallSurfaces,
                            .truck = truckRoot_.Get(),
                            .groundMask = groundMask,
                            .groundSkin = groundSkin,
                            .slip = surfaceSlip,
                            .sweepStep = sweepStep,
                            .probes = groundProbesPerFrame,
                            .sweepSteps = maxSweepSteps});
    for (std::size_t i = 0; i < bones_.size(); i++) bones_[i].transform->SetPosition(cloth_.points[i].pos);
}

void Tarp::Describe(Type<Tarp>& t) {
    t.Name("Tarp").Base<Behaviour>();
    t.Method("ForceDrop", &Tarp::ForceDrop);
    t.Field("gridCols", &Tarp::gridCols);
    t.Field("gridRows", &Tarp::gridRows);
    t.Field("bonesPerVertex", &Tarp::bonesPerVertex);
    t.Field("restSink", &Tarp::restSink);
    t.Field("constraintIterations", &Tarp::constraintIterations);
    t.Field("useBendConstraints", &Tarp::useBendConstraints);
    t.Field("gravity", &Tarp::gravity);
    t.Field("damping", &Tarp::damping);
    t.Field("dropSlackDamping", &Tarp::dropSlackDamping);
    t.Field("sleepThreshold", &Tarp::sleepThreshold);
    t.Field("m_attachTarget", &Tarp::attachTarget);
    t.Field("anchorVertexSamples", &Tarp::anchorVertexSamples);
    t.Field("anchorReleaseDistance", &Tarp::anchorReleaseDistance);
    t.Field("maxAnchorDistance", &Tarp::maxAnchorDistance);
    t.Field("unpinRadius", &Tarp::unpinRadius);
    t.Field("dentFollow", &Tarp::dentFollow);
    t.Field("m_fallSurfaces", &Tarp::fallSurfaces);
    t.Field("m_groundMask", &Tarp::groundMask);
    t.Field("m_groundSkin", &Tarp::groundSkin);
    t.Field("m_surfaceSlip", &Tarp::surfaceSlip);
    t.Field("m_sweepStep", &Tarp::sweepStep);
    t.Field("m_groundProbesPerFrame", &Tarp::groundProbesPerFrame);
    t.Field("m_maxSweepSteps", &Tarp::maxSweepSteps);
}

}  // namespace game
