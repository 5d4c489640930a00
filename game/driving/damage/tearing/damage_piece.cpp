#include "game/driving/damage/tearing/damage_piece.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/material.h"
#include "engine/render/skinned.h"
#include "engine/render/texture.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/dented_mesh.h"
#include "game/driving/damage/scrapes/scraped_paint.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/wreckage.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

constexpr float BreakLaunchMin = 2.5f, BreakLaunchMax = 6.5f, kMostCarried = 22;  // m/s
constexpr float BreakSpin = 14;                                                   // rad/s

const Property kMask{"_ScrapeMaskRT"};

void SoftenPieceContacts(ContactPair& pair) {
    if (!DamagePiece::softPieceContacts) return;
    if (!pair.first.collider.Get<DamagePiece>() && !pair.second.collider.Get<DamagePiece>()) return;
    for (ContactPair::Point& point : pair.points) {
        const auto velocity = [&](const ContactPair::Side& side) {
            return side.velocity + Cross(side.spin, point.point - side.position);
        };
        const float speed = std::abs(Dot(point.normal, velocity(pair.first) - velocity(pair.second)));
        if (speed > DamagePiece::softContactRestSpeed && speed < DamagePiece::softContactDeformSpeed)
            point.maxImpulse = DamagePiece::softContactMaxImpulse;
    }
}

void MakeSoftPiece(Body& piece, Collider& collider, const Body* truck) {
    if (truck) {
        piece.SetVelocity(truck->VelocityAt(piece.WorldCentreOfMass()));
        piece.SetSpin(truck->Spin());
    }
    collider.SetModifiable(true);
    static bool hooked = false;
    if (!std::exchange(hooked, true)) Physics::ModifyContacts.Add(&SoftenPieceContacts).Forget();
}

}  // namespace

DamagePiece& DamagePiece::Create(const char* name, MeshData shape, DentedMesh& from, const ScrapedPaint& paint) {
    SceneObject& object = SceneObject::Create(name);
    object.MoveTo(from.owner.GetObject().InScene());
    object.SetLayer(engine::Layers::Index("Piece"));
    const Transform& place = from.Place();
    object.GetTransform().SetPose(place.Position(), place.Rotation());
    object.GetTransform().SetLocalScale(place.WorldScale());
    from.pieces.push_back(&object);

    auto& piece = object.Add<DamagePiece>();
    piece.mesh = &Mesh::Create((place.Parent() ? place.Parent()->Name() : "Unknown") + "_DamagePiece", std::move(shape));
    piece.truck = from.body;
    if (paint.Mask()) piece.scrapeMask = &paint.Mask()->PieceMask();
    if (const auto* own = from.settings.meshFilter->Get<MeshRenderer>())
        for (Material* material : own->SharedMaterials()) piece.materials.push_back(material);
    return piece;
}

void DamagePiece::Dress(Renderer& renderer) const {
    for (std::size_t slot = 0; slot < materials.size(); slot++) renderer.SetSharedMaterial(materials[slot].Get(), int(slot));
    if (!scrapeMask) return;
    Values own;
    own.Set(kMask, scrapeMask.Get());
    renderer.SetOverrides(own);
}

void DamagePiece::ShowRigid() {
    if (auto* skinned = Get<SkinnedMeshRenderer>()) {
        Mesh& posed = Mesh::Create(mesh->Name());
        skinned->Bake(posed);
        posed.RecalculateBox();
        Destroy(skinned);
        Destroy(std::exchange(mesh, &posed).Get());
    }
    GetObject().Add<MeshFilter>().SetSharedMesh(mesh.Get());
    Dress(GetObject().Add<MeshRenderer>());
}

SkinnedMeshRenderer& DamagePiece::ShowSkinned() {
    auto& renderer = GetObject().Add<SkinnedMeshRenderer>();
    renderer.SetSharedMesh(mesh.Get());
    Dress(renderer);
    return renderer;
}

void DamagePiece::LetGo(float mass, Vec3 thrown, Vec3 spin) {
    ShowRigid();
    GetTransform().SetParent(nullptr, Keep::World);
    auto& collider = GetObject().Add<MeshCollider>();  // not a box: bent metal would stand on its empty corners
    collider.SetConvex(true);
    collider.SetSharedMesh(mesh.Get());

    body = &GetObject().Add<Body>();
    body->SetMass(mass);
    body->SetInterpolated(true);
    body->SetContinuous(true);  // it is thin and fast, and would fall through the ground
    body->SetMaxPushOut(2);     // the piece appears where something has just hit, and would be thrown out of that
    body->SetSpinDrag(0.6f);
    body->SetVelocity(thrown + (truck ? truck->VelocityAt(GetTransform().PointToWorld(mesh->Data().box.centre)) : Vec3()));
    body->SetSpin(spin);
    if (truck) GetObject().Add<DetachedWheelSeparationGuard>().Init(truck->GetTransform());
    if (softPieceContacts) MakeSoftPiece(*body, collider, truck.Get());
    GetObject().Add<Wreckage>();
}

void DamagePiece::LaunchBreakaway(Vec3 impact) {
    Random& chance = Random::Shared();
    const Vec3 centre = GetTransform().PointToWorld(mesh->Data().box.centre);
    Vec3 out = Normalise(centre - (truck ? truck->WorldCentreOfMass() : GetTransform().Position()));
    if (out == Vec3()) out = Vec3::Up();
    const Vec3 away = Normalise(out + chance.InSphere() * 0.6f);
    Vec3 thrown = away * chance.Range(BreakLaunchMin, BreakLaunchMax);
    thrown += Normalise(impact) * (std::min(Length(impact), kMostCarried) * chance.Range(0.25f, 0.5f));
    thrown.y += chance.Range(0.5f, 2.5f);
    const auto turn = [&] { return chance.Range(-BreakSpin, BreakSpin); };
    const Vec3 spin{turn(), turn(), turn()};
    LetGo(chance.Range(1.f, 3.f), thrown, spin);
    SoundManager::PlayRandomMetalHitSmall(centre);
}

void DamagePiece::OnDestroy() { Destroy(mesh.Get()); }

void DamagePiece::Describe(Type<DamagePiece>& t) {
    t.Name("DamagePiece").Base<Behaviour>();
    t.Field("body", &DamagePiece::body);
}

// ---- While it hangs

void HangingPiece::OnAwake() {
    spawnedAt_ = Time::Now();
    RespawnTargets::Add(*this);
}

void HangingPiece::OnDestroy() { RespawnTargets::Remove(*this); }

Body* HangingPiece::AttachedBody() const { return detached_ ? nullptr : Piece().truck.Get(); }

void HangingPiece::Detach() {
    if (std::exchange(detached_, true)) return;
    if (onDetached) onDetached();
    ComeLoose();
    SetEnabled(false);
}

void HangingPiece::Describe(Type<HangingPiece>& t) { t.Name("HangingPiece").Base<Behaviour>(); }

}  // namespace game
