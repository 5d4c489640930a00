#include "engine/physics/joint_constraint.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace engine {
namespace {

constexpr float kRepair = 0.8f;                             // share of an error that is mended in one step
constexpr float kFastestRepair = 10, kFastestTurnBack = 5;  // m/s, rad/s
constexpr float kReused = 0.9f;                             // share of the last step's impulses to begin with

// The turn about x first, then what is left about y and z.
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

// No rows of Bullet's own kind: solveConstraintObsolete does it all.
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

    count_ = 0;
    begun_ = false;
    for (int i = 0; i < 6; i++) AddDrive(i, places[i]);
    for (int i = 0; i < 6; i++) AddLimit(i, places[i]);  // last, so that they have the last word
    former_.fill(0);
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

    // It may reach the nearer limit in this step, but not pass it.
    const float aboveLow = place.now - axis.low, aboveHigh = place.now - axis.high;
    if (aboveLow < -aboveHigh) AddRow(i + 6, place, speed(aboveLow * (aboveLow < 0 ? kRepair : 1)), 0, SIMD_INFINITY);
    else AddRow(i + 6, place, speed(aboveHigh * (aboveHigh > 0 ? kRepair : 1)), -SIMD_INFINITY, 0);
}

void JointConstraint::AddRow(int slot, const Place& place, float bias, float low, float high, float softness) {
    const btVector3 ownTurn = ownInertia_ * place.ownArm, connectedTurn = connectedInertia_ * place.connectedArm;
    const float response = place.axis.length2() * (ownMass_ + connectedMass_) + place.ownArm.dot(ownTurn) +
                           place.connectedArm.dot(connectedTurn) + softness;
    rows_[count_++] = {place.axis,
                       place.ownArm,
                       place.connectedArm,
                       place.axis * ownMass_,
                       place.axis * -connectedMass_,
                       ownTurn,
                       connectedTurn,
                       bias,
                       softness,
                       low,
                       high,
                       response > 1e-12f ? 1 / response : 0,
                       former_[slot],
                       slot};
}

namespace {

// One side of a joint while its rows are solved: four numbers at a time, each sum in the order in which Bullet's vectors do it.
using Four [[gnu::vector_size(16)]] = float;

Four Load(const btVector3& v) { return std::bit_cast<Four>(v); }
float Dot(Four a, Four b) {
    const Four parts = a * b;
    return parts[0] + parts[1] + parts[2];
}

struct Side {
    explicit Side(btSolverBody& body)
        : body(body),
          moves(body.m_originalBody),
          speed(Load(body.m_linearVelocity + body.m_externalForceImpulse)),
          spin(Load(body.m_angularVelocity + body.m_externalTorqueImpulse)),
          moreSpeed(Load(body.m_deltaLinearVelocity)),
          moreSpin(Load(body.m_deltaAngularVelocity)),
          freeToMove(Load(body.m_linearFactor)),
          freeToTurn(Load(body.m_angularFactor)) {}
    ~Side() {
        body.m_deltaLinearVelocity = std::bit_cast<btVector3>(moreSpeed);
        body.m_deltaAngularVelocity = std::bit_cast<btVector3>(moreSpin);
    }
    void Push(Four move, Four turn, float impulse) {
        if (!moves) return;
        moreSpeed += move * impulse * freeToMove;
        moreSpin += turn * (impulse * freeToTurn);
    }

    btSolverBody& body;
    const bool moves;
    const Four speed, spin;
    Four moreSpeed, moreSpin;
    const Four freeToMove, freeToTurn;
};

}  // namespace

// Bullet calls this once an iteration.
void JointConstraint::solveConstraintObsolete(btSolverBody& ownBody, btSolverBody& connectedBody, btScalar) {
    Side own(ownBody), connected(connectedBody);
    const auto push = [&](const Row& row, float impulse) {
        own.Push(Load(row.ownMove), Load(row.ownTurn), impulse);
        connected.Push(Load(row.connectedMove), Load(row.connectedTurn), impulse);
    };
    if (!begun_)
        for (Row& row : Rows()) push(row, row.impulse *= kReused);
    begun_ = true;

    for (Row& row : Rows()) {
        const Four apart = (own.speed + own.moreSpeed) - (connected.speed + connected.moreSpeed);
        const float speed = Dot(Load(row.axis), apart) + Dot(Load(row.ownArm), own.spin + own.moreSpin) +
                            Dot(Load(row.connectedArm), connected.spin + connected.moreSpin);
        const float wanted = row.impulse - (speed + row.bias + row.softness * row.impulse) * row.inverse;
        const float before = std::exchange(row.impulse, std::clamp(wanted, row.low, row.high));
        former_[row.slot] = row.impulse;
        if (row.impulse != before) push(row, row.impulse - before);  // most limits are far away
    }
}

btVector3 JointConstraint::Force() const {
    btVector3 sum(0, 0, 0);
    for (const Row& row : Rows()) sum += row.axis * row.impulse;
    return sum / step;
}

btVector3 JointConstraint::Torque() const {
    btVector3 sum(0, 0, 0);
    for (const Row& row : Rows())
        if (row.slot % 6 >= 3) sum += row.ownArm * row.impulse;
    return sum / step;
}

float JointConstraint::Twist() const {
    return AnglesBetween(m_rbA.getCenterOfMassTransform() * ownFrame, m_rbB.getCenterOfMassTransform() * connectedFrame)[0];
}

}  // namespace engine
