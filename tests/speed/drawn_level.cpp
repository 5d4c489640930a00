#include "tests/speed/drawn_level.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/low_edge.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game::speed {
namespace {

constexpr int kLayer = 2;           // a layer that rays only hit if they ask for it
constexpr int kTransparent = 2500;  // materials from this place in the drawing order on are transparent

uint32_t TruckLayers() {
    return Layers::Mask({"Truck", "TruckAction", "Wheel", "Axle", "TyreOff", "BareRim", "Debris", "EventParticipant"});
}

std::string_view ShaderOf(const Renderer& renderer) {
    const Material* const material = renderer.SharedMaterial();
    return material && material->GetShader() ? std::string_view(material->GetShader()->Name()) : "";
}

}  // namespace

DrawnLevel::DrawnLevel() {
    std::set<const Renderer*> coarse;  // simplified meshes that are only seen from afar
    for (const LodGroup* group : Find::All<LodGroup>())
        for (std::size_t level = 1; level < group->Levels().size(); level++)
            for (const Ref<Renderer>& renderer : group->Levels()[level].renderers) coarse.insert(renderer.Get());
    for (MeshRenderer* renderer : Find::All<MeshRenderer>())
        if (!coarse.contains(renderer)) Add(*renderer);
}

DrawnLevel::~DrawnLevel() {
    for (const Ref<Object>& object : objects_) DestroyNow(object.Get());
}

void DrawnLevel::Add(Renderer& renderer) {
    static const LayerSet kSoft{"Crushable"};  // gets dents when trucks drive over it
    const auto* const filter = renderer.Get<MeshFilter>();
    const Material* const material = renderer.SharedMaterial();
    if (!renderer.Enabled() || !filter || !filter->SharedMesh() || !material || material->Queue() > kTransparent) return;
    const std::string_view shader = ShaderOf(renderer);
    if (shader.ends_with("Leaves") || shader.ends_with("Cloth") || material->Keyword("_OPENS"))
        return;  // these open when a truck comes
    if (renderer.Get<Body>(Where::Above) || renderer.Get<TruckRoot>(Where::Above) || kSoft.Has(renderer.GetObject().Layer()))
        return;
    SceneObject& object = SceneObject::Create("Drawn", &renderer.GetTransform());
    object.GetTransform().SetLocalPose({}, {});
    object.SetLayer(kLayer);
    auto& copy = object.Add<MeshCollider>();
    copy.OverruleLayers(0, ~0u, 100);
    copy.SetSharedMesh(filter->SharedMesh());
    copies_[&copy] = {&renderer, shader.ends_with("Ground") || shader.ends_with("Field"),
                      material->Get<float>(Property("_Outside")) > 0.5f && shader.ends_with("Scenery")};
    objects_.push_back(&object);
}

DrawnLevel::Face DrawnLevel::Described(const Hit& hit, Vec3 way) const {
    const auto copy = copies_.find(hit.collider);
    Face face{hit.point, hit.normal, hit.distance, copy == copies_.end() ? nullptr : &copy->second, true};
    if (hit.triangle < 0 || !face.copy) return face;
    const MeshData& mesh = static_cast<const MeshCollider*>(hit.collider)->SharedMesh()->Data();
    const auto corner = [&](int i) {
        return hit.collider->GetTransform().PointToWorld(mesh.points[mesh.indices[std::size_t(hit.triangle * 3 + i)]]);
    };
    face.normal = Normalise(Cross(corner(1) - corner(0), corner(2) - corner(0)));
    face.towards = Dot(face.normal, way) < 0;
    return face;
}

template <class F> void DrawnLevel::Pass(Vec3 eye, Vec3 way, float length, F each) const {
    constexpr float kOn = 0.01f;  // metres; continues just behind the last hit
    constexpr int kMost = 24;
    way = Normalise(way);
    for (float gone = 0; int met : std::views::iota(0, kMost)) {
        const auto hit = Physics::Raycast({eye + way * gone, way}, length - gone, {.layers = 1u << kLayer});
        if (!hit) return;
        Face face = Described(*hit, way);
        face.distance += gone;
        if (each(face)) return;
        gone = face.distance + kOn;
        if (gone >= length) return;
        (void)met;
    }
}

const SceneObject* DrawnLevel::Hider(Vec3 eye, Vec3 point) const {
    constexpr float kClose = 0.35f, kOpen = 9;  // metres
    const Vec3 way = point - eye;
    const float length = Length(way) - kClose;
    if (length <= 0) return nullptr;
    const SceneObject* hider = nullptr;
    Pass(eye, way, length, [&](const Face& face) {
        if (face.towards && face.copy && face.copy->of && face.copy->of->Enabled() &&
            !(face.copy->opensNearby && face.distance < kOpen))
            hider = &face.copy->of->GetObject();
        return hider != nullptr;
    });
    if (hider || !looseHides) return hider;
    const auto loose = Physics::Raycast({eye, way}, length, {.layers = ~(TruckLayers() | 1u << kLayer)});
    const bool hides = loose && (loose->HitBody() || Layers::Name(loose->collider->GetObject().Layer()) == "Crushable");
    return hides ? &loose->collider->GetObject() : nullptr;
}

const SceneObject* DrawnLevel::Holder(Vec3 eye) const {
    constexpr float kNear = 0.05f;
    Collider* one[1];
    const uint32_t unseen = Layers::Mask({"LevelBounds", "NoClip"}) | 1u << kLayer;
    const LowEdge* const edge = Find::First<LowEdge>();  // only the barrier of the arena's edge is visible
    const Filter solid{.layers = ~unseen, .except = edge ? &edge->GetObject() : nullptr};
    if (!Physics::Overlap(Volume::Ball(eye, kNear), one, solid).empty()) return &one[0]->GetObject();
    const SceneObject* holder = nullptr;
    // A surface without a collider may contain the camera: then the camera sees the surface's back in every direction.
    for (const Vec3 way : {Vec3{1, 0.1f, 0}, {-1, 0.1f, 0}, {0, 0.1f, 1}, {0, 0.1f, -1}, {0, 1, 0.1f}, {0.1f, -1, 0}}) {
        const SceneObject* back = nullptr;
        Pass(eye, way, 12, [&](const Face& face) {
            if (!face.towards && face.copy && face.copy->of && !face.copy->isGround && !face.copy->opensNearby)
                back = &face.copy->of->GetObject();
            return true;
        });
        if (!back) return GroundAbove(eye);
        holder = back;
    }
    return holder;
}

const SceneObject* DrawnLevel::GroundAbove(Vec3 eye) const {
    const SceneObject* ground = nullptr;
    Pass(eye, Vec3::Up(), 150, [&](const Face& face) {
        if (face.copy && face.copy->of && face.copy->isGround && face.normal.y > 0 && face.distance > 0.02f)
            ground = &face.copy->of->GetObject();
        return ground != nullptr;
    });
    return ground;
}

}  // namespace game::speed
