#include "game/driving/wheels/tyre_lattice.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace engine;

namespace game {

// ---- Building

// fmax and fmin take the other number when one is none.
static TyreLattice::Spec Correct(TyreLattice::Spec s) {
    s.segments = std::max(s.segments, 6);
    s.radius = std::fmax(s.radius, 0.05f);
    s.rimRadius = std::fmax(std::fmin(s.rimRadius, 0.95f * s.radius), 0.01f);
    s.width = std::fmax(s.width, 0.02f);
    s.rimWidth = s.rimWidth > 0 ? std::clamp(s.rimWidth, 0.02f, s.width) : 0.37f * s.width;
    if (!(s.shoulderStiffnessScale > 0)) s.shoulderStiffnessScale = 0.6f;
    if (!(s.shoulderDampingScale > 0)) s.shoulderDampingScale = 1.8f;
    s.mass = std::fmax(s.mass, 1.f);

    const float demand = s.contactDamping + (3 * s.carcassDamping + 2 * s.hoopDamping + 6 * s.shearDamping) *
                                                std::max(s.shoulderDampingScale, 1.f);
    const float limit = s.mass / float(4 * s.segments) / TyreLattice::SubstepReference;
    if (demand > limit)
        for (float* damping : {&s.carcassDamping, &s.hoopDamping, &s.shearDamping, &s.contactDamping})
            *damping *= limit / demand;
    return s;
}

void TyreLattice::Dispose() {
    Complete();
    pos = vel = frc = restLocal = rimLocal = {};
    links = spokes = {};
    contacts = {};
    facets = {};
    force = torque = {};
    restVolume = 0;
}

void TyreLattice::Build(const Spec& given) {
    Dispose();
    spec = Correct(given);
    PlaceRings();
    Weave();
    pos = vel = frc = std::vector<Vec3>(restLocal.size());
    contacts.resize(restLocal.size());
}

// Every other ring is turned by half a segment.
void TyreLattice::PlaceRings() {
    const auto ring = [&](std::vector<Vec3>& points, int number, float x, float radius) {
        for (int i = 0; i < spec.segments; i++) {
            const double angle = std::numbers::pi * (2 * i + number % 2) / spec.segments;
            points.push_back({x, float(radius * std::cos(angle)), float(radius * std::sin(angle))});
        }
    };
    constexpr Vec2 kProfile[rows] = {{-1, 0.72f}, {-0.78f, 1}, {0.78f, 1}, {1, 0.72f}};  // along the axle; from rim to tread
    for (int row = 0; row < rows; row++)
        ring(restLocal, row, kProfile[row].x * spec.width / 2, Lerp(spec.rimRadius, spec.radius, kProfile[row].y));
    ring(rimLocal, 0, -spec.rimWidth / 2, spec.rimRadius);
    ring(rimLocal, 1, spec.rimWidth / 2, spec.rimRadius);
}

void TyreLattice::AddLink(int a, int b, float stiffness, float damping) {
    if (IsShoulder(a) || IsShoulder(b)) stiffness *= spec.shoulderStiffnessScale, damping *= spec.shoulderDampingScale;
    links.push_back({a, b, std::fmax(Distance(restLocal[a], restLocal[b]), MinLinkLength), stiffness, damping});
}

void TyreLattice::AddSpoke(int node, int bead, float stiffness, float damping) {
    if (IsShoulder(node)) stiffness *= spec.shoulderStiffnessScale, damping *= spec.shoulderDampingScale;
    spokes.push_back({node, bead, std::fmax(Distance(restLocal[node], rimLocal[bead]), MinLinkLength), stiffness, damping});
}

void TyreLattice::Weave() {
    for (int i = 0; i < spec.segments; i++) {
        for (int row = 0; row < rows; row++) {
            AddLink(NodeIndex(row, i), NodeIndex(row, i + 1), spec.hoopStiffness, spec.hoopDamping);
            const int side = row / 2;
            AddSpoke(NodeIndex(row, i), BeadIndex(side, i), spec.carcassStiffness, spec.carcassDamping);
            for (const int next : {i + 1, i - 1})
                AddSpoke(NodeIndex(row, i), BeadIndex(side, next), spec.shearStiffness, spec.shearDamping);
            if (row == 0) continue;
            AddLink(NodeIndex(row - 1, i), NodeIndex(row, i), spec.carcassStiffness, spec.carcassDamping);
            AddLink(NodeIndex(row - 1, i), NodeIndex(row, i + 1), spec.shearStiffness, spec.shearDamping);
            AddLink(NodeIndex(row, i), NodeIndex(row - 1, i + 1), spec.shearStiffness, spec.shearDamping);
        }
        // From one bead over the tread to the other, and back along the rim.
        const auto across = [&](int s) {
            return std::array{-1 - BeadIndex(0, s), NodeIndex(0, s), NodeIndex(1, s),
                              NodeIndex(2, s),      NodeIndex(3, s), -1 - BeadIndex(1, s)};
        };
        const auto here = across(i), next = across(i + 1);
        for (size_t a = 0; a < here.size(); a++) {
            const size_t b = (a + 1) % here.size();
            facets.push_back({here[a], here[b], next[b]});
            facets.push_back({here[a], next[b], next[a]});
        }
    }
}

float TyreLattice::MeasureVolume(const HubState& hub) const {
    const auto point = [&](int index) {
        return index >= 0 ? pos[index] - hub.position : hub.rotation * rimLocal[-1 - index];
    };
    double sum = 0;
    for (const auto [a, b, c] : facets) sum += Dot(point(a), Cross(point(b), point(c)));
    return float(std::abs(sum) / 6);
}

void TyreLattice::Seed(const HubState& hub) {
    for (int node = 0; node < NodeCount(); node++) {
        const Vec3 lever = hub.rotation * restLocal[node];
        pos[node] = hub.position + lever;
        vel[node] = hub.linearVelocity + Cross(hub.angularVelocity, lever);
        contacts[node] = {};
    }
    force = torque = {};
    restVolume = MeasureVolume(hub);
}

// ---- A step

void TyreLattice::Complete() { std::exchange(job, {}).Wait(); }

void TyreLattice::Step(float seconds, int substeps, const HubState& hub, Vec3 gravity) {
    if (seconds <= 0 || !Built()) return;
    Complete();
    const float volume = MeasureVolume(hub),
                nodeArea = 2 * std::numbers::pi_v<float> * spec.radius * spec.width / float(NodeCount());
    const float pressure =
        spec.inflationPressure > 0 && volume > 1e-6f ? spec.inflationPressure * (restVolume / volume - 1) : 0;
    job = {1, 1, [=, this](int, int) { Execute(seconds, std::max(substeps, 1), hub, gravity, pressure * nodeArea); }};
}

void TyreLattice::Execute(float seconds, int substeps, const HubState& hub, Vec3 gravity, float load) {
    const float dt = seconds / float(substeps), nodeMass = spec.mass / float(NodeCount());
    force = torque = {};
    for (int step = 0; step < substeps; step++) {
        std::ranges::fill(frc, gravity * nodeMass);
        Spokes(hub);
        if (load != 0) Inflate(hub, load);
        Links();
        Ground();
        for (int node = 0; node < NodeCount(); node++) {
            vel[node] += frc[node] * (dt / nodeMass);
            pos[node] += vel[node] * dt;
        }
    }
    force = force / float(substeps);
    torque = torque / float(substeps);
}

Vec3 TyreLattice::Spring::Pull(Vec3 apart, Vec3 parting) const {
    const float length = Length(apart);
    if (length < MinLinkLength) return {};
    const Vec3 way = apart / length;
    return way * (-stiffness * (length - rest) - damping * Dot(way, parting));
}

void TyreLattice::PushFromHub(int node, Vec3 push, Vec3 lever) {
    frc[node] += push;
    force -= push;
    torque -= Cross(lever, push);
}

void TyreLattice::Spokes(const HubState& hub) {
    for (const Spring& spoke : spokes) {
        const Vec3 bead = hub.rotation * rimLocal[spoke.b],
                   beadVelocity = hub.linearVelocity + Cross(hub.angularVelocity, bead);
        PushFromHub(spoke.a, spoke.Pull(pos[spoke.a] - hub.position - bead, vel[spoke.a] - beadVelocity), bead);
    }
}

void TyreLattice::Inflate(const HubState& hub, float load) {
    const Vec3 axle = hub.rotation * Vec3::Right();
    for (int node = 0; node < NodeCount(); node++) {
        const Vec3 lever = pos[node] - hub.position;
        PushFromHub(node, Normalise(lever - axle * Dot(axle, lever)) * load, lever);
    }
}

void TyreLattice::Links() {
    for (const Spring& link : links) {
        const Vec3 pull = link.Pull(pos[link.a] - pos[link.b], vel[link.a] - vel[link.b]);
        frc[link.a] += pull;
        frc[link.b] -= pull;
    }
}

void TyreLattice::Ground() {
    const float fullSlip = std::fmax(spec.slipReferenceSpeed, 0.001f);
    for (int node = 0; node < NodeCount(); node++) {
        const auto& [point, normal, frictionScale] = contacts[node];
        const float depth = Dot(normal, point - pos[node]), rising = Dot(normal, vel[node]);
        const float pressed = depth * spec.contactStiffness - spec.contactDamping * rising;
        if (Dot(normal, normal) < 0.5f || depth <= 0 || pressed <= 0) continue;
        const Vec3 sliding = vel[node] - normal * rising;
        const float grip =
            (frictionScale > 0 ? frictionScale : 1) * spec.friction * std::min(Length(sliding) / fullSlip, 1.f);
        frc[node] += (normal - Normalise(sliding) * grip) * pressed;
    }
}

}  // namespace game
