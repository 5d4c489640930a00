#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "game/driving/failures/chassis/link_rod_components.h"
#include "game/driving/failures/undo.h"

namespace game {

// Shows a failed link rod. The rod is bent at first, and as new when this object is destroyed.
class DamagedRod {
public:
    explicit DamagedRod(engine::Transform& rod);

    // breaks the rod in two, or off one end; the pieces hang on. Works only once
    void SnapRod(const engine::Transform& truck, engine::Body* axle);
    void ShedRod(const engine::Transform& truck);  // lets the pieces fall. Works only once

private:
    struct Piece {
        Owned<engine::Mesh> mesh;
        Owned<engine::SceneObject> object;
    };
    struct Hold {
        engine::Body* from;  // nullptr: the body that the rod is on
        std::optional<engine::Vec3> anchor;
        float stiffness, whip;
    };

    bool SplitRodInHalf(engine::Body* axle);
    bool BreakRodAtEnd(engine::Body* axle);
    void NewStub(std::string_view suffix, std::optional<engine::MeshData>, const Hold&);

    engine::Ref<engine::Transform> rod_;
    engine::Vec3 hingeAxis_;  // in the rod's space
    Undo bentMesh_, hidden_;
    Owned<LinkRodBend> bend_;  // bends the rod where there is no mesh to bend
    std::vector<Piece> pieces_;
    bool shed_ = false;
};

}  // namespace game
