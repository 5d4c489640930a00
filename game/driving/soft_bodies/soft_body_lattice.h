#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/maths.h"

namespace engine {
template <class T> class Type;
}

namespace game {

// A coarse cage of masses and beams that bend for good, and the meshes ("skins") that fold with it. It knows nothing of
// collisions: its owner pushes it, steps it and shows it. All places are in the space of the cloud that it was built from.
class SoftBodyLattice {
public:
    using Vec3 = engine::Vec3;

    struct Tuning {
        float nodeSpacing = 0.55f;    // metres
        float compliance = 0.00005f;  // m/N, of a beam as long as a cell's diagonal
        float beamDamping = 0.6f;     // share of the speed along a beam that is lost in a step
        float drag = 2;               // a second
        float yieldStrain = 0.01f;    // a beam that is stretched or pressed further than this stays bent
        float yieldRate = 14;         // a second
        float maxDeform = 0.55f;      // how much of its length a beam can lose or gain for good
        float breakStrain = 0.9f;
        float totalMass = 1200;  // kg
        int iterations = 8;
        int pinLayers = 1;     // how many layers of nodes from below can't move
        float bracing = 1.8f;  // beams join nodes up to so many diagonals apart
    };

    bool Build(std::span<const Vec3> cloud, const Tuning&);  // false: too few corners, or too close together
    bool Built() const { return !nodes_.empty(); }
    int NodeCount() const { return int(nodes_.size()); }
    int PinnedCount() const;
    void Reset();

    // Gives a handle; -1 if there is nothing to bind. With a scale of 0 it stays at rest, with 1 it follows fully.
    int AddSkin(std::span<const Vec3> vertices, const engine::Mat4& toLattice = {}, float deformScale = 1);
    void WriteSkin(int handle, std::span<Vec3> into, const engine::Mat4& fromLattice = {}) const;

    void AddImpulse(Vec3 point, Vec3 impulse);
    void Step(float seconds, Vec3 gravity);
    bool Moving() const { return moving_; }  // whether any node has moved in the last step

    float Crush01(Vec3 point) const;
    engine::Bytes Shape() const;  // how far each node is from its original place
    // takes over this shape, at rest. False: this is the shape of another lattice, and nothing changes
    bool TakeShape(engine::Span);

    void MarkColliderPose();
    Vec3 SurfaceOffset(Vec3 point) const;  // how far the surface has moved since MarkColliderPose

private:
    struct Node {
        Vec3 rest, cur, prev, pred, reference, impulse;
        float invMass = 0;  // 0: pinned
    };
    struct Beam {
        int a, b;
        float rest, rest0, compliance;
        float lambda = 0;
        bool broken = false;
    };
    struct Bound {  // a corner of a skin, in the frame of three nodes
        int refNode, nxNode, nyNode;
        Vec3 coords, bindLocal;
    };
    struct Skin {
        std::vector<Bound> corners;
        float deformScale;
    };
    struct Weight {
        int node;
        float share;
    };

    float PlaceNodes(std::span<const Vec3> cloud);  // places the nodes, and returns the diagonal of a cell
    void DampBeams();
    void SolveBeams(float seconds);
    void YieldBeams(float seconds);
    int Nearest(Vec3 point, int skipA = -1, int skipB = -1) const;
    int Perpendicular(Vec3 point, int a, int b) const;
    std::array<Weight, 3> Weights(Vec3 point) const;

    Tuning tuning_;
    std::vector<Node> nodes_;
    std::vector<Beam> beams_;
    std::vector<Skin> skins_;
    float budgetPerNode_ = 0;  // metres from its place at which a node is fully crushed
    bool moving_ = false;
};

void Describe(engine::Type<SoftBodyLattice::Tuning>&);

}  // namespace game
