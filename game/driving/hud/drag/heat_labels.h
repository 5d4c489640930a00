#pragma once

#include "engine/types/type.h"

namespace game {

// The labels of one race, as both sets of screens name them.
template <class Screen> void DescribeHeatLabels(engine::Type<Screen>& t) {
    t.Field("winlose", &Screen::winlose);
    t.Field("player", &Screen::player);
    t.Field("playerTime", &Screen::playerTime);
    t.Field("playerReaction", &Screen::playerReaction);
    t.Field("playerSplit1", &Screen::playerSplit1);
    t.Field("playerSplit2", &Screen::playerSplit2);
    t.Field("playerSplit3", &Screen::playerSplit3);
    t.Field("competitor", &Screen::competitor);
    t.Field("competitorTime", &Screen::competitorTime);
    t.Field("competitorReaction", &Screen::competitorReaction);
    t.Field("competitorSplit1", &Screen::competitorSplit1);
    t.Field("competitorSplit2", &Screen::competitorSplit2);
    t.Field("competitorSplit3", &Screen::competitorSplit3);
}

}  // namespace game
