#pragma once

#include <algorithm>

#include "game/modes/roam/event_context.h"

namespace game {

// Bots do no tricks: what they earn for them is drawn by chance. A good driver makes ten times as much as a careful one, so
// when people are ahead, bots earn more, until they are close behind.
inline int BotTricks(const IFreeroamEventContext& ctx, int points) {
    constexpr float kClose = 0.85f, kMost = 15;
    constexpr int kAtFirst = 400;  // bots reckon with at least this score, since the first scores say little
    int people = 0, bots = kAtFirst;
    for (const int slot : ctx.JoinedSlots(true)) {
        const EventParticipant one = *ctx.TryGetParticipant(slot);
        int& best = one.IsBot() ? bots : people;
        best = std::max(best, one.score);
    }
    return int(float(points) * std::clamp(kClose * float(people) / float(bots), 1.f, kMost));
}

}  // namespace game
