#include "engine/physics/joint_constraint.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

namespace engine {
namespace {

constexpr float kRepair = 0.8f;                             // share of an error that is mended in one step
constexpr float kFastestRepair = 10, kFastestTurnBack = 5;  // m/s, rad/s
constexpr float kReused = 0.9f;                             // share of the last step's impulses to begin with

// The rotation about x first, then the rest of it about y and z.
std::array<float, 3> AnglesBetween(const btTransform& own, const btTransform& connected) {
    btQuaternion turn = connected.getRotation().inverse() * own.getRotation();
    if (turn.w() < 0) turn = -turn;
    const float length = std::hypot(turn.x(), turn.w());
    const btQuaternion twist =
        length > 1e-6f ? btQuaternion(turn.x() / length, 0, 0, turn.w() / length) : btQuaternion(0, 0, 0, 1);
    const btQuaternion swing = turn * twist.inverse();
    return {2 * std::atan2(twist.x(), twist.w()), 2 * std::atan2(swing.y(), swing.w()),
            2 * std::atan2(swing.z(), swing.w())};
}

}  // namespace

JointConstraint::JointConstraint(btRigidBody& own, btRigidBody& connected)
    : btTypedConstraint(D6_CONSTRAINT_TYPE, own, connected) {
    ownFrame.setIdentity();
    connectedFrame.setIdentity();
}

// Bullet gets no rows of its own, since Solve does everything.
void JointConstraint::getInfo1(btConstraintInfo1* info) { info->m_numConstraintRows = info->nub = 0; }

// Bullet calls this once a step.
void JointConstraint::buildJacobian() {
    ownMass_ = m_rbA.getInvMass() * ownScale;
    ownInertia_ = m_rbA.getInvInertiaTensorWorld() * ownScale;
    connectedMass_ = m_rbB.getInvMass() * connectedScale;
    connectedInertia_ = m_rbB.getInvInertiaTensorWorld() * connectedScale;

    const btTransform own = m_rbA.getCenterOfMassTransform() * ownFrame;
    const btTransform connected = m_rbB.getCenterOfMassTransform() * connectedFrame;
    const btVector3 gap = own.getOrigin() - connected.getOrigin();
    const btVector3 fromOwn = own.getOrigin() - m_rbA.getCenterOfMassPosition();
    const btVector3 fromConnected = own.getOrigin() - m_rbB.getCenterOfMassPosition();
    const auto angles = AnglesBetween(own, connected);

    std::array<Place, 6> places;
    for (int i = 0; i < 3; i++) {
        const btVector3 axis = connected.getBasis().getColumn(i);
        places[i] = {gap.dot(axis), axis, fromOwn.cross(axis), -fromConnected.cross(axis)};
        places[i + 3] = {angles[i], {0, 0, 0}, axis, -axis};
    }

    former_.fill(0);
    if (begun_)
        for (const Row& row : Rows()) former_[row.slot] = row.impulse;
    count_ = 0;
    begun_ = false;
    for (int i = 0; i < 6; i++) AddDrive(i, places[i]);
    for (int i = 0; i < 6; i++) AddLimit(i, places[i]);  // limits come last, so that they take precedence
}

void JointConstraint::AddDrive(int i, const Place& place) {
    const Drive& drive = axes[i].drive;
    if (drive.spring <= 0 && drive.damper <= 0) return;
    const float softness = 1 / (step * (step * drive.spring + drive.damper));
    const float bias = (place.now - axes[i].target) * step * drive.spring * softness;
    AddRow(i, place, bias, -drive.maxForce * step, drive.maxForce * step, softness);
}

void JointConstraint::AddLimit(int i, const Place& place) {
    const JointAxis& axis = axes[i];
    const float fastest = i < 3 ? kFastestRepair : kFastestTurnBack;
    const auto speed = [&](float distance) { return std::clamp(distance / step, -fastest, fastest); };

    if (axis.motion == Motion::Locked)
        return AddRow(i + 6, place, speed(place.now * kRepair), -SIMD_INFINITY, SIMD_INFINITY);
    if (axis.motion == Motion::Free) return;

    // The joint may reach the nearer limit in this step, but not go beyond it.
    const float aboveLow = place.now - axis.low, aboveHigh = place.now - axis.high;
    if (aboveLow < -aboveHigh) AddRow(i + 6, place, speed(aboveLow * (aboveLow < 0 ? kRepair : 1)), 0, SIMD_INFINITY);
    else AddRow(i + 6, place, speed(aboveHigh * (aboveHigh > 0 ? kRepair : 1)), -SIMD_INFINITY, 0);
}

void JointConstraint::AddRow(int slot, const Place& place, float bias, float low, float high, float softness) {
    const btVector3 ownTurn = ownInertia_ * place.ownArm, connectedTurn = connectedInertia_ * place.connectedArm;
    const float response = place.axis.length2() * (ownMass_ + connectedMass_) + place.ownArm.dot(ownTurn) +
                           place.connectedArm.dot(connectedTurn) + softness;
    const btVector3 ownMove = place.axis * ownMass_, connectedMove = place.axis * -connectedMass_;
    Row& row = rows_[count_++];
    for (int i = 0; i < 3; i++) {
        row.adds[i] = Four{place.axis[i], place.ownArm[i], place.connectedArm[i], 0};
        row.response[i] = Four{ownMove[i], ownTurn[i], connectedTurn[i], connectedMove[i]};
    }
    row.bias = bias, row.softness = softness, row.low = low, row.high = high;
    row.inverse = response > 1e-12f ? 1 / response : 0;
    row.impulse = former_[slot];
    row.slot = slot;
}

// Keeps the bodies' motion in registers, and adds in the same order as Bullet's vectors.
class JointConstraint::Iteration {
public:
    explicit Iteration(const Turn& turn)
        : rows(turn.joint->Rows()),
          own_(*turn.own),
          connected_(*turn.connected),
          before_(turn.joint->before_),
          more_(Together(own_.m_deltaLinearVelocity, own_.m_deltaAngularVelocity, connected_.m_deltaAngularVelocity,
                         connected_.m_deltaLinearVelocity)) {
        if (!std::exchange(turn.joint->begun_, true)) Begin();
    }

