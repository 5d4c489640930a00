#pragma once

#include <functional>

#include "engine/ui/doc/scroll_view.h"
#include "game/framework/localization/language_key.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/screens/levels/leaderboards/level_leaderboard_ui_item.h"

namespace game {

// Shows rows in a document's scroll view "rows", or a word in their place in its label "rows-note".
class LeaderboardList {
public:
    static inline const LanguageKey kNoConnection{"lvl_no_connection", "There is no connection to the server."};

    explicit LeaderboardList(doc::Element& root);
    LeaderboardList(const LeaderboardList&) = delete;

    std::function<void()> logIn;                 // called from the row of a player without an account
    std::function<void(const BoardRow&)> watch;  // called to show a row's replay; not set: no row offers it

    void Show(const BoardRows&, std::string_view board);
    void Say(const LanguageKey&);
    void ScrollToUser();

private:
    void AddRow(const BoardRow&, std::string_view board);

    doc::Ptr<doc::ScrollView> view_;
    doc::Ptr<doc::Label> note_;
    engine::Task<> loading_;
};

}  // namespace game
