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
#include "game/driving/vehicle/car_controller.h"

using namespace engine;

namespace game {

static float ShareOf(int index, int count) { return count < 2 ? 0.5f : float(index) / float(count - 1); }

// The nearest points of the grid move a corner, the nearer the more.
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
    if (!_smr) return Build();
    if (!_damageController && _truckRoot) {
        _damageController = _truckRoot->Get<DamageController>(Where::Below);
        if (_damageController) _damageController->OnRepaired.Add(this, &Tarp::OnTruckRepaired);
    }
    if (!_fallen && !_anchorsBound && (_damageController || m_attachTarget) && Time::Reached(_nextBinding)) TryBindAnchors();
    if (!_fallen && _anchorsBound) SampleAnchors();
    if (std::ranges::all_of(_cloth.points, &TarpCloth::Point::pinned)) PoseRestingBones();
    else if (Time::Delta() > 0 && _smr->Enabled()) Simulate();
}

void Tarp::OnDestroy() {
    ReleaseAllAnchors();
    if (_smr) Destroy(_smr->SharedMesh());
    if (_boneRoot) Destroy(&_boneRoot->GetObject());
}

void Tarp::SetCustomizationVisible(bool visible) {
    _customizationVisible = visible;
    if (_smr && !_fallen) _smr->SetEnabled(visible);
}

// ---- Building

void Tarp::Build() {
    constexpr int kMostBones = 256;  // a mesh counts them in a byte
    const auto* filter = Get<MeshFilter>();
    if (!filter || !filter->SharedMesh() || gridCols <= 0 || gridCols * std::max(gridRows, 1) > kMostBones) return;
    const std::vector<Vec3> grid = ComputeGridLocalPoints(*filter->SharedMesh());
    if (grid.empty()) return;
    if (auto* cloth = Get<Cloth>()) cloth->SetEnabled(false);
    if (m_fallSurfaces.empty())
        for (Collider* collider : GetAll<Collider>(Where::Below, Inactive::Include)) m_fallSurfaces.push_back(collider);

    _truckRoot = &GetTransform().Root().GetObject();
    MakeBones(grid);
    MakeSkin(grid);
    RememberHome(GetTransform());
    RememberHome(*_boneRoot);
    for (const Ref<Collider>& surface : m_fallSurfaces)
        if (surface) RememberHome(surface->GetTransform());
}

void Tarp::RememberHome(Transform& place) {
    _homes.push_back({&place, place.Parent(), place.LocalPosition(), place.LocalScale(), place.LocalRotation()});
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
    _boneRoot = &SceneObject::Create("TarpBones", place.Parent()).GetTransform();
    _boneRoot->SetLocalPose(place.LocalPosition(), place.LocalRotation());
    _boneRoot->SetLocalScale(place.LocalScale());
    std::vector<Vec3> inWorld;
    for (int i = 0; i < int(grid.size()); i++) {
        Transform& bone = SceneObject::Create("TarpP" + std::to_string(i), _boneRoot.Get()).GetTransform();
        bone.SetLocalPosition(grid[std::size_t(i)]);
        const float along = ShareOf(i / gridCols, gridRows), across = ShareOf(i % gridCols, gridCols);
        const float sag = 2 * std::min({along, 1 - along, across, 1 - across}) * restSink;
        _bones.push_back({&bone, grid[std::size_t(i)] - Vec3::Up() * sag, {}});
        inWorld.push_back(bone.Position());
    }
    _cloth.Build(inWorld, gridCols, useBendConstraints);
}

void Tarp::MakeSkin(std::span<const Vec3> grid) {
    const Mesh& flat = *Get<MeshFilter>()->SharedMesh();
    MeshData skin = flat.Data();
    for (const Vec3 corner : skin.points) skin.weights.push_back(ComputeBoneWeight(corner, grid, bonesPerVertex));
    std::vector<Ref<Transform>> bones;
    for (const Bone& bone : _bones) {
        bones.push_back(bone.transform);
        skin.bindPoses.push_back(bone.transform->WorldToLocal() * GetTransform().LocalToWorld());
    }
    _smr = &GetObject().Add<SkinnedMeshRenderer>();
    _smr->SetSharedMesh(&Mesh::Create(flat.Name() + "_Cloth", std::move(skin)));
    _smr->SetBones(std::move(bones));
    _smr->SetRootBone(_boneRoot.Get());
    _smr->SetEnabled(_customizationVisible);
    if (auto* rigid = Get<MeshRenderer>()) {
        const List<Material*> materials = rigid->SharedMaterials();
        _smr->SetSharedMaterials({materials.data(), materials.size()});
        _smr->SetOverrides(rigid->Overrides());
        Destroy(rigid);
    }
    Destroy(Get<MeshFilter>());
}

