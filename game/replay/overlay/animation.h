#pragma once

#include "game/replay/director/easing.h"
#include "game/replay/edit/edit_items.h"

// How graphics come, move and go. Progress runs from 0 to 1 on the way in, and back on the way out. What looks random
// follows from the seed alone.
namespace game::overlays {

using directing::InOutCubic;
using directing::OutBack;
using directing::OutCubic;

struct Pose {
    engine::Vec2 offset, scale = engine::Vec2::One();  // y points down
    float rotation = 0, alpha = 1;
    float glitch = 0;  // strength of the torn shadow
};

float Hash(int seed, int n);  // 0 up to 1

bool IsLetterAnim(ReplayOverlayAnim);
bool UsesLetters(const ReplayOverlay&);

// Timing of an overlay's animation in the present frame.
struct Phases {
    Phases(const ReplayOverlay&, int letters, float age, float left);

    float age, left;  // seconds since it came, and until it is gone
    float stagger;    // delay from one letter to the next
    float in, out;    // progress on the way in, and on the way out

    float Settled() const { return std::min(in, out); }
};

Pose WholePose(const ReplayOverlay&, const Phases&, float frameWidth, int seed);
Pose LetterPose(const ReplayOverlay&, const Phases&, int letter, int letters, int seed);

// A card is uncovered from the left, behind a bright shard. All are shares of its width.
struct WipeState {
    float reveal = 1, shardFrom = 0, shardTo = 0;
};
WipeState WipeOf(const ReplayOverlay&, const Phases&);

inline constexpr float kShardTime = 0.3f;  // seconds until the card follows the shards
inline float CountProgress(float elapsed) { return OutCubic(engine::Clamp01(elapsed / 0.8f)); }

}  // namespace game::overlays
