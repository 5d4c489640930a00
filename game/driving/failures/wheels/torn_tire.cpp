#include "game/driving/failures/wheels/torn_tire.h"

#include <fmt/format.h>
#include <algorithm>
#include <numbers>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/joint.h"
#include "engine/render/skinned.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/failures/wreckage.h"
#include "game/driving/wheels/wheel.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game::TornTire {
namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr float kSeam = 1 / 45.f;  // share of a turn that is missing at each end of an arc
constexpr float kSegment = 0.3f;   // length of a bone in metres, about

// A tread, measured in the space of its mesh.
struct Ring {
    Vec3 axle, u, v;
    float axleOffset = 0, midRadius = 0, width = 0, inner = kInfinity, outer = 0;

    explicit Ring(const MeshData& tread) : axle(SmallestSpreadAxis(tread)) {
        u = Normalise(Cross(axle, axle == Vec3::Up() ? Vec3::Forward() : Vec3::Up()));
        v = Cross(axle, u);
        for (const Vec3 point : tread.points) {
            const float radius = Length(FromAxle(point, axle));
            inner = std::min(inner, radius), outer = std::max(outer, radius);
            midRadius += radius / float(tread.points.size());
            axleOffset += Dot(point, axle) / float(tread.points.size());
        }
        width = std::max(2 * Dot(Bounds::Around(tread.points).half, axle), 0.05f);
    }
    float Frac(Vec3 point) const { return std::atan2(Dot(point, v), Dot(point, u)) / kTurn + 0.5f; }
};

struct Arc {
    const Ring& ring;
    int index, count;

    float Along(Vec3 point) const { return ring.Frac(point) * float(count) - float(index); }  // 0 to 1 on this arc
    float Length() const { return ring.midRadius * kTurn / float(count); }
    int Bones() const { return std::clamp(RoundToInt(Length() / kSegment), 3, 16); }
};

MeshData Cut(const MeshData& tread, const Arc& arc) {
    std::vector<uint32_t> kept;
    for (std::size_t i = 0; i + 2 < tread.indices.size(); i += 3) {
        const uint32_t a = tread.indices[i], b = tread.indices[i + 1], c = tread.indices[i + 2];
        const auto [first, last] =
            std::minmax({arc.Along(tread.points[a]), arc.Along(tread.points[b]), arc.Along(tread.points[c])});
        const float middle = arc.Along(tread.points[a] + tread.points[b] + tread.points[c]), seam = kSeam * float(arc.count);
        const bool wrapsRound = last - first > 0.5f * float(arc.count);
        if (first >= 0 && last <= 1 && !wrapsRound && middle >= seam && middle <= 1 - seam)
            kept.insert(kept.end(), {a, b, c});
    }
    MeshData piece = TruckFailureUtility::Extract(tread, kept);
    for (const Vec3 point : piece.points) {
        const float at = std::clamp(arc.Along(point) * float(arc.Bones()) - 0.5f, 0.f, float(arc.Bones() - 1));
        const int bone = TruncateToInt(at);
        const float share = at - float(bone);
        piece.weights.push_back({{uint8_t(bone), uint8_t(std::min(bone + 1, arc.Bones() - 1))}, {1 - share, share}});
    }
    return piece;
}

// The bone's x runs across the tread, y outwards, z along the arc.
Transform& AddBone(Transform& root, const Arc& arc, int index) {
    const Ring& ring = arc.ring;
    const float angle = (((float(index) + 0.5f) / float(arc.Bones()) + float(arc.index)) / float(arc.count) - 0.5f) * kTurn;
    const Vec3 outwards = ring.u * std::cos(angle) + ring.v * std::sin(angle);
    SceneObject& bone = SceneObject::Create("bone" + std::to_string(index), &root);
    bone.SetLayer(root.GetObject().Layer());
    bone.GetTransform().SetLocalPose(ring.axle * ring.axleOffset + outwards * ring.midRadius,
                                     Quat::Look(Cross(ring.axle, outwards), outwards));
    auto& box = bone.Add<BoxCollider>();
    box.SetSize({ring.width, std::max(ring.outer - ring.inner + 0.02f, 0.05f), arc.Length() / float(arc.Bones())});
    box.SetCentre({0, (ring.outer + ring.inner) / 2 - ring.midRadius, 0});
    box.SetMaterial(&Generator::Trucks::TornRubber());
    auto& body = bone.Add<Body>();
    body.SetMass(0.45f);
    body.SetInterpolated(true);
    body.SetContinuous(true);
    return bone.GetTransform();
}

