#pragma once

#include <cmath>

#include "game/modes/roam/event_context.h"

namespace game {

// Bots do no tricks: what they earn for them is drawn by chance, and multiplied by their skill. People's scores differ a
// hundredfold, so bots are spread between two limits: above who only holds the throttle, and near a good driver. Who is how good
// changes from event to event.
inline float BotSkill(const IFreeroamEventContext& ctx, int slot, float worst, float best) {
    int bots = 0, place = 0;
    for (const int other : ctx.JoinedSlots(true)) {
        if (!ctx.TryGetParticipant(other)->IsBot()) continue;
        place += other < slot;
        bots++;
    }
    if (bots < 2) return std::sqrt(worst * best);
    return worst * std::pow(best / worst, float((place + ctx.PhaseStartTick()) % bots) / float(bots - 1));
}

}  // namespace game