// ---- What holds it

void Tarp::TryBindAnchors() {
    _nextBinding = Time::Now() + 0.5;  // each try searches all of the body for each point
    std::vector<std::size_t> overHoles;
    for (std::size_t i = 0; i < _bones.size(); i++) {
        const Vec3 point = _boneRoot->PointToWorld(_bones[i].restLocal);
        std::optional<DamageController::Anchored> found;
        if (m_attachTarget) {
            const auto squared = m_attachTarget->TryNearestVertexDistanceSqr(point);
            if (squared && *squared > maxAnchorDistance * maxAnchorDistance) {
                if (m_attachTarget->IsOverDestroyedRegion(point, maxAnchorDistance)) overHoles.push_back(i);
                continue;
            }
            if (squared)
                found = {m_attachTarget.Get(),
                         m_attachTarget->RegisterAnchor(point, anchorVertexSamples, anchorReleaseDistance)};
        } else {
            found = _damageController->TryRegisterAnchor(point, anchorVertexSamples, anchorReleaseDistance);
        }
        if (!found) return ReleaseAllAnchors();
        const auto pose = found->target->TryGetAnchor(found->anchor);
        _anchors.push_back({found->target, found->anchor, i, _boneRoot->PointToLocal(pose ? pose->worldPosition : point)});
    }
    _anchorsBound = true;
    for (std::size_t i : overHoles) _cloth.points[i].pinned = false;
    ReleaseUnsupportedSpans();
    if (_anchors.empty() && !overHoles.empty()) ForceDrop();
}

void Tarp::SampleAnchors() {
    bool anyLetGo = false;
    for (AnchorPin& pin : _anchors) {
        const auto pose = pin.Holds() ? pin.target->TryGetAnchor(pin.handle) : std::nullopt;
        if (!pose) continue;
        Bone& bone = _bones[pin.pointIndex];
        pin.released = pose->released || Length(pose->localDrift) >= anchorReleaseDistance;
        bone.dentDrift =
            pin.released ? Vec3() : (_boneRoot->PointToLocal(pose->worldPosition) - pin.anchorRestLocal) * dentFollow;
        if (!pin.released) continue;
        anyLetGo = true;
        for (std::size_t i = 0; i < _bones.size(); i++)
            if (Distance(_bones[i].restLocal, bone.restLocal) <= unpinRadius) _cloth.points[i].pinned = false;
    }
    if (anyLetGo) ReleaseUnsupportedSpans();
    // An anchor whose point a neighbour has pulled loose holds nothing either.
    const auto carries = [&](const AnchorPin& pin) { return pin.Holds() && _cloth.points[pin.pointIndex].pinned; };
    if (!_anchors.empty() && std::ranges::none_of(_anchors, carries)) ForceDrop();
}

// In a row with anchors, a point without its own stays only between two that hold.
void Tarp::ReleaseUnsupportedSpans() {
    const auto columns = std::size_t(gridCols);
    for (std::size_t i = 0; i < _bones.size(); i++) {
        bool inRow = false, own = false, before = false, after = false;
        for (const AnchorPin& pin : _anchors) {
            if (pin.pointIndex / columns != i / columns) continue;
            inRow = true;
            own |= pin.pointIndex == i;
            (pin.pointIndex < i ? before : after) |= pin.Holds();
        }
        if (inRow && !own && !(before && after)) _cloth.points[i].pinned = false;
    }
}

void Tarp::ReleaseAllAnchors() {
    for (const AnchorPin& pin : std::exchange(_anchors, {}))
        if (pin.target) pin.target->ReleaseAnchor(pin.handle);
    _anchorsBound = false;
}

void Tarp::ForceDrop() {
    if (!_smr || std::exchange(_fallen, true)) return;
    OnDropped.Raise();
    ReleaseAllAnchors();
    for (TarpCloth::Point& point : _cloth.points) point.pinned = false;
    if (const Body* truck = Get<Body>(Where::Above); truck && truck->Kinematic()) return _smr->SetEnabled(false);

    // What it slides over stays on the truck.
    for (const Ref<Collider>& surface : m_fallSurfaces)
        if (surface && GetTransform().Parent() && &surface->GetObject() != &GetObject())
            surface->GetTransform().SetParent(GetTransform().Parent(), Keep::World);
    _boneRoot->SetParent(&GetTransform(), Keep::World);
    GetTransform().SetParent(nullptr, Keep::World);
    auto* const owner = _truckRoot ? _truckRoot->Get<CarController>(Where::Below) : nullptr;
    if (owner && !std::ranges::count(owner->ownedObjects, Ref(&GetObject()))) owner->ownedObjects.push_back(&GetObject());
}

