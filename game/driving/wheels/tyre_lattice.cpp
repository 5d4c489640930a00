#include "game/driving/wheels/tyre_lattice.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace engine;

namespace game {

// ---- Building

// std::fmax and std::fmin return the other number if one is NaN.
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
    pos_ = vel_ = frc_ = restLocal_ = rimLocal_ = {};
    links_ = spokes_ = {};
    contacts_ = {};
    facets_ = {};
    force_ = torque_ = {};
    restVolume_ = 0;
}

void TyreLattice::Build(const Spec& given) {
    Dispose();
    spec_ = Correct(given);
    PlaceRings();
    Weave();
    pos_ = vel_ = frc_ = std::vector<Vec3>(restLocal_.size());
    contacts_.resize(restLocal_.size());
}

// Every other ring is turned by half a segment.
void TyreLattice::PlaceRings() {
    const auto ring = [&](std::vector<Vec3>& points, int number, float x, float radius) {
        for (int i = 0; i < spec_.segments; i++) {
            const double angle = std::numbers::pi * (2 * i + number % 2) / spec_.segments;
            points.push_back({x, float(radius * std::cos(angle)), float(radius * std::sin(angle))});
        }
    };
    constexpr Vec2 kProfile[rows_] = {
        {-1, 0.72f}, {-0.78f, 1}, {0.78f, 1}, {1, 0.72f}};  // along the axle; from rim to tread
    for (int row = 0; row < rows_; row++)
        ring(restLocal_, row, kProfile[row].x * spec_.width / 2, Lerp(spec_.rimRadius, spec_.radius, kProfile[row].y));
    ring(rimLocal_, 0, -spec_.rimWidth / 2, spec_.rimRadius);
    ring(rimLocal_, 1, spec_.rimWidth / 2, spec_.rimRadius);
}

void TyreLattice::AddLink(int a, int b, float stiffness, float damping) {
    if (IsShoulder(a) || IsShoulder(b)) stiffness *= spec_.shoulderStiffnessScale, damping *= spec_.shoulderDampingScale;
    links_.push_back({a, b, std::fmax(Distance(restLocal_[a], restLocal_[b]), MinLinkLength), stiffness, damping});
}

void TyreLattice::AddSpoke(int node, int bead, float stiffness, float damping) {
    if (IsShoulder(node)) stiffness *= spec_.shoulderStiffnessScale, damping *= spec_.shoulderDampingScale;
    spokes_.push_back(
        {node, bead, std::fmax(Distance(restLocal_[node], rimLocal_[bead]), MinLinkLength), stiffness, damping});
}

void TyreLattice::Weave() {
    for (int i = 0; i < spec_.segments; i++) {
        for (int row = 0; row < rows_; row++) {
            AddLink(NodeIndex(row, i), NodeIndex(row, i + 1), spec_.hoopStiffness, spec_.hoopDamping);
            const int side = row / 2;
            AddSpoke(NodeIndex(row, i), BeadIndex(side, i), spec_.carcassStiffness, spec_.carcassDamping);
            for (const int next : {i + 1, i - 1})
                AddSpoke(NodeIndex(row, i), BeadIndex(side, next), spec_.shearStiffness, spec_.shearDamping);
            if (row == 0) continue;
            AddLink(NodeIndex(row - 1, i), NodeIndex(row, i), spec_.carcassStiffness, spec_.carcassDamping);
            AddLink(NodeIndex(row - 1, i), NodeIndex(row, i + 1), spec_.shearStiffness, spec_.shearDamping);
            AddLink(NodeIndex(row, i), NodeIndex(row - 1, i + 1), spec_.shearStiffness, spec_.shearDamping);
        }
        // The nodes from one bead over the tread to the other. The shape closes along the rim.
        const auto across = [&](int s) {
            return std::array{-1 - BeadIndex(0, s), NodeIndex(0, s), NodeIndex(1, s),
                              NodeIndex(2, s),      NodeIndex(3, s), -1 - BeadIndex(1, s)};
        };
        const auto here = across(i), next = across(i + 1);
        for (size_t a = 0; a < here.size(); a++) {
            const size_t b = (a + 1) % here.size();
            facets_.push_back({here[a], here[b], next[b]});
            facets_.push_back({here[a], next[b], next[a]});
        }
    }
}

float TyreLattice::MeasureVolume(const HubState& hub) const {
    const auto point = [&](int index) {
        return index >= 0 ? pos_[index] - hub.position : hub.rotation * rimLocal_[-1 - index];
    };
    double sum = 0;
    for (const auto [a, b, c] : facets_) sum += Dot(point(a), Cross(point(b), point(c)));
    return float(std::abs(sum) / 6);
}

