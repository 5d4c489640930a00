#include "game/driving/failures/chassis/damaged_rod.h"

#include "engine/core/random.h"
#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/chassis/rod_mesh.h"
#include "game/driving/failures/long_ago.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr Vec3 kDown{0, -1, 0};
static constexpr float kDespawn = 12;  // seconds after a piece fell

static bool Heads() { return Random::Shared().Share() < 0.5; }

DamagedRod::DamagedRod(Transform& part) : rod_(&part) {
    if (auto* filter = part.Get<MeshFilter>(); filter && filter->SharedMesh()) {
        MeshData mesh = RodMesh::SubdivideAlongAxis(filter->SharedMesh()->Data(), 5);
        if (RodMesh::Bend(mesh, Heads() ? -1.f : 1.f)) bentMesh_ = SwapMesh(*filter, "_Detail", std::move(mesh));
    }
    if (!bentMesh_) bend_ = part.GetObject().Add<LinkRodBend>();
    if (!LongAgo::Is()) SoundManager::PlayRandomMetalHitSmall(part.Position());
}

void DamagedRod::SnapRod(const Transform& truck, Body* axle) {
    if (!rod_ || !pieces_.empty()) return;
    TruckFailureUtility::StraightenLinks(*rod_);
    ScrapeFX::Sparks(rod_->Position(), kDown, 2);
    bend_ = {};
    hingeAxis_ = rod_->DirectionToLocal(truck.Right());
    if (!bentMesh_ || !(Heads() ? BreakRodAtEnd(axle) : SplitRodInHalf(axle)))
        NewStub("_Snapped", {}, {nullptr, {}, 0.3f, 8});
    if (auto* renderer = rod_->Get<Renderer>()) hidden_ = Hide(*renderer);
}

bool DamagedRod::SplitRodInHalf(Body* axle) {
    const MeshData& whole = rod_->Get<MeshFilter>()->SharedMesh()->Data();
    auto halves = RodMesh::Split(whole);
    if (!halves) return false;
    const RodMesh::Ends ends = RodMesh::EndsOf(whole);
    NewStub("_StubNear", std::move(halves->near), {nullptr, ends.near, 0.45f, 3});
    NewStub("_StubFar", std::move(halves->far), {axle, ends.far, 0.5f, 5});
    return true;
}

bool DamagedRod::BreakRodAtEnd(Body* axle) {
    const MeshData& whole = rod_->Get<MeshFilter>()->SharedMesh()->Data();
    const RodMesh::Ends ends = RodMesh::EndsOf(whole);
    const bool onAxle = Heads();
    NewStub("_Broken", whole, {onAxle ? axle : nullptr, onAxle ? ends.far : ends.near, 0.45f, 5});
    return true;
}

void DamagedRod::NewStub(std::string_view suffix, std::optional<MeshData> shape, const Hold& hold) {
    Piece& piece = pieces_.emplace_back();
    piece.object = TruckFailureUtility::CopyInPlace(*rod_, suffix);
    if (shape) {
        piece.mesh = Mesh::Create(std::string(piece.object->Name()), std::move(*shape));
        piece.object->Get<MeshFilter>()->SetSharedMesh(piece.mesh.Get());
    }
    const BreakawayPart::Hang hang{.hingeAxis = hingeAxis_,
                                   .mass = shape ? 2.f : 3.f,
                                   .stiffness = hold.stiffness,
                                   .breakLoad = 999,
                                   .despawnAfter = 0,
                                   .breakForce = 9000,
                                   .breakTorque = 4000,
                                   .initialWhip = hold.whip,
                                   .anchor = hold.anchor};
    if (hold.from) BreakawayPart::Dangle(piece.object->GetTransform(), *hold.from, hang);
    else BreakawayPart::Dangle(piece.object->GetTransform(), hang);
}

void DamagedRod::ShedRod(const Transform& truck) {
    if (!rod_ || std::exchange(shed_, true)) return;
    const Vec3 away = (rod_->Position() - truck.Position()) * Vec3{1, 0, 1};
    const Vec3 outward = Length(away) > 0.1f ? Normalise(away) : truck.Right();
    for (const Piece& piece : pieces_) {
        if (!piece.object) continue;
        if (auto* hanging = piece.object->Get<BreakawayPartBody>()) {
            hanging->despawnAfter = kDespawn;
            hanging->FallOff();
        } else {
            BreakawayPart::FallOff(piece.object->GetTransform(), 2 * outward + kDown, 2, kDespawn);
        }
    }
}

}  // namespace game
