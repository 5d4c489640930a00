#pragma once

#include <map>

#include "engine/core/event.h"
#include "engine/core/time.h"
#include "engine/net/session/ids.h"
#include "game/multiplayer/session/fusion_launcher.h"

namespace game {

// Limits how often players get long answers: each gets one in five seconds, unless they have left and come back.
class AnswerLimit {
public:
    bool Allows(engine::PlayerRef player) {
        constexpr double kPause = 5;
        const auto [last, isFirst] = last_.try_emplace(player, engine::Time::Unscaled());
        if (!isFirst && engine::Time::Unscaled() - last->second < kPause) return false;
        last->second = engine::Time::Unscaled();
        return true;
    }

private:
    std::map<engine::PlayerRef, double> last_;
    engine::Subscription leaving_ =
        FusionLauncher::onPlayerLeftAction.Add([this](engine::PlayerRef left) { last_.erase(left); });
};

}  // namespace game
