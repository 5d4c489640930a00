#pragma once

#include <functional>

#include "game/framework/ui/uxml_controller.h"
#include "game/screens/levels/leaderboards/board_rows.h"

namespace game {
struct TruckIcon;

// One row of a leaderboard. A click on the truck's picture opens a preview.
class LevelLeaderboardUIItem final : public doc::Element {
public:
    static LevelLeaderboardUIItem& Create(doc::Element& parent, BoardRow, std::string_view board);

    void EnableLogin(std::function<void()>);
    void EnableReplay(std::function<void()>);
    engine::Task<> LoadIcon();

    static void MarkPlace(doc::Element&, int rank);  // marks the first three places with gold, silver and bronze

private:
    void Set(BoardRow, std::string_view board);
    void Offer(std::string_view button, std::function<void()>);

    BoardRow row_;
    std::shared_ptr<TruckIcon> icon_;
};

}  // namespace game
