#pragma once

#include "engine/types/type.h"

namespace game {

// Describes the labels of result screens for their templates. There are two sets, one for the career and one for players'
// levels, with the same names. run/drag/tables.h says what is written in them.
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

template <class Row> void DescribeTableRow(engine::Type<Row>& t) {
    t.Field("position", &Row::position);
    t.Field("displayName", &Row::displayName);
    t.Field("seconds", &Row::seconds);
    t.Field("over", &Row::over);
}

template <class Screen> void DescribeQualifyingTable(engine::Type<Screen>& t) {
    t.Field("didnotqualify", &Screen::didnotqualify);
    t.Field("qualified", &Screen::qualified);
    t.Field("position", &Screen::position);
    t.Field("dragItem", &Screen::dragItem);
    t.Field("screenButton", &Screen::screenButton);
    t.Field("you", &Screen::you);
}

template <class Screen> void DescribeBracket(engine::Type<Screen>& t) {
    t.Field("won", &Screen::won);
    t.Field("lost", &Screen::lost);
    t.Field("knockedout", &Screen::knockedout);
    t.Field("qualifyPositions", &Screen::qualifyPositions);
    t.Field("quarterPositions", &Screen::quarterPositions);
    t.Field("semiPositions", &Screen::semiPositions);
    t.Field("finalPosition", &Screen::finalPosition);
    t.Field("screenButton", &Screen::screenButton);
}

}  // namespace game