void Tarp::OnTruckRepaired() {
    const bool whole = std::ranges::all_of(_cloth.points, &TarpCloth::Point::pinned);
    if (whole && _anchorsBound && std::ranges::all_of(_anchors, &AnchorPin::Holds)) return;
    for (const Home& home : _homes) {
        if (!_fallen || !home.transform || !home.parent) continue;
        home.transform->SetParent(home.parent.Get(), Keep::Local);
        home.transform->SetLocalPose(home.position, home.rotation);
        home.transform->SetLocalScale(home.scale);
    }
    for (TarpCloth::Point& point : _cloth.points) point.pinned = true;
    for (Bone& bone : _bones) bone.dentDrift = {};
    ReleaseAllAnchors();
    _nextBinding = 0;
    _fallen = false;
    _smr->SetEnabled(_customizationVisible);
    PoseRestingBones();
}

// ---- Moving

void Tarp::PoseRestingBones() {
    _resting = true;
    for (const Bone& bone : _bones)
        if (const Vec3 place = bone.restLocal + bone.dentDrift; Distance(bone.transform->LocalPosition(), place) > 1e-4f)
            bone.transform->SetLocalPosition(place);
}

void Tarp::Simulate() {
    constexpr float kJump = 5;  // metres in a frame: the truck was put elsewhere, and the cloth goes along
    bool wakes = std::exchange(_resting, false);
    for (std::size_t i = 0; i < _bones.size(); i++)
        wakes |= Distance(_bones[i].transform->Position(), _cloth.points[i].pos) > kJump;
    for (std::size_t i = 0; i < _bones.size(); i++) {
        TarpCloth::Point& point = _cloth.points[i];
        if (wakes) point = {_bones[i].transform->Position(), _bones[i].transform->Position(), point.pinned};
        if (point.pinned) point.pos = _boneRoot->PointToWorld(_bones[i].restLocal + _bones[i].dentDrift);
    }
    const bool slack = std::ranges::none_of(_cloth.points, &TarpCloth::Point::pinned);
    _cloth.SimulateVerlet({.seconds = std::min(Time::Delta(), 1 / 30.f),
                           .gravity = gravity,
                           .damping = slack ? dropSlackDamping : damping,
                           .sleep = slack ? 0 : sleepThreshold,
                           .iterations = constraintIterations});
    _cloth.ResolveContacts({.surfaces = m_fallSurfaces,
                            .truck = _truckRoot.Get(),
                            .groundMask = m_groundMask,
                            .groundSkin = m_groundSkin,
                            .slip = m_surfaceSlip,
                            .sweepStep = m_sweepStep,
                            .probes = m_groundProbesPerFrame,
                            .sweepSteps = m_maxSweepSteps});
    for (std::size_t i = 0; i < _bones.size(); i++) _bones[i].transform->SetPosition(_cloth.points[i].pos);
}

void Tarp::Describe(Type<Tarp>& t) {
    t.Name("Tarp").Base<Behaviour>();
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
    t.Field("m_attachTarget", &Tarp::m_attachTarget);
    t.Field("anchorVertexSamples", &Tarp::anchorVertexSamples);
    t.Field("anchorReleaseDistance", &Tarp::anchorReleaseDistance);
    t.Field("maxAnchorDistance", &Tarp::maxAnchorDistance);
    t.Field("unpinRadius", &Tarp::unpinRadius);
    t.Field("dentFollow", &Tarp::dentFollow);
    t.Field("m_fallSurfaces", &Tarp::m_fallSurfaces);
    t.Field("m_groundMask", &Tarp::m_groundMask);
    t.Field("m_groundSkin", &Tarp::m_groundSkin);
    t.Field("m_surfaceSlip", &Tarp::m_surfaceSlip);
    t.Field("m_sweepStep", &Tarp::m_sweepStep);
    t.Field("m_groundProbesPerFrame", &Tarp::m_groundProbesPerFrame);
    t.Field("m_maxSweepSteps", &Tarp::m_maxSweepSteps);
}

}  // namespace game
