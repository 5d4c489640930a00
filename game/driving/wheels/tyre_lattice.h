#pragma once

#include <array>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/threads.h"

namespace game {

// A soft tyre for test benches: four rings of point masses, tied to each other by links and to the rim by spokes, and blown
// up by the air between. Its owner moves the hub, whose x is the axle, and applies what the tyre answers:
//     Build, Seed; in each physics step SetContact, Step, ... Complete, ReactionForce.
// Between Step and Complete a worker has it: read and set nothing then.
class TyreLattice {
public:
    using Vec3 = engine::Vec3;

    static constexpr float MinLinkLength = 0.0001f;
    static constexpr float SubstepReference = 0.0005f;  // seconds; damping is limited so that substeps this long are stable

    struct Spec {  // Build corrects what makes no sense
        int segments = 0;
        float radius = 0, rimRadius = 0, width = 0, rimWidth = 0;  // rimWidth 0: by the width
        float mass = 0;
        float carcassStiffness = 0, carcassDamping = 0;  // across the tyre, and straight to the rim
        float hoopStiffness = 0, hoopDamping = 0;        // along the circumference
        float shearStiffness = 0, shearDamping = 0;      // along the diagonals
        float shoulderStiffnessScale = 0, shoulderDampingScale = 0;
        float inflationPressure = 0;
        float contactStiffness = 0, contactDamping = 0, friction = 0;
        float slipReferenceSpeed = 0;  // m/s, from which friction is full
    };
    struct HubState {
        Vec3 position = {};
        engine::Quat rotation = {};
        Vec3 linearVelocity = {}, angularVelocity = {};
    };
    struct Contact {
        Vec3 point, normal;       // a point of the ground, and its normal there; a zero normal: there is no ground
        float frictionScale = 0;  // 0 counts as 1
    };

    void Build(const Spec&);
    void Seed(const HubState&);  // places the tyre at rest around the hub
    void SetContact(int node, const Contact& contact) { contacts_[node] = contact; }  // counts until the next call
    // starts the step on a worker, and returns at once
    void Step(float seconds, int substeps, const HubState&, Vec3 gravity);
    void Complete();
    void Dispose();

    bool Built() const { return !pos_.empty(); }
    const Spec& Corrected() const { return spec_; }
    int NodeCount() const { return int(pos_.size()); }
    Vec3 NodePosition(int node) const { return pos_[node]; }
    Vec3 ReactionForce() const { return force_; }  // the force on the hub in the last step
    Vec3 ReactionTorque() const { return torque_; }

private:
    static constexpr int rows_ = 4;

    struct Spring {
        int a, b;  // for a spoke: a node of the tread, and one of the bead
        float rest, stiffness, damping;

        Vec3 Pull(Vec3 apart, Vec3 parting) const;  // the force on node a
    };

    int NodeIndex(int row, int segment) const { return row * spec_.segments + (segment + spec_.segments) % spec_.segments; }
    int BeadIndex(int ring, int segment) const { return NodeIndex(ring, segment); }
    bool IsShoulder(int node) const { return node < spec_.segments || node >= (rows_ - 1) * spec_.segments; }
    void PlaceRings();
    void AddLink(int a, int b, float stiffness, float damping);
    void AddSpoke(int node, int bead, float stiffness, float damping);
    void Weave();
    float MeasureVolume(const HubState&) const;

    void Execute(float seconds, int substeps, const HubState&, Vec3 gravity, float load);
    void PushFromHub(int node, Vec3 push, Vec3 lever);
    void Spokes(const HubState&);
    void Inflate(const HubState&, float load);
    void Links();
    void Ground();

    Spec spec_;
    std::vector<Vec3> pos_, vel_, frc_, restLocal_, rimLocal_;
    std::vector<Contact> contacts_;
    std::vector<Spring> links_, spokes_;
    // Triangles around the air in the tyre. A number below 0 is a node of the bead: -1 - index
    std::vector<std::array<int, 3>> facets_;
    float restVolume_ = 0;
    Vec3 force_, torque_;
    engine::Parallel::Job job_;  // the last member, so that the job ends before anything else is destroyed
};

}  // namespace game
