#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/core/colour.h"
#include "engine/scene/behaviour.h"
#include "game/driving/wheels/tyre_lattice.h"

namespace engine {
class Material;
class Mesh;
}  // namespace engine

namespace game {

// What the benches of the soft tyre share: its measures, flat ground at height 0, and wire models.
class TyreBench : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    float radius = 0.838f, rimRadius = 0.3175f, treadWidth = 1.092f, rimWidth = 0.4f, tyreMass = 175;
    int segments = 12;
    float carcassStiffness = 1.5e6f, carcassDamping = 1500, hoopStiffness = 6e5f, hoopDamping = 600;
    float shearStiffness = 2.5e5f, shearDamping = 400, inflationPressure = 9e4f;
    float contactStiffness = 1e7f, contactDamping = 6000;

    void OnDestroy() override;

    static void Describe(engine::Type<TyreBench>&);

protected:
    static constexpr float SubstepDt = 0.0005f;  // seconds
    static constexpr Vec3 kGravity{0, -9.807f, 0};

    void Mount(TyreLattice&, const TyreLattice::HubState&) const;
    static std::vector<Vec3> Nodes(const TyreLattice&);
    void AddWire(const std::string& name, engine::Colour);
    void DrawWire(std::size_t wire, std::span<const Vec3> nodes, const TyreLattice::HubState&);

private:
    struct Wire {
        engine::Ref<engine::Mesh> mesh;
        engine::Ref<engine::Material> material;
    };
    std::vector<Wire> wires_;
};

}  // namespace game
