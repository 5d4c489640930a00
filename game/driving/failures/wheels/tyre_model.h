#pragma once

#include <optional>

#include "engine/scene/mesh.h"
#include "game/driving/failures/undo.h"

namespace engine {
class Material;
class MeshRenderer;
}  // namespace engine

namespace game {

class Wheel;

// The mesh of a wheel. Rubber and rim are parts of it, and differ by their shaders.
struct TyreModel {
    static std::optional<TyreModel> Of(const Wheel&);

    engine::MeshRenderer& renderer;
    const engine::MeshData& mesh;
    int tyreSlot;
    std::optional<int> rimSlot;

    engine::MeshData Tread() const;
};

// Changes the materials of a tyre's model, and puts the former ones back when it is destroyed.
class TyreDress {
public:
    explicit TyreDress(const TyreModel&);

    engine::Material* Rubber();  // a copy of the tread's that shows both sides; nullptr: there is none
    void OpenTread();            // gives the tread this material
    void HideTread();
    void BareRim();  // hides the tread and puts nothing in its place, so the inside of the rim can be seen

private:
    engine::Material* MakeMatchingDoubleSided(const engine::Material*);

    engine::Ref<engine::MeshRenderer> renderer_;
    int tyreSlot_;
    std::optional<int> rimSlot_;
    engine::Ref<engine::Material> original_, rubber_;
    std::vector<Owned<engine::Material>> created_;
    Undo restore_;
};

// The axis along which a tyre's points spread least. It runs through the origin.
engine::Vec3 SmallestSpreadAxis(const engine::MeshData& tread);
inline engine::Vec3 FromAxle(engine::Vec3 point, engine::Vec3 axle) { return point - axle * Dot(point, axle); }

}  // namespace game
