#include "engine/physics/contact_row.h"

#include <algorithm>

namespace engine {

static Four ToFour(const btVector3& v) { return std::bit_cast<Four>(v); }

static void Push(btSolverBody& body, const btVector3& way, const btVector3& turn, float impulse) {
    if (!body.m_originalBody) return;  // level geometry doesn't move
    const auto add = [](btVector3& speed, Four more) { speed = std::bit_cast<btVector3>(ToFour(speed) + more); };
    add(body.m_deltaLinearVelocity, ToFour(way) * ToFour(body.m_invMass) * impulse * ToFour(body.m_linearFactor));
    add(body.m_deltaAngularVelocity, ToFour(turn) * (impulse * ToFour(body.m_angularFactor)));
}

btScalar SolveContactRow(btSolverBody& a, btSolverBody& b, const btSolverConstraint& row) {
    const auto [x, y, z, none] = Turned(ToFour(row.m_contactNormal1) * ToFour(a.m_deltaLinearVelocity),
                                        ToFour(row.m_relpos1CrossNormal) * ToFour(a.m_deltaAngularVelocity),
                                        ToFour(row.m_contactNormal2) * ToFour(b.m_deltaLinearVelocity),
                                        ToFour(row.m_relpos2CrossNormal) * ToFour(b.m_deltaAngularVelocity));
    const Four speeds = x + y + z;
    float& impulse = row.m_appliedImpulse;
    float more = row.m_rhs - impulse * row.m_cfm;
    more -= (speeds[0] + speeds[1]) * row.m_jacDiagABInv;
    more -= (speeds[2] + speeds[3]) * row.m_jacDiagABInv;
    const float sum = impulse + more, enough = std::clamp(sum, row.m_lowerLimit, row.m_upperLimit);
    if (enough != sum) more = enough - impulse;
    impulse = enough;
    Push(a, row.m_contactNormal1, row.m_angularComponentA, more);
    Push(b, row.m_contactNormal2, row.m_angularComponentB, more);
    return 0;  // Bullet wants the remaining error here, but only to stop early, and the number of rounds is fixed
}

}  // namespace engine
