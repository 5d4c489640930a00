#include "game/modes/career/results_table.h"

#include "engine/assets/assets.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/label.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/driving/hud/end_screen.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

class ResultsTableTest : public EngineTest {
protected:
    ResultsTableTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) { Database::Open(); }
};

// Eight trucks, each of which has its place as points.
TEST_F(ResultsTableTest, ShowsThoseAroundThePlayerAndTheWinner) {
    SceneObject& screen = Instantiate(*Assets::Load<SceneObject>("UI/ui_end_screen"));
    UIEndPositions& table = *screen.Get<UIEndPositions>(Where::Below, Inactive::Include);
    const struct {
        int player;
        std::string shown, winner;
    } cases[] = {
        {1, "1 2 3 4 5 ", ""},  {2, "1 2 3 4 5 ", ""},  {3, "1 2 3 4 5 ", ""},
        {4, "2 3 4 5 6 ", "1"}, {6, "4 5 6 7 8 ", "1"}, {8, "4 5 6 7 8 ", "1"},
    };
    for (const auto& [player, shown, winner] : cases) {
        std::vector<ResultsRow> rows;
        for (int place = 1; place <= 8; place++)
            rows.push_back({place, place == player, std::to_string(place), 10'000 / place});
        FillResultsTable(table, rows);

        std::string points;
        for (const auto& row : table.item) {
            points += row->points->Text() + " ";
            const int place = std::stoi(row->points->Text());
            EXPECT_EQ(row->score->Text(), Database::Truck(place)->displayName);
            EXPECT_EQ(row->points->GetColour() == Colour::White(), place != player) << "the player's row stands out";
        }
        EXPECT_EQ(points, shown) << "player " << player;
        EXPECT_EQ(table.first->GetObject().ActiveSelf(), !winner.empty());
        if (!winner.empty()) EXPECT_EQ(table.first->cash->Text(), "$10,000");
    }
    FillResultsTable(table, std::vector<ResultsRow>{{1, false, "1", 0}, {2, true, "2", 0}, {3, false, "3", 0}});
    EXPECT_EQ(std::ranges::count_if(table.item, [](const auto& row) { return row->GetObject().ActiveSelf(); }), 3);
    DestroyNow(&screen);
}

}  // namespace
}  // namespace game
