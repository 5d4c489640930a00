#include "game/driving/parts/truck_parts.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/particles.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/parts/materials.h"

using namespace engine;

namespace game {

// ---- The ghost

static Material* SeeThrough(const Material* solid) {
    static const Property alpha{"_GhostAlpha"}, source{"_SrcBlend"}, behind{"_DstBlend"}, depth{"_ZWrite"};
    if (!solid || !solid->Has(alpha)) return nullptr;
    Material& ghost = solid->Copy();
    ghost.SetQueue(3000);
    ghost.SetTag("RenderType", "Transparent");
    ghost.Set(source, 5.f);   // blend factor: the source's opacity
    ghost.Set(behind, 10.f);  // blend factor: 1 - the source's opacity
    ghost.Set(depth, 0.f);
    ghost.Set(alpha, TruckChassis::GhostAlpha);
    return &ghost;
}

TruckChassis::Ghost* TruckChassis::GhostOf(Renderer& renderer) {
    const auto known = std::ranges::find_if(ghosts_, [&](const Ghost& ghost) { return ghost.renderer == &renderer; });
    if (known != ghosts_.end()) return &*known;

    Ghost ghost{&renderer, WornBy(renderer), WornBy(renderer)};
    const size_t before = ghostMaterials_.size();
    for (Ref<Material>& material : ghost.fade)
        if (Material* copy = SeeThrough(material.Get())) ghostMaterials_.push_back(material = copy);
    return ghostMaterials_.size() > before ? &ghosts_.emplace_back(std::move(ghost)) : nullptr;
}

void TruckChassis::ChangeToTransparent(std::span<const Ref<Renderer>> renderers) {
    for (const Ref<Renderer>& renderer : renderers) {
        Ghost* const ghost = renderer ? GhostOf(*renderer) : nullptr;
        if (ghost && !std::exchange(ghost->applied, true)) Wear(*renderer, ghost->fade);
    }
}

void TruckChassis::ChangeToOpaque() {
    for (Ghost& ghost : ghosts_)
        if (std::exchange(ghost.applied, false) && ghost.renderer) Wear(*ghost.renderer, ghost.original);
}

void TruckChassis::OnDestroy() {
    for (const Ref<Material>& material : ghostMaterials_) Destroy(material.Get());
}

void TruckChassis::Describe(Type<TruckChassis>& t) {
    t.Name("TruckChassis").Base<Behaviour>();
    t.Field("graphics", &TruckChassis::graphics);
    t.Field("upgrades", &TruckChassis::upgrades);
    t.Field("chassisMaterialChanges", &TruckChassis::chassisMaterialChanges);
    t.Method("ChangeToTransparent", [](TruckChassis& chassis) { chassis.ChangeToTransparent(); });
    t.Method("ChangeToOpaque", &TruckChassis::ChangeToOpaque);
}

// ---- Axles

static constexpr float kGrindDrag = 0.25f, kDragRecovery = 5;  // kDragRecovery: a second

void TruckAxle::OnAwake() {
    rb = Get<Body>();
    layer_ = Layers::Index("Wheel");
}

void TruckAxle::OnCollisionStay(const Collision& contact) {
    const SceneObject& other = contact.OtherObject();
    if (rb && other.Layer() == layer_ && &other.GetTransform().Root() != &GetTransform().Root()) rb->SetDrag(kGrindDrag);
}

void TruckAxle::OnUpdate() {
    if (rb && rb->Drag() != 0) rb->SetDrag(MoveTowards(rb->Drag(), 0, kDragRecovery * Time::Delta()));
}

void TruckAxle::Describe(Type<TruckAxle>& t) {
    t.Name("TruckAxle").Base<Behaviour>();
    t.Field("centerOfMass", &TruckAxle::centerOfMass);
    t.Field("suspensionPivotLeft", &TruckAxle::suspensionPivotLeft);
    t.Field("suspensionPivotRight", &TruckAxle::suspensionPivotRight);
}

void TruckFront::Describe(Type<TruckFront>& t) {
    t.Name("TruckFront").Base<TruckAxle>();
    t.Field("hasRigidbody", &TruckFront::hasRigidbody);
}

void TruckBack::Describe(Type<TruckBack>& t) {
    t.Name("TruckBack").Base<TruckAxle>();
    t.Field("leftParticle", &TruckBack::leftParticle);
    t.Field("rightParticle", &TruckBack::rightParticle);
    t.Field("leftCollider", &TruckBack::leftCollider);
}

void Slow::OnCollisionEnter(const Collision& contact) {
    static const uint32_t slowing = Layers::Mask({"Wall", "Debris", "DestructableIgnoreAxle", "LevelBounds"});
    if (!(slowing >> contact.other.GetObject().Layer() & 1)) return;
    for (Body* body : {front.Get(), back.Get()})
        if (body) body->SetVelocity(body->Velocity() * 0.7f);
}

void Slow::Describe(Type<Slow>& t) {
    t.Name("Slow").Base<Behaviour>();
    t.Field("front", &Slow::front);
    t.Field("back", &Slow::back);
}

}  // namespace game