void Chain(Transform& bone, Transform& next, float segment) {
    auto& joint = bone.GetObject().Add<CharacterJoint>();
    joint.SetAutoAnchor(false);
    joint.SetAnchor({0, 0, segment / 2});
    joint.SetConnectedAnchor({0, 0, -segment / 2});
    joint.SetSecondAxis(Vec3::Forward());
    joint.SetAbout(Joint::X, {Motion::Limited, -32, 32});
    for (const Joint::Direction axis : {Joint::Y, Joint::Z}) joint.SetAbout(axis, {Motion::Limited, -10, 10});
    joint.SetConnected(next.Get<Body>());
}

Piece BuildBonedPiece(MeshData shape, const Arc& arc, const Transform& tyre, Material* rubber) {
    SceneObject& root = SceneObject::Create("TornTirePiece" + std::to_string(arc.index));
    // Not ground: a wheel would climb rubber that it carries along
    root.SetLayer(std::max(BreakawayPart::DebrisLayer(), 0));
    Transform& place = root.GetTransform();
    place.SetPose(tyre.Position(), tyre.Rotation());
    place.SetLocalScale(tyre.WorldScale());

    std::vector<Ref<Transform>> bones;
    for (int i = 0; i < arc.Bones(); i++) {
        bones.push_back(&AddBone(place, arc, i));
        shape.bindPoses.push_back(bones[i]->WorldToLocal() * place.LocalToWorld());
        if (i) Chain(*bones[i - 1], *bones[i], arc.Length() / float(arc.Bones()));
    }
    Mesh& mesh = Mesh::Create("TornTireMesh" + std::to_string(arc.index), std::move(shape));
    auto& skin = root.Add<SkinnedMeshRenderer>();
    skin.SetSharedMesh(&mesh);
    skin.SetRootBone(bones[bones.size() / 2].Get());
    skin.SetLocalBounds({{}, Vec3::One() * (arc.Length() / 2 + arc.ring.width)});  // large enough however the piece unrolls
    skin.SetBones(std::move(bones));
    skin.SetSharedMaterial(rubber);
    return {mesh, root};
}

void Launch(const SceneObject& piece, const Wheel& wheel) {
    const Vec3 carried = wheel.body ? wheel.body->Velocity() : Vec3();
    const Vec3 spin = wheel.GetTransform().Right() * wheel.angularVelocity;
    for (Body* bone : piece.GetAll<Body>(Where::Below)) {
        const Vec3 out = bone->GetTransform().Position() - piece.GetTransform().Position();
        bone->SetVelocity(carried + Cross(spin, out) + Random::Shared().InSphere() * 0.2f);
        bone->SetSpin(spin);
    }
}

}  // namespace

std::vector<Piece> Spawn(const Wheel& wheel, const TyreModel& model, Material* rubber) {
    const MeshData tread = model.Tread();
    std::vector<Piece> pieces;
    if (tread.indices.size() < 3) {
        Log::Warning(fmt::format("[TornTire] empty tread submesh (verts={}, tris={})", model.mesh.points.size(),
                                 tread.indices.size()));
        return pieces;
    }
    const Ring ring(tread);
    const int count = Random::Shared().Range(1, 4);
    for (int index = 0; index < count; index++) {
        const Arc arc{ring, index, count};
        MeshData shape = Cut(tread, arc);
        if (shape.indices.empty()) continue;
        pieces.push_back(BuildBonedPiece(std::move(shape), arc, model.renderer.GetTransform(), rubber));
        Launch(*pieces.back().root, wheel);
        // The piece begins inside the axle's colliders, and would be caught there.
        pieces.back().root->Add<DetachedWheelSeparationGuard>().Init(wheel.GetTransform().Root());
        pieces.back().root->Add<Wreckage>();
    }
    if (pieces.empty())
        Log::Warning(
            fmt::format("[TornTire] cut produced 0 pieces (verts={}, tris={}, axle=({}, {}, {})) — fell back to flap",
                        model.mesh.points.size(), tread.indices.size(), ring.axle.x, ring.axle.y, ring.axle.z));
    return pieces;
}

}  // namespace game::TornTire
