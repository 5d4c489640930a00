#include "game/driving/damage/tearing/panel_swing.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace engine;

namespace game {

// Of a leaf, about its own centre of mass. Small ones would tremble without the lower limit.
static float Inertia(const PanelSwing::Leaf& leaf) { return std::max(leaf.mass * leaf.length * leaf.length / 12, 0.05f); }
static float Centre(const PanelSwing::Leaf& leaf) { return 0.55f * leaf.length; }  // metres from its hinge

void PanelSwing::Kick(std::size_t leaf, float spin) { motions_[leaf].push += Inertia(leaves[leaf]) * spin; }

// A double pendulum on a hinge that is moved about. Springs and dampers act with the speeds after the step, so they are stable
// at any strength.
void PanelSwing::Step(const Seam& seam, float seconds) {
    auto& [first, second] = leaves;
    auto& [one, two] = motions_;
    const float faster = seam.turn - turn_.value_or(seam.turn);
    for (Motion& motion : motions_) motion.speed -= faster;  // the leaves don't turn with the truck by themselves
    turn_ = seam.turn;
    const Vec3 outwards = Cross(seam.axis, seam.along);
    const auto swept = [&](float angle) {  // where the end of a leaf at this angle goes when it opens
        return outwards * std::cos(angle) - seam.along * std::sin(angle);
    };
    const float bend = second.angle * kRadians, open = first.angle * kRadians;
    const float lever = first.mass * Centre(first) + second.mass * first.length, tipLever = second.mass * Centre(second);
    const float inertia =
        Inertia(first) + first.mass * Centre(first) * Centre(first) + second.mass * first.length * first.length;
    const float tipInertia = Inertia(second) + tipLever * Centre(second);
    const float coupling = tipLever * first.length * std::cos(bend), swirl = tipLever * first.length * std::sin(bend);

    struct Spring {
        float push, hold;  // N m s of the spring alone; N m s for each rad/s
        Spring(const Leaf& leaf, float seconds)
            : push(seconds * leaf.hinge.drive.spring * (leaf.hinge.target - leaf.angle) * kRadians),
              hold(seconds * (leaf.hinge.drive.damper + seconds * leaf.hinge.drive.spring)) {}
    };
    const Spring seamSpring(first, seconds), foldSpring(second, seconds);
    const float spin = one.speed + seam.turn, tipSpin = two.speed + seam.turn;
    const float push = std::exchange(one.push, 0) + inertia * one.speed + coupling * two.speed + seamSpring.push -
                       foldSpring.push + seconds * (lever * Dot(seam.pull, swept(open)) + swirl * tipSpin * tipSpin);
    const float tipPush = std::exchange(two.push, 0) + coupling * one.speed + tipInertia * two.speed + foldSpring.push +
                          seconds * (tipLever * Dot(seam.pull, swept(open + bend)) - swirl * spin * spin);

    // Both speeds at once, unless a leaf can't go so fast or so far
    const float a = inertia + seamSpring.hold + foldSpring.hold, b = coupling - foldSpring.hold,
                d = tipInertia + foldSpring.hold;
    const auto within = [&](const Leaf& leaf, float speed) {
        const float toLow = (leaf.hinge.low - leaf.angle) * kRadians / seconds,
                    toHigh = (leaf.hinge.high - leaf.angle) * kRadians / seconds;
        return std::clamp(std::clamp(speed, -leaf.fastest, leaf.fastest), toLow, toHigh);
    };
    one.speed = within(first, (push * d - tipPush * b) / (a * d - b * b));
    const float folds = within(second, (tipPush - b * one.speed) / d - one.speed);
    two.speed = one.speed + folds;
    first.angle += one.speed * seconds / kRadians;
    second.angle += folds * seconds / kRadians;
}

}  // namespace game