    const std::span<Row> rows;

    void Solve(Row& row) {
        Vectors parts;
        for (int i = 0; i < 3; i++) {
            const Four now = before_[i] + more_[i];
            parts[i] = row.adds[i] * (now - __builtin_shufflevector(now, Four{}, OtherMove, 4, 4, 4));
        }
        const Four sum = parts[0] + parts[1] + parts[2];
        const float speed = sum[0] + sum[1] + sum[2];
        const float wanted = row.impulse - (speed + row.bias + row.softness * row.impulse) * row.inverse;
        // std::clamp returns references, which costs a way through memory
        const float low = row.low, high = row.high, enough = wanted < low ? low : wanted;
        const float former = std::exchange(row.impulse, enough > high ? high : enough);
        // Usually nothing changes, since most limits aren't reached
        if (row.impulse != former) Push(row, row.impulse - former);
    }

    void End() const {
        const auto [ownMove, ownTurn, otherTurn, otherMove] = Turned(more_[0], more_[1], more_[2], Four{});
        const auto keep = [](btVector3& speed, Four now) { speed = std::bit_cast<btVector3>(now); };
        if (own_.m_originalBody) keep(own_.m_deltaLinearVelocity, ownMove), keep(own_.m_deltaAngularVelocity, ownTurn);
        if (connected_.m_originalBody)
            keep(connected_.m_deltaLinearVelocity, otherMove), keep(connected_.m_deltaAngularVelocity, otherTurn);
    }

private:
    void Begin() {
        before_ = Together(own_.m_linearVelocity + own_.m_externalForceImpulse,
                           own_.m_angularVelocity + own_.m_externalTorqueImpulse,
                           connected_.m_angularVelocity + connected_.m_externalTorqueImpulse,
                           connected_.m_linearVelocity + connected_.m_externalForceImpulse);
        const Vectors free =  // for each speed, 0 where the body can't move that way, else 1
            Together(own_.m_linearFactor, own_.m_angularFactor, connected_.m_angularFactor, connected_.m_linearFactor);
        for (Row& row : rows) {
            for (int i = 0; i < 3; i++) row.response[i] *= free[i];
            Push(row, row.impulse *= kReused);
        }
    }
    void Push(const Row& row, float impulse) {
        for (int i = 0; i < 3; i++) more_[i] += row.response[i] * impulse;
    }

    btSolverBody &own_, &connected_;
    Vectors &before_, more_;
};

// Each row has to wait for the one before it, so the processor does two joints at once in little more than the time of one.
void JointConstraint::Solve(std::span<const Turn> turns) {
    while (!turns.empty()) {
        Iteration one(turns[0]);
        std::size_t row = 0;
        if (turns.size() > 1 && turns[1].round == turns[0].round) {
            Iteration other(turns[1]);
            for (; row < std::min(one.rows.size(), other.rows.size()); row++)
                one.Solve(one.rows[row]), other.Solve(other.rows[row]);
            for (Row& left : other.rows.subspan(row)) other.Solve(left);
            other.End();
            turns = turns.subspan(1);
        }
        for (Row& left : one.rows.subspan(row)) one.Solve(left);
        one.End();
        turns = turns.subspan(1);
    }
}

btVector3 JointConstraint::Force() const {
    btVector3 sum(0, 0, 0);
    for (const Row& row : Rows()) sum += row.Of(OwnMove) * row.impulse;
    return sum / step;
}

btVector3 JointConstraint::Torque() const {
    btVector3 sum(0, 0, 0);
    for (const Row& row : Rows())
        if (row.slot % 6 >= 3) sum += row.Of(OwnTurn) * row.impulse;
    return sum / step;
}

float JointConstraint::Twist() const {
    return AnglesBetween(m_rbA.getCenterOfMassTransform() * ownFrame, m_rbB.getCenterOfMassTransform() * connectedFrame)[0];
}

}  // namespace engine
