#include "game/modes/roam/stat_window_mode.h"

#include "engine/core/random.h"

using namespace engine;

namespace game {

int StatWindowMode::BotSimTarget() const { return Random::Shared().Range(600, 3200); }

void StatWindowMode::OnActiveStart(Context& ctx) {
    UpdateJoined(ctx, [&](Participant& p) {
        const auto truck = ctx.TruckOf(p);
        p.aux = p.IsBot() ? BotSimTarget() : truck ? ReadStat(*truck) : 0;
        p.score = p.standing = 0;
    });
}

void StatWindowMode::Tick(Context& ctx) {
    const float share = ActiveSeconds() > 0 ? Clamp01(ctx.PhaseElapsedSeconds() / ActiveSeconds()) : 1;
    UpdateJoined(ctx, [&](Participant& p) {
        const auto truck = ctx.TruckOf(p);
        if (p.IsBot()) p.score = RoundToInt(share * float(p.aux));
        else if (truck) {
            const int now = ReadStat(*truck);
            if (IsRunningMax()) p.score = std::max(p.score, now - p.aux);
            else if (IsSettled(*truck)) p.score += std::max(now - p.aux, 0), p.aux = now;
        }
        p.standing = p.score;
    });
}

}  // namespace game