void TyreLattice::Seed(const HubState& hub) {
    for (int node = 0; node < NodeCount(); node++) {
        const Vec3 lever = hub.rotation * restLocal_[node];
        pos_[node] = hub.position + lever;
        vel_[node] = hub.linearVelocity + Cross(hub.angularVelocity, lever);
        contacts_[node] = {};
    }
    force_ = torque_ = {};
    restVolume_ = MeasureVolume(hub);
}

// ---- A step

void TyreLattice::Complete() { std::exchange(job_, {}).Wait(); }

void TyreLattice::Step(float seconds, int substeps, const HubState& hub, Vec3 gravity) {
    if (seconds <= 0 || !Built()) return;
    Complete();
    const float volume = MeasureVolume(hub),
                nodeArea = 2 * std::numbers::pi_v<float> * spec_.radius * spec_.width / float(NodeCount());
    const float pressure =
        spec_.inflationPressure > 0 && volume > 1e-6f ? spec_.inflationPressure * (restVolume_ / volume - 1) : 0;
    job_ = {1, 1, [=, this](int, int) { Execute(seconds, std::max(substeps, 1), hub, gravity, pressure * nodeArea); }};
}

void TyreLattice::Execute(float seconds, int substeps, const HubState& hub, Vec3 gravity, float load) {
    const float dt = seconds / float(substeps), nodeMass = spec_.mass / float(NodeCount());
    force_ = torque_ = {};
    for (int step = 0; step < substeps; step++) {
        std::ranges::fill(frc_, gravity * nodeMass);
        Spokes(hub);
        if (load != 0) Inflate(hub, load);
        Links();
        Ground();
        for (int node = 0; node < NodeCount(); node++) {
            vel_[node] += frc_[node] * (dt / nodeMass);
            pos_[node] += vel_[node] * dt;
        }
    }
    force_ = force_ / float(substeps);
    torque_ = torque_ / float(substeps);
}

Vec3 TyreLattice::Spring::Pull(Vec3 apart, Vec3 parting) const {
    const float length = Length(apart);
    if (length < MinLinkLength) return {};
    const Vec3 way = apart / length;
    return way * (-stiffness * (length - rest) - damping * Dot(way, parting));
}

void TyreLattice::PushFromHub(int node, Vec3 push, Vec3 lever) {
    frc_[node] += push;
    force_ -= push;
    torque_ -= Cross(lever, push);
}

void TyreLattice::Spokes(const HubState& hub) {
    for (const Spring& spoke : spokes_) {
        const Vec3 bead = hub.rotation * rimLocal_[spoke.b],
                   beadVelocity = hub.linearVelocity + Cross(hub.angularVelocity, bead);
        PushFromHub(spoke.a, spoke.Pull(pos_[spoke.a] - hub.position - bead, vel_[spoke.a] - beadVelocity), bead);
    }
}

void TyreLattice::Inflate(const HubState& hub, float load) {
    const Vec3 axle = hub.rotation * Vec3::Right();
    for (int node = 0; node < NodeCount(); node++) {
        const Vec3 lever = pos_[node] - hub.position;
        PushFromHub(node, Normalise(lever - axle * Dot(axle, lever)) * load, lever);
    }
}

void TyreLattice::Links() {
    for (const Spring& link : links_) {
        const Vec3 pull = link.Pull(pos_[link.a] - pos_[link.b], vel_[link.a] - vel_[link.b]);
        frc_[link.a] += pull;
        frc_[link.b] -= pull;
    }
}

void TyreLattice::Ground() {
    const float fullSlip = std::fmax(spec_.slipReferenceSpeed, 0.001f);
    for (int node = 0; node < NodeCount(); node++) {
        const auto& [point, normal, frictionScale] = contacts_[node];
        const float depth = Dot(normal, point - pos_[node]), rising = Dot(normal, vel_[node]);
        const float pressed = depth * spec_.contactStiffness - spec_.contactDamping * rising;
        if (Dot(normal, normal) < 0.5f || depth <= 0 || pressed <= 0) continue;
        const Vec3 sliding = vel_[node] - normal * rising;
        const float grip =
            (frictionScale > 0 ? frictionScale : 1) * spec_.friction * std::min(Length(sliding) / fullSlip, 1.f);
        frc_[node] += (normal - Normalise(sliding) * grip) * pressed;
    }
}

}  // namespace game
