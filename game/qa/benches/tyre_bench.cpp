#include "game/qa/benches/tyre_bench.h"

#include "engine/assets/assets.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void TyreBench::Mount(TyreLattice& tyre, const TyreLattice::HubState& hub) const {
    tyre.Build({segments, radius, rimRadius, treadWidth, rimWidth, tyreMass, carcassStiffness, carcassDamping, hoopStiffness,
                hoopDamping, shearStiffness, shearDamping, 0, 0, inflationPressure, contactStiffness, contactDamping, 1.1f,
                0.6f});
    tyre.Seed(hub);
    for (int node = 0; node < tyre.NodeCount(); node++) tyre.SetContact(node, {{}, Vec3::Up(), 1});
}

std::vector<Vec3> TyreBench::Nodes(const TyreLattice& tyre) {
    std::vector<Vec3> nodes;
    for (int node = 0; node < tyre.NodeCount(); node++) nodes.push_back(tyre.NodePosition(node));
    return nodes;
}

void TyreBench::AddWire(const std::string& name, Colour colour) {
    const Wire& wire = wires_.emplace_back(&Mesh::Create(name), &Material::Create(*Assets::Load<Shader>("Unlit/Texture")));
    wire.material->Set(Property("_Color"), colour);
    SceneObject& object = SceneObject::Create(name, &GetTransform());
    object.Add<MeshFilter>().SetSharedMesh(wire.mesh.Get());
    object.Add<MeshRenderer>().SetSharedMaterial(wire.material.Get());
}

// The rim's two circles are drawn like the other rings, one before the first and one behind the last.
void TyreBench::DrawWire(std::size_t wire, std::span<const Vec3> nodes, const TyreLattice::HubState& hub) {
    MeshData lines;
    const auto addRim = [&](float side) {
        for (int k = 0; k < segments; k++) {
            const Quat round = Quat::AngleAxis(360.f * float(k) / float(segments), Vec3::Right());
            lines.points.push_back(hub.position + hub.rotation * (round * Vec3{side * rimWidth / 2, rimRadius, 0}));
        }
    };
    addRim(-1);
    lines.points.insert(lines.points.end(), nodes.begin(), nodes.end());
    addRim(1);
    const auto ring = uint32_t(segments);
    for (uint32_t i = 0; i < lines.points.size(); i++) {
        lines.indices.insert(lines.indices.end(), {i, i - i % ring + (i + 1) % ring});
        if (i >= ring) lines.indices.insert(lines.indices.end(), {i - ring, i});
    }
    lines.parts = {{0, int(lines.indices.size()), MeshData::Shape::Lines}};
    wires_[wire].mesh->Edit(Channels::All) = std::move(lines);
    wires_[wire].mesh->RecalculateBox();
}

void TyreBench::OnDestroy() {
    for (const Wire& wire : wires_) {
        Destroy(wire.mesh.Get());
        Destroy(wire.material.Get());
    }
}

void TyreBench::Describe(Type<TyreBench>& t) {
    t.Name("TyreBench").Base<Behaviour>();
    t.Field("radius", &TyreBench::radius);
    t.Field("rimRadius", &TyreBench::rimRadius);
    t.Field("treadWidth", &TyreBench::treadWidth);
    t.Field("rimWidth", &TyreBench::rimWidth);
    t.Field("tyreMass", &TyreBench::tyreMass);
    t.Field("segments", &TyreBench::segments);
    t.Field("carcassStiffness", &TyreBench::carcassStiffness);
    t.Field("carcassDamping", &TyreBench::carcassDamping);
    t.Field("hoopStiffness", &TyreBench::hoopStiffness);
    t.Field("hoopDamping", &TyreBench::hoopDamping);
    t.Field("shearStiffness", &TyreBench::shearStiffness);
    t.Field("shearDamping", &TyreBench::shearDamping);
    t.Field("inflationPressure", &TyreBench::inflationPressure);
    t.Field("contactStiffness", &TyreBench::contactStiffness);
    t.Field("contactDamping", &TyreBench::contactDamping);
}

}  // namespace game
